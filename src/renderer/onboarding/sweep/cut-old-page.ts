import { perDocument } from '../../ui/kit/kernel/per-document.ts'

/** Returns a `clip-path` for a picture whose top left corner is at this place of the window. */
export type Shape = (left: number, top: number) => string

const rules = perDocument((doc) => {
  const style = doc.createElement('style')
  style.textContent = `:root[data-sweep]::view-transition-old(root) {}
    :root[data-sweep]::view-transition-new(sweep-lean) {}`
  doc.head.append(style)
  return [...style.sheet!.cssRules].map((rule) => (rule as CSSStyleRule).style) as [
    page: CSSStyleDeclaration,
    lean: CSSStyleDeclaration,
  ]
})

/** Leaves of the old page, and of the page that leans, only what lies within the shape. */
export function cutOldPage(shape: Shape, lean?: HTMLCanvasElement): void {
  const [page, leaning] = rules()
  page.clipPath = shape(0, 0)
  const box = lean?.getBoundingClientRect()
  leaning.clipPath = box ? shape(box.left, box.top) : ''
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
