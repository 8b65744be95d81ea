import { perDocument } from '../../ui/kit/kernel/per-document.ts'

/** Returns a `clip-path` for a picture whose top left corner is at this place of the window. */
export type Shape = (left: number, top: number) => string

/** An image that is clear where the old page has gone. It moves with the sweep. */
export interface Veil {
  image: string
  width: number
  height: number
}

interface Rules {
  page: CSSStyleDeclaration
  lean: CSSStyleDeclaration
  kept: CSSStyleDeclaration
}

const rules = perDocument((doc): Rules => {
  const style = doc.createElement('style')
  style.textContent = `:root[data-sweep]::view-transition-old(root) {}
    :root[data-sweep]::view-transition-new(sweep-lean) {}
    :root[data-sweep]::view-transition-old(sweep-keep):only-child {}`
  doc.head.append(style)
  const [page, lean, kept] = [...style.sheet!.cssRules].map((rule) => (rule as CSSStyleRule).style)
  return { page: page!, lean: lean!, kept: kept! }
})

/** Shows the whole old page again, and says how the next sweep cuts it: with a soft edge, or else by a shape. */
export function uncutOldPage(veil?: Veil): void {
  const { page, lean, kept } = rules()
  kept.opacity = '1'
  for (const picture of [page, lean])
    Object.assign(picture, {
      clipPath: '',
      maskImage: veil ? `url(${veil.image})` : '',
      maskSize: veil ? `${veil.width}px ${veil.height}px` : '',
      maskRepeat: veil ? 'no-repeat' : '',
      maskPosition: '',
    })
}

/** Leaves of the old page, and of the page that leans, only what lies within the shape. */
export function cutOldPage(shape: Shape, leaning?: HTMLCanvasElement): void {
  const { page, lean } = rules()
  page.clipPath = shape(0, 0)
  const box = leaning?.getBoundingClientRect()
  lean.clipPath = box ? shape(box.left, box.top) : ''
}

/** Moves the veil over the old page, and over the page that leans. */
export function moveVeil(x: number, y: number, leaning?: HTMLCanvasElement): void {
  const { page, lean } = rules()
  const { left = 0, top = 0 } = leaning?.getBoundingClientRect() ?? {}
  page.maskPosition = `${x.toFixed(1)}px ${y.toFixed(1)}px`
  lean.maskPosition = `${(x - left).toFixed(1)}px ${(y - top).toFixed(1)}px`
}

/** Fades a kept element that the new page no longer has. */
export function fadeKept(opacity: number): void {
  rules().kept.opacity = opacity.toFixed(3)
}

/** Writes the points of a polygon for a picture at this place. */
export const pointsAt =
  (left: number, top: number) =>
  ([x, y]: readonly [number, number]): string =>
    `${(x - left).toFixed(1)}px ${(y - top).toFixed(1)}px`

/** A rectangle somewhat larger than the window. */
export const aroundPage = (width: number, height: number): [number, number][] => {
  const [x0, y0, x1, y1] = [-0.02 * width, -0.02 * height, 1.02 * width, 1.02 * height]
  return [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
    [x0, y0],
  ]
}
