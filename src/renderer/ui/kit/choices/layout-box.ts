/** A box in CSS pixels before any transform, measured from the padding edges of its container. */
export interface LayoutBox {
  left: number
  top: number
  width: number
  height: number
  right: number
  bottom: number
}

interface Point {
  x: number
  y: number
}

const sum = (lengths: string[]) =>
  lengths.reduce((total, length) => total + (Number.parseFloat(length) || 0), 0)

/** The size of the border box, with the fractions that `offsetWidth` rounds away. */
function layoutSize(el: HTMLElement): { width: number; height: number } {
  const style = getComputedStyle(el)
  const edges = (names: string[]) =>
    style.boxSizing === 'border-box' ? 0 : sum(names.map((name) => style.getPropertyValue(name)))
  const width =
    Number.parseFloat(style.width) +
    edges(['padding-left', 'padding-right', 'border-left-width', 'border-right-width'])
  const height =
    Number.parseFloat(style.height) +
    edges(['padding-top', 'padding-bottom', 'border-top-width', 'border-bottom-width'])
  // The computed size of an inline element is "auto".
  return {
    width: Number.isFinite(width) ? width : el.offsetWidth,
    height: Number.isFinite(height) ? height : el.offsetHeight,
  }
}

const TRANSFORMS = ['transform', 'translate', 'rotate', 'scale'] as const

/** Where an element stands in its offset parent, from the corner of the parent's border box. */
function offsetIn(el: HTMLElement, parent: HTMLElement): Point {
  const rounded = { x: el.offsetLeft + parent.clientLeft, y: el.offsetTop + parent.clientTop }
  const style = getComputedStyle(el)
  if (parent === el.ownerDocument.body || TRANSFORMS.some((name) => style[name] !== 'none')) return rounded
  const [own, outer] = [el.getBoundingClientRect(), parent.getBoundingClientRect()]
  // An ancestor may be scaled.
  const x = ((own.left - outer.left) * parent.offsetWidth) / outer.width + parent.scrollLeft
  const y = ((own.top - outer.top) * parent.offsetHeight) / outer.height + parent.scrollTop
  return {
    x: Math.abs(x - rounded.x) < 1 ? x : rounded.x,
    y: Math.abs(y - rounded.y) < 1 ? y : rounded.y,
  }
}

function layoutOrigin(el: HTMLElement): Point {
  const origin = { x: 0, y: 0 }
  for (let node: HTMLElement | null = el; node; ) {
    const parent = node.offsetParent as HTMLElement | null
    const { x, y } = parent ? offsetIn(node, parent) : { x: node.offsetLeft, y: node.offsetTop }
    origin.x += x
    origin.y += y
    node = parent
  }
  return origin
}

export function layoutBox(el: HTMLElement, container: HTMLElement): LayoutBox {
  const [own, outer] = [layoutOrigin(el), layoutOrigin(container)]
  const { width, height } = layoutSize(el)
  const left = own.x - outer.x - container.clientLeft
  const top = own.y - outer.y - container.clientTop
  return {
    left,
    top,
    width,
    height,
    right: container.scrollWidth - left - width,
    bottom: container.scrollHeight - top - height,
  }
}
