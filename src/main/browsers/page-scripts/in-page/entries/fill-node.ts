/*
 * Puts the text into the queried node: a select gets the matching option, other elements the text
 * itself. Disabled and secure nodes are refused before anything changes.
 */
import type { ActReply, NodeQuery } from '../../contract.ts'
import { findNode } from '../bridge-nodes.ts'
import { isDisabled, isSecure } from '../dom/facts.ts'
import { chooseOption, setText } from '../dom/input.ts'

const refusal = (error: string): ActReply => ({ ok: false, error })

export default function fillNode({ text, ...query }: NodeQuery & { text: string }): ActReply {
  const element = findNode(query)
  if (typeof element === 'string') return refusal(element)
  if (isDisabled(element)) return refusal('node_disabled')
  if (isSecure(element)) return refusal('password_field_refused')
  if (element instanceof HTMLSelectElement)
    return chooseOption(element, text)
      ? { ok: true, readback: { value: element.value } }
      : refusal('no_option')
  const value = setText(element, text)
  // An emptied field returns '', which is a success; only undefined means that the element takes
  // no text.
  return value === undefined ? refusal('not_editable') : { ok: true, readback: { value } }
}
