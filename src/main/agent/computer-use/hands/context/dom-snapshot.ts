/*
 * Renders a page snapshot as one header line and one line per node, within limits on nodes and
 * characters. Input without a node array gives an empty string.
 */
import { asObject, type JsonObject, textOr } from '../../../../../shared/util/json.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { objectsOf } from '../../../../../shared/util/present.ts'

const clipped = (value: unknown, max: number) => oneLine(textOr(value, ''), max)

function nodeLine({ nodeId, role, tag, label, value, checked, disabled }: JsonObject): string {
  return [
    `[${nodeId}] ${role || tag || 'node'} "${clipped(label, 80)}"`,
    clipped(value, 40) && `="${clipped(value, 40)}"`,
    checked === true && '(checked)',
    disabled === true && '(disabled)',
  ]
    .filter(Boolean)
    .join(' ')
}

export function formatDomSnapshotForModel(snapshot: unknown, maxNodes = 80, maxChars = 6000): string {
  const { title, url, tabId, nodes } = asObject(snapshot) ?? {}
  if (!Array.isArray(nodes)) return ''
  let text = [
    'DOM SNAPSHOT',
    clipped(title, 80) && `"${clipped(title, 80)}"`,
    clipped(url, 160),
    textOr(tabId, '') && `tab=${tabId}`,
    `(${nodes.length} nodes)`,
  ]
    .filter(Boolean)
    .join(' ')
  // The node limit applies before nodes without an id are dropped, so fewer lines may appear. The
  // first line that would pass `maxChars` ends the list, which keeps every line whole.
  for (const node of objectsOf(nodes.slice(0, maxNodes)).filter(({ nodeId }) => nodeId)) {
    const longer = `${text}\n${nodeLine(node)}`
    if (longer.length > maxChars) break
    text = longer
  }
  return text
}
