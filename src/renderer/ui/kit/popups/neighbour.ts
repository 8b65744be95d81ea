import { isAfter } from '../kernel/document-order.ts'
import { composedTabbables } from './tab-order.ts'

interface Step {
  node: Element
  previous: Element | null
  next: Element | null
}

const pathOf = (node: Element | null): Step[] =>
  node && node !== document.body
    ? [
        { node, previous: node.previousElementSibling, next: node.nextElementSibling },
        ...pathOf(node.parentElement),
      ]
    : []

const isIn = (parent: Element, child: Element | null): child is Element => child?.parentElement === parent
const reaches = (el: Element, stop: Element) => el.contains(stop) || isAfter(el, stop)

/** Whether nothing stands in the gap that a removed element has left. */
function isClean(parent: Element, { previous, next }: Step): boolean {
  if (next) return isIn(parent, next) && next.previousElementSibling === previous
  return parent.lastElementChild === previous
}

/**
 * Remembers where an element stands. The returned function finds the stop of Tab that is next to that place later, also
 * when the element has gone. `strict` finds nothing when the page has put something else into that place.
 */
export function rememberPlace(el: Element | undefined) {
  const path = pathOf(el ?? null)

  /** Searches the parent first, then what lies around it. */
  function search(
    from: Element,
    content: HTMLElement,
    choose: (stops: HTMLElement[]) => HTMLElement | undefined,
  ) {
    for (
      let scope: Element | null = from;
      scope;
      scope = scope === document.body ? null : scope.parentElement
    ) {
      const found = choose(composedTabbables(scope).filter((stop) => !content.contains(stop)))
      if (found) return found
    }
    return undefined
  }

  return function neighbour(content: HTMLElement, strict = false): HTMLElement | undefined {
    if (!el) return undefined
    if (el.isConnected)
      return search(
        el.parentElement!,
        content,
        (stops) =>
          stops.find((stop) => isAfter(el, stop) && !el.contains(stop)) ??
          stops.findLast((stop) => isAfter(stop, el)),
      )

    const top = path.findIndex(
      ({ node }, i) => !node.isConnected && (path[i + 1]?.node ?? document.body).isConnected,
    )
    const gap = path[top]
    const parent = path[top + 1]?.node ?? document.body
    if (!gap || (strict && !isClean(parent, gap))) return undefined
    const next = isIn(parent, gap.next) ? gap.next : undefined
    const previous = isIn(parent, gap.previous) ? gap.previous : undefined
    return search(parent, content, (stops) => {
      const ahead = stops.find((stop) => {
        if (next) return reaches(next, stop)
        return previous ? isAfter(previous, stop) && !previous.contains(stop) : reaches(parent, stop)
      })
      return (
        ahead ??
        stops.findLast((stop) => previous && (previous.contains(stop) || isAfter(stop, previous))) ??
        stops[0]
      )
    })
  }
}
