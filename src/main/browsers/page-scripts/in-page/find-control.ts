/*
 * Turns a query into one element or an error reply, which callers tell apart with instanceof
 * Element. A node id goes before a selector, and without either the focused element is the target.
 */
import type { ControlQuery } from '../contract.ts'
import { descendants } from './dom/tree.ts'
import { stored } from './page-state.ts'

type Missing = { ok: false; error: string; count?: number }

function matchesOf(selector: string): Element[] {
  const found = [...document.querySelectorAll(selector)]
  if (found.length > 0) return found
  return [...descendants(document)].flatMap(([element]) => (element.matches(selector) ? [element] : []))
}

function focusedElement(): Element {
  let element = document.activeElement
  // The active element of a document stops at a shadow host, so the loop goes down to the field
  // inside.
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement
  return element ?? document.documentElement
}

export function findControl({ nodeId, selector }: ControlQuery): Element | Missing {
  if (nodeId) {
    const registry = stored('jarn.bridge.registry')
    const element = registry?.byId.get(nodeId)
    // No registry means that this document holds no ids yet, as after a navigation.
    return element?.isConnected ? element : { ok: false, error: registry ? 'stale-target' : 'stale-document' }
  }
  if (!selector) return focusedElement()
  let matches: Element[]
  try {
    matches = matchesOf(selector)
  } catch {
    return { ok: false, error: 'bad-selector' }
  }
  const [only] = matches
  return only && matches.length === 1 ? only : { ok: false, error: 'selector-count', count: matches.length }
}
