/*
 * Translates macOS accessibility roles into the tag, input type and role words that the danger
 * check and the row list use for page controls.
 */
import type { ControlFacts } from '../../page-scripts/contract.ts'

const INPUTS: Readonly<Record<string, string>> = {
  AXCheckBox: 'checkbox',
  AXRadioButton: 'radio',
  AXTextField: 'text',
  AXSearchField: 'text',
  AXComboBox: 'text',
}
const TAGS: Readonly<Record<string, string>> = {
  AXLink: 'a',
  AXButton: 'button',
  AXMenuButton: 'button',
  AXMenuItem: 'button',
  AXDisclosureTriangle: 'button',
  AXTextArea: 'textarea',
  AXPopUpButton: 'select',
}

/** Names an accessibility role as a page would. */
export function controlOfRole(role: string): Pick<ControlFacts, 'tag' | 'type' | 'role'> {
  const type = INPUTS[role]
  // A role in neither table keeps its own name: AXSlider gives tag and role "slider" and no type.
  const tag = type ? 'input' : (TAGS[role] ?? role.replace(/^AX/, '').toLowerCase())
  return { tag, type, role: role.replace(/^AX/, '').toLowerCase() }
}

export const isTextRole = (role: string): boolean => INPUTS[role] === 'text' || role === 'AXTextArea'
