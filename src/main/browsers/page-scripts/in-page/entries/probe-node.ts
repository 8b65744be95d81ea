/*
 * Finds the queried node, registers it with the query's own node id, and returns the resulting
 * facts with the frame's address.
 */
import type { NodeQuery } from '../../contract.ts'
import { findNode, registerNode } from '../bridge-nodes.ts'

export default function probeNode({ frameId, ...query }: NodeQuery & { frameId: string }) {
  const element = findNode(query)
  if (typeof element === 'string') return { ok: false, error: element }
  const facts = registerNode(element, frameId, query.nodeId)
  return { ok: true, node: { ...facts, frameId, url: location.href, origin: location.origin } }
}
