/** Makes a canvas that a sweep lays over the whole page. */
export function makeSweepCanvas(): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.setAttribute('aria-hidden', 'true')
  Object.assign(canvas.dataset, { glassSkip: '', sweepBand: '' })
  canvas.style.cssText = 'position:fixed;inset:0;z-index:2147483000;margin:0;pointer-events:none'
  return canvas
}
