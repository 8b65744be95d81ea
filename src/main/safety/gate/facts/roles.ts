import { isPasswordField } from '../../../../shared/safety/password-fields.ts'
import { searches } from '../../../../shared/safety/press/press-effect.ts'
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

export function fieldKind(role = '', subrole = ''): FieldKind | null {
  const both = [role.toLowerCase(), subrole.toLowerCase()]
  if (isPasswordField({ role, subrole })) return 'secure'
  if (both.includes('axsearchfield') || both.includes('axcombobox')) return 'search'
  return TEXT_ROLES.has(role.toLowerCase()) ? 'text' : null
}

export const roleOf = (control?: GateControl): string => control?.role?.toLowerCase() ?? ''

export const fieldOf = (control?: GateControl): FieldKind | null =>
  control?.in_field ?? fieldKind(control?.role, control?.subrole)

/** Many search fields are text fields or menus by their role, and only their names tell. A message has several lines. */
export const isNamedSearch = (control?: GateControl): boolean =>
  !!fieldOf(control) && roleOf(control) !== 'axtextarea' && searches(control?.label ?? '')

/** Whether what is typed into the control is only looked up. */
export const searchesIn = (control?: GateControl): boolean =>
  fieldOf(control) === 'search' || isNamedSearch(control)
