interface Track {
  /** Its left end, and the line through its middle. */
  x: number
  y: number
  length: number
  height: number
  /** Where the filled part ends. */
  fillEnd: number
  track: string
  accent: string
  /** The opacity of the filled part. */
  fillOpacity?: number
}

/** Paints a track with round ends. A filled part is at least a dot. */
export function drawTrack(
  ctx: CanvasRenderingContext2D,
  { x, y, length, height, fillEnd, fillOpacity = 1, ...colors }: Track,
) {
  const fill = (color: string, to: number) => {
    ctx.fillStyle = color
    ctx.beginPath()
    ctx.roundRect(x, y - height / 2, to, height, height / 2)
    ctx.fill()
  }
  fill(colors.track, length)
  if (fillEnd <= x || fillOpacity <= 0) return
  ctx.save()
  ctx.globalAlpha = fillOpacity
  fill(colors.accent, Math.max(fillEnd - x, height))
  ctx.restore()
}
