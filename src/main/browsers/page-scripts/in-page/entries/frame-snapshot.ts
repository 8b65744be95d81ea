import type { FrameNode, FrameSnapshot } from '../../contract.ts'
import { SECURE_ROLE } from '../../secure-fields.ts'
import { registerNode } from '../bridge-nodes.ts'
import { isRendered } from '../dom/boxes.ts'
import { checkedOf, isControl, isDrawnButton, shownValue } from '../dom/facts.ts'
import { descendants } from '../dom/tree.ts'

const HEADINGS = 'h1, h2, h3, [role=heading]'

/** Lists the frame's controls and main headings, also those that are scrolled out of view. */
export default function frameSnapshot(request: {
  frameId: string
  maxNodes: number
  maxDepth: number
}): FrameSnapshot {
  const nodes: FrameNode[] = []
  for (const [element, depth] of descendants(document, request.maxDepth)) {
    if (nodes.length >= request.maxNodes) break
    if (!(isControl(element) || element.matches(HEADINGS) || isDrawnButton(element))) continue
    if (!isRendered(element)) continue
    const facts = registerNode(element, request.frameId)
    const { x, y, width, height } = element.getBoundingClientRect()
    const checked = checkedOf(element)
    nodes.push({
      ...facts,
      ...(facts.role !== SECURE_ROLE && { value: shownValue(element) }),
      ...(checked !== 'mixed' && { checked }),
      rect: { x: Math.round(x), y: Math.round(y), w: Math.round(width), h: Math.round(height) },
      depth,
    })
  }
  return { url: location.href, origin: location.origin, title: document.title, nodes }
}
