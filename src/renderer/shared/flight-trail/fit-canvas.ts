/** Sizes a canvas to the page, now and after every resize, so that it is drawn on in page pixels. */
export function fitCanvas(canvas: HTMLCanvasElement) {
  const context = canvas.getContext('2d')!
  function resize(): void {
    canvas.width = Math.round(innerWidth * devicePixelRatio)
    canvas.height = Math.round(innerHeight * devicePixelRatio)
    context.scale(devicePixelRatio, devicePixelRatio)
  }
  resize()
  addEventListener('resize', resize)
  return { context, stopFitting: () => removeEventListener('resize', resize) }
}
