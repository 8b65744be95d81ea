// Walks that enter open shadow roots.

/** Yields the elements below the root in document order, each with its depth from 0. */
export function* descendants(root: ParentNode, maxDepth = Infinity): Generator<[Element, number]> {
  const pending: [Element, number][] = []
  const addChildren = (parent: ParentNode, depth: number) => {
    for (let child = parent.lastElementChild; child; child = child.previousElementSibling)
      pending.push([child, depth])
  }
  addChildren(root, 0)
  for (let next = pending.pop(); next; next = pending.pop()) {
    yield next
    const [element, depth] = next
    if (depth >= maxDepth) continue
    addChildren(element, depth + 1)
    if (element.shadowRoot) addChildren(element.shadowRoot, depth + 1)
  }
}

/** Throws when the selector does not parse. */
export function querySelectorDeep(selector: string): Element | undefined {
  const found = document.querySelector(selector)
  if (found) return found
  for (const [element] of descendants(document)) if (element.matches(selector)) return element
  return undefined
}

/** Like `contains`, along the tree as it is rendered. */
export function containsDeep(ancestor: Node, node: Node | null): boolean {
  let at = node
  while (at && at !== ancestor)
    at = at instanceof ShadowRoot ? at.host : ((at as Element).assignedSlot ?? at.parentNode)
  return at === ancestor
}

export function elementAt(x: number, y: number): Element | null {
  let element = document.elementFromPoint(x, y)
  while (element?.shadowRoot) {
    const inner = element.shadowRoot.elementFromPoint(x, y)
    if (!inner || inner === element) break
    element = inner
  }
  return element
}
