import { perDocument } from '../../kit/kernel/per-document.ts'
import type { Box } from './backgrounds.ts'
import { isClean, isLoaded } from './sources.ts'

const pictures = perDocument(() => ({
  cache: new WeakMap<SVGElement, { key: string; image: HTMLImageElement }>(),
  /** A picture that can't be read would make the whole canvas unreadable, so no more are drawn after one. */
  isTainted: false,
}))

function toPicture(svg: SVGElement, color: string, { w, h }: Box): HTMLImageElement {
  const clone = svg.cloneNode(true) as SVGElement
  const originals = [svg, ...svg.querySelectorAll<SVGElement>('*')]
  const copies = [clone, ...clone.querySelectorAll<SVGElement>('*')]
  for (const [i, copy] of copies.entries()) {
    const { fill, stroke } = getComputedStyle(originals[i]!)
    copy.removeAttribute('class')
    Object.assign(copy.style, { fill, stroke, animation: 'none' })
  }
  clone.setAttribute('xmlns', 'http://www.w3.org/2000/svg')
  clone.setAttribute('width', String(w))
  clone.setAttribute('height', String(h))
  clone.style.color = color
  const image = new Image()
  const markup = new XMLSerializer().serializeToString(clone)
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup)}`
  return image
}

/** Paints an inline SVG as one picture, once that has loaded. `theme` is part of what its colours depend on. */
export function drawSvg(
  ctx: CanvasRenderingContext2D,
  svg: SVGElement,
  color: string,
  box: Box,
  theme: string,
  onStale?: () => void,
) {
  const page = pictures()
  if (page.isTainted) return
  const key = `${color}|${theme}|${Math.round(box.w)}x${Math.round(box.h)}`
  let picture = page.cache.get(svg)
  if (picture?.key !== key) {
    picture = { key, image: toPicture(svg, color, box) }
    page.cache.set(svg, picture)
  }
  if (!isLoaded(picture.image, onStale)) return
  if (isClean(picture.image)) ctx.drawImage(picture.image, box.x, box.y, box.w, box.h)
  else page.isTainted = true
}
