import { normText } from '../../../../shared/util/norm-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'

const UI_MAP_LABEL_MAX = 60
const UI_MAP_LABEL_MAX_WORDS = 7
const GROUP_KIND_MAX = 24

/** Where a control's label came from. */
export const SOURCES = [
  'title',
  'description',
  'title-element',
  'placeholder',
  'help',
  'identifier',
  'child',
  'value',
  'tooltip',
  'none',
] as const
type LabelSource = (typeof SOURCES)[number]

/** The element that holds a control. */
export interface ControlGroup {
  role: string
  label: string
  roleDescription?: string
}

interface NamedControl {
  role: string
  label: string
  labelSource: LabelSource
  /** It is inside the window's content area. */
  inContent: boolean
  inToolbar: boolean
}

/** "name", or why a label is not one. */
type NameVerdict = 'name' | 'unnamed' | 'value' | 'long' | 'sentence' | 'content-shape' | 'window-title'

const SENTENCE_RE = /(?:\S+\s+){3,}\S*(?<!\.\.)[.!?]["”’)]?$|[.!?]\s+\p{Lu}/u

/** File names, addresses, dates and counts are a window's content. */
export function looksLikeContent(label: string): boolean {
  const text = label.trim()
  if (!text || /[\\/@]/.test(text) || /\.[\p{L}\p{Nd}]{1,5}$/u.test(text)) return true
  const digits = text.match(/\p{Nd}/gu)?.length ?? 0
  return digits > 0 && digits >= (text.match(/\p{L}/gu)?.length ?? 0)
}

/** Whether a label is the name of a control. */
export function nameVerdict(label: string, source: LabelSource, windowTitle = ''): NameVerdict {
  const name = oneLine(label)
  if (!name || source === 'none') return 'unnamed'
  if (source === 'value') return 'value'
  if (name.length > UI_MAP_LABEL_MAX || name.split(' ').length > UI_MAP_LABEL_MAX_WORDS) return 'long'
  if (SENTENCE_RE.test(name)) return 'sentence'
  if (looksLikeContent(name)) return 'content-shape'
  const [title, plain] = [normText(windowTitle), normText(name)]
  const holds = (whole: string, part: string) => ` ${whole} `.includes(` ${part} `)
  return title && plain && (holds(title, plain) || holds(plain, title)) ? 'window-title' : 'name'
}

/** The short word for an accessibility role: "popupbutton" for "AXPopUpButton". */
export const roleTag = (role: string): string =>
  role
    .replace(/^AX/, '')
    .toLowerCase()
    .replace(/[^a-z]/g, '')

const PRESSED_TAGS = new Set([
  'button',
  'checkbox',
  'disclosuretriangle',
  'incrementor',
  'menubutton',
  'popupbutton',
  'radiobutton',
  'segmentedcontrol',
  'slider',
  'switch',
])
/** Search or address fields. Outside a toolbar they belong to a form. */
const FIELD_TAGS = new Set(['combobox', 'searchfield', 'textfield'])

function isChrome({ role, inContent, inToolbar }: NamedControl): boolean {
  const tag = roleTag(role)
  return !inContent && (PRESSED_TAGS.has(tag) || (inToolbar && FIELD_TAGS.has(tag)))
}

/** Whether a control belongs to the application itself, and has a name that is worth learning. */
export const isNamedChrome = (control: NamedControl, windowTitle: string): boolean =>
  isChrome(control) && nameVerdict(control.label, control.labelSource, windowTitle) === 'name'

/** Whether a control belongs to the application itself, and could be named by its tooltip. */
export const isUnnamedChrome = (control: NamedControl): boolean =>
  isChrome(control) &&
  ['unnamed', 'value', 'sentence', 'long'].includes(nameVerdict(control.label, control.labelSource))

export function groupKindFrom(words: string): string {
  const kind = oneLine(words).toLowerCase()
  return kind.length <= GROUP_KIND_MAX && !looksLikeContent(kind) ? kind : ''
}

/** "toolbar", "tab group" */
export function groupKind({ role, roleDescription = '' }: ControlGroup): string {
  const words = role.replace(/^AX/, '').replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
  return groupKindFrom(roleDescription) || words.toLowerCase() || 'group'
}

/** The label of a group, when it is a name. */
export function groupName(label: string, windowTitle = ''): string {
  return nameVerdict(label, 'title', windowTitle) === 'name' ? oneLine(label) : ''
}
