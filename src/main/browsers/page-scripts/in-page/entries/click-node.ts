/*
 * Looks up the queried node and presses it; a lookup that yields an error string, or a disabled
 * node, becomes a failed reply instead.
 */
import type { ActReply, NodeQuery } from '../../contract.ts'
import { findNode } from '../bridge-nodes.ts'
import { isDisabled } from '../dom/facts.ts'
import { press } from '../dom/input.ts'

export default function clickNode(query: NodeQuery): ActReply {
  const element = findNode(query)
  if (typeof element === 'string') return { ok: false, error: element }
  return isDisabled(element) ? { ok: false, error: 'node_disabled' } : { ok: true, readback: press(element) }
}
