import { isPasswordField } from '../../../../shared/safety/password-fields.ts'
import { searches } from '../../../../shared/safety/press/press-effect.ts'
import { isMessageField } from '../../../browsers/workers/danger/message-fields.ts'
import type { FieldKind, GateControl } from './vocabulary.ts'

const roles = (names: string): ReadonlySet<string> => new Set(names.split(' ').map((name) => `ax${name}`))

export const TEXT_ROLES = roles('textfield textarea searchbox edit')
export const NAV_ROLES = roles(
  'link tab tabgroup row outlinerow menubaritem disclosuretriangle scrollbar heading',
)
export const TOGGLE_ROLES = roles('checkbox radiobutton switch toggle slider incrementor popupbutton')
export const MENU_ITEM_ROLES = roles('menuitem menuitemcheckbox menuitemradio')
export const NON_BUTTON_EDIT_ROLES = roles(
  'statictext image group webarea canvas scrollarea layoutarea list table',
)
/** A selected item of these is deleted by the Delete key. */
export const ITEM_ROLES = roles('list table outline browser row outlinerow')

/** Keyed by the lower-case name without blanks. */
const ROLE_NAMES: ReadonlyMap<string, string> = new Map([
  ...`Button TextArea TextField SearchField ComboBox SecureTextField Link CheckBox RadioButton Tab MenuItem
      MenuBarItem PopUpButton Row Cell StaticText Image Switch Slider DisclosureTriangle`
    .split(/\s+/)
    .map((name) => [name.toLowerCase(), name] as const),
  ['textbox', 'TextField'],
])

/** The accessibility role name for an HTML tag or ARIA role. */
export function axRole(tagOrRole: string): string {
  const name = tagOrRole.trim()
  if (!name || name.startsWith('AX')) return name
  return `AX${ROLE_NAMES.get(name.toLowerCase().replace(' ', '')) ?? name[0]!.toUpperCase() + name.slice(1)}`
}

/** The words behind which a recipient's name stands. */
export const BEFORE_NAME = '(?:to|an|à|a|para|aan)'
/** "Send message to" takes a name, and Return chooses one. */
const ENDS_BEFORE_NAME = new RegExp(`\\s${BEFORE_NAME}[\\s:.…]*$`, 'i')

/** What is typed into a "search" field is only looked up, such as a town. */
export function fieldKind({ role = '', subrole = '', label = '', value }: GateControl): FieldKind | null {
  const kinds = [role.toLowerCase(), subrole.toLowerCase()]
  // A field without a name of its own is labelled with its text.
  const name = label === value ? '' : label
  if (isPasswordField({ role, subrole })) return 'secure'
  if (kinds.includes('axsearchfield')) return 'search'
  if (kinds.includes('axcombobox'))
    return isMessageField({ role, label: name }) && !ENDS_BEFORE_NAME.test(name) ? 'text' : 'search'
  if (!TEXT_ROLES.has(role.toLowerCase())) return null
  // A message has several lines.
  return searches(name) && !kinds.includes('axtextarea') ? 'search' : 'text'
}

export const roleOf = (control?: GateControl): string => control?.role?.toLowerCase() ?? ''

export const fieldOf = (control?: GateControl): FieldKind | null =>
  control?.in_field ?? fieldKind(control ?? {})
