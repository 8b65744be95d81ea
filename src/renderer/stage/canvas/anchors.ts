/** In units of the canvas. */
export interface CanvasRect {
  x: number
  y: number
  w: number
  h: number
}

export interface AnchorRect extends CanvasRect {
  cx: number
  cy: number
}

/** Finds the element with this `data-anchor` on the canvas. */
export function anchorRect(canvas: Element | null, name: string, scale: number): AnchorRect | null {
  const found = canvas?.querySelector(`[data-anchor="${CSS.escape(name)}"]`)
  if (!canvas || !found) return null
  const from = canvas.getBoundingClientRect()
  const at = found.getBoundingClientRect()
  const rect = {
    x: (at.left - from.left) / scale,
    y: (at.top - from.top) / scale,
    w: at.width / scale,
    h: at.height / scale,
  }
  return { ...rect, cx: rect.x + rect.w / 2, cy: rect.y + rect.h / 2 }
}
