/*
 * Turns a node of the browser bridge into the control facts that the gate judges. Whether the node
 * is a password field is settled first, because that fixes the role and keeps the value out of the
 * result.
 */
import { isPasswordField } from '../../../../shared/safety/password-fields.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { axRole, fieldKind } from '../facts/roles.ts'
import type { GateControl } from '../facts/vocabulary.ts'

/** A DOM node as the browser bridge reports it. */
export interface BridgeNode {
  nodeId?: string
  role?: string
  tag?: string
  /** An input element's type. */
  type?: string
  label?: string
  value?: string
  isDefaultButton?: boolean
}

/**
 * A missing text becomes an empty one, which presentFields then leaves out.
 */
const cut = (text = '') => cutCharsSafe(text, 80)

export function controlFactsForNode(node: BridgeNode): GateControl {
  const secure = isPasswordField({ role: node.role, inputType: node.type })
  // An empty role falls back to the tag. A textbox of type "password" gets the secure role, from
  // which fieldKind tells "secure".
  const role = secure ? 'AXSecureTextField' : axRole(node.role || node.tag || '')
  return {
    role: role || 'AXUnknown',
    in_field: fieldKind({ role, label: node.label, value: node.value }),
    ...presentFields({
      identifier: cut(node.nodeId),
      label: cut(node.label),
      is_default_button: node.isDefaultButton,
      value: !secure && cut(node.value),
    }),
  }
}
