/*
 * Gives elements ids and finds them again by these. Both functions share one registry, which
 * `registerNode` fills and `findNode` only reads, so an id means nothing until its element has
 * been registered.
 */
import { type NodeFacts, type NodeQuery, SECURE_ROLE } from '../contract.ts'
import { attributeOf, inputTypeOf, isDisabled, isSecure, labelOf, roleOf } from './dom/facts.ts'
import { querySelectorDeep } from './dom/tree.ts'
import { stored, storeOnce } from './page-state.ts'

/** Gives the element an id, or keeps the one that it has, and describes it without reading its value. */
export function registerNode(element: Element, frameId: string, wantedId = ''): NodeFacts {
  const registry = storeOnce('jarn.bridge.registry', () => ({
    nextId: 1,
    byEl: new WeakMap(),
    byId: new Map(),
  }))
  let entry = registry.byEl.get(element)
  // The wanted id counts only at the first registration. Without one, the first element of frame
  // "main" becomes "main:n1".
  if (!entry) {
    const backendNodeId = registry.nextId++
    entry = { nodeId: wantedId || `${frameId}:n${backendNodeId}`, backendNodeId }
    registry.byEl.set(element, entry)
  }
  // Where two elements were given the same id, the one registered last is found.
  registry.byId.set(entry.nodeId, element)

  const label = labelOf(element)
  const inForm = element.closest('form') !== null
  const submits = element instanceof HTMLButtonElement && element.type === 'submit' && inForm
  return {
    ...entry,
    role: isSecure(element, label) ? SECURE_ROLE : roleOf(element),
    tag: element.localName,
    inputType: inputTypeOf(element),
    autocomplete: attributeOf(element, 'autocomplete'),
    label,
    disabled: isDisabled(element),
    ...((submits || inputTypeOf(element) === 'submit') && { isDefaultButton: true }),
    ...(inForm && { inForm }),
  }
}

/** Returns the element, or the code of the refusal. */
export function findNode({ nodeId, selector }: NodeQuery): Element | 'bad_selector' | 'node_not_found' {
  // A known id wins over the selector. If its element has left the document, the answer is
  // "node_not_found", and the selector isn't tried.
  const known = stored('jarn.bridge.registry')?.byId.get(nodeId)
  try {
    const element = known ?? (selector ? querySelectorDeep(selector) : undefined)
    return element?.isConnected ? element : 'node_not_found'
  } catch {
    return 'bad_selector'
  }
}
