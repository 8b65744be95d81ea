const HAZE = {
  layers: 4,
  /** The strongest blur, as a multiple of the one that is asked for. */
  peak: 1,
  /** How far the haze takes from each edge to its full strength, in pixels. */
  rampX: 48,
  rampTop: 32,
  rampBottom: 32,
}

const px = (length: number) => `${length.toFixed(1)}px`

/** A box that fades in from both ends, for one of the layers. `cut` moves the ends outwards. */
function ramp(
  direction: string,
  layer: number,
  start: number,
  end: number,
  cut = { left: 0, right: 0 },
): string {
  const at = (length: number, step: number) => (length * step) / HAZE.layers
  const stops = [
    `transparent ${px(at(start, layer) - cut.left)}`,
    `black ${px(at(start, layer + 1) - cut.left)}`,
    `black calc(100% - ${px(at(end, layer + 1) - cut.right)})`,
    `transparent calc(100% - ${px(at(end, layer) - cut.right)})`,
  ]
  return `linear-gradient(${direction}, ${stops.join(', ')})`
}

/** The layers of a blur that grows towards the inside of a box. Their masks have to be intersected. */
export function hazeLayers(blur: number, cut: { left: number; right: number }) {
  const { layers, peak, rampX, rampTop, rampBottom } = HAZE
  const squares = (layers * (layers + 1) * (2 * layers + 1)) / 6
  const strongest = Math.max(0, blur * peak)
  return Array.from({ length: layers }, (_, i) => ({
    blur: `blur(${((strongest * (i + 1)) / Math.sqrt(squares)).toFixed(2)}px)`,
    mask: `${ramp('to right', i, rampX, rampX, cut)}, ${ramp('to bottom', i, rampTop, rampBottom)}`,
  }))
}
