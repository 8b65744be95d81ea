/*
 * Lists a frame's rendered controls, headings and drawn buttons with their depth and rounded
 * position. One walk gathers candidates with a separate limit for each kind, then drawn buttons
 * above the overall limit are dropped. Only the nodes that remain are registered, and each entry
 * is built on the facts that this returns.
 */
import { type FrameNode, type FrameSnapshot, SECURE_ROLE } from '../../contract.ts'
import { registerNode } from '../bridge-nodes.ts'
import { isRendered } from '../dom/boxes.ts'
import { withinLimit } from '../dom/control-limit.ts'
import { checkedOf, isControl, isDrawnButton, shownValue } from '../dom/facts.ts'
import { descendants } from '../dom/tree.ts'

const HEADINGS = 'h1, h2, h3, [role=heading]'

/** Lists the frame's controls and main headings, also those that are scrolled out of view. */
export default function frameSnapshot(request: {
  frameId: string
  maxNodes: number
  maxDepth: number
}): FrameSnapshot {
  const found: { element: Element; depth: number; isDrawn: boolean }[] = []
  const room = { node: request.maxNodes, drawn: request.maxNodes }
  for (const [element, depth] of descendants(document, request.maxDepth)) {
    // Once real nodes fill the limit, `withinLimit` would drop every drawn button, so nothing
    // further can be added.
    if (room.node === 0) break
    const kind = isControl(element) || element.matches(HEADINGS) ? 'node' : 'drawn'
    if (room[kind] === 0 || !isRendered(element) || (kind === 'drawn' && !isDrawnButton(element))) continue
    room[kind]--
    found.push({ element, depth, isDrawn: kind === 'drawn' })
  }

  const nodes = withinLimit(found, request.maxNodes).map(({ element, depth }): FrameNode => {
    const facts = registerNode(element, request.frameId)
    const { x, y, width, height } = element.getBoundingClientRect()
    // A mixed state is left out of the entry, not reported as true or false.
    const checked = checkedOf(element)
    return {
      ...facts,
      ...(facts.role !== SECURE_ROLE && { value: shownValue(element) }),
      ...(checked !== 'mixed' && { checked }),
      rect: { x: Math.round(x), y: Math.round(y), w: Math.round(width), h: Math.round(height) },
      depth,
    }
  })
  return { url: location.href, origin: location.origin, title: document.title, nodes }
}
