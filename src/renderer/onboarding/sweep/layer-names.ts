/** Layers of the sweep itself keep their names. */
const OWN = '[data-glass-gather], [data-sweep-band], [data-sweep-kept]'

/**
 * Takes the names by which parts of the page would become layers of their own during a view transition, so that the
 * page moves as one picture. Adds their elements to `marked`.
 */
export function unname(marked: Set<Element>): void {
  const walker = document.createTreeWalker(document.documentElement, NodeFilter.SHOW_ELEMENT, (node) => {
    const element = node as Element
    if (marked.has(element) || element.matches(OWN)) return NodeFilter.FILTER_ACCEPT
    const style = getComputedStyle(element)
    if (style.viewTransitionName !== 'none') {
      element.setAttribute('data-sweep-unnamed', '')
      marked.add(element)
    }
    // What is inside a hidden element is not drawn.
    return style.display === 'none' ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT
  })
  while (walker.nextNode());
}

export function rename(marked: Set<Element>): void {
  for (const element of marked) element.removeAttribute('data-sweep-unnamed')
  marked.clear()
}
