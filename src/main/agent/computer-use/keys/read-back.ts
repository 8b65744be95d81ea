import { maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import type { FocusedElement } from '../../../desktop/accessibility/focused-element.ts'
import { axRole } from '../../../safety/gate/facts/roles.ts'
import { parseAddress } from '../../names/url-key.ts'
import { containsText, type KeysElement } from './selectors.ts'

export const POLL_MS = 100
const READBACK_TRIES = 8
/** The helper cuts a longer value, so the typed text may lie past its end. */
export const FOCUSED_VALUE_CAP = 2000
const SHOWN_MAX = 100

export type FocusedField = Partial<FocusedElement>

export interface ExpectResult {
  /** Null when the state could not be read. */
  pass: boolean | null
  observed: string
}

export const fieldId = ({ none, role, subrole, label }: FocusedField): string =>
  none ? 'none' : [role, subrole, label].join('|')

type AimedField = Pick<KeysElement, 'tag' | 'label' | 'value' | 'target'>

/** Whether the field is the browser's own, which holds the address of the element's page. Both can be called "Address". */
export function isAddressBarOf({ value = '' }: FocusedField, element: AimedField): boolean {
  const page = element.target?.document
  const shown = page ? parseAddress(value) : null
  // An e-mail address is read as one with a user name.
  const holdsAddress = !!shown && !shown.username && siteHost(shown.href) === siteHost(page!)
  return holdsAddress && !isSameText(value, element.value)
}

/** Whether a text field other than the element has the focus. Labels alone may be read in two ways. */
export function isOtherField(field: FocusedField, element: AimedField): boolean {
  const { tag, label } = element
  const isNamed = containsText(field.label, label) || containsText(label, field.label)
  const roles = [field.role, field.subrole].map((role = '') => axRole(role))
  const isOfKind = roles.includes(axRole(tag)) || (roles.includes('AXSearchField') && /search/i.test(tag))
  const isOther = !!field.label && !!label && !isNamed && !isOfKind
  return !!field.editable && (isAddressBarOf(field, element) || isOther)
}

/** Editors may change blanks and line breaks when they lose the focus to a question. */
export const isSameText = (one?: string, other?: string): boolean =>
  one === undefined || other === undefined ? one === other : oneLine(one) === oneLine(other)

/** Whether a field of the element's kind with another name has the focus, such as the one above it in a form. */
export function isLikeField(field: FocusedField, { tag, label }: { tag: string; label: string }): boolean {
  const isNamed = containsText(field.label, label) || containsText(label, field.label)
  return !!field.editable && !!field.label && !!label && !isNamed && axRole(field.role ?? '') === axRole(tag)
}

/** Whether the focus is still in the same field, with the same text. */
export const isSameField = (one: FocusedField, other: FocusedField): boolean =>
  fieldId(one) === fieldId(other) && isSameText(one.value, other.value)

export function describeFocused(field: FocusedField | null): string {
  if (!field) return 'focus unread'
  if (field.none) return 'nothing focused'
  const { role, subrole, label, value } = field
  return [
    `${role || 'element'}${subrole && subrole !== role ? `/${subrole}` : ''}`,
    // A field without a name of its own is labelled with its text.
    label && `"${maskScreenSecrets(label).slice(0, 40)}"`,
    value !== undefined && `value "${maskScreenSecrets(value).slice(0, 60)}"`,
  ]
    .filter(Boolean)
    .join(' ')
}

const withoutBlanks = (text: string) => text.normalize('NFKC').replace(/\s|\ufe0f/gu, '')
const lettersOf = (text: string) =>
  withoutBlanks(text)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '')

/** Apps change case and punctuation as one types, so only a navigation field must hold the text exactly. */
export function fieldHolds(value: string | undefined, text: string, navigation: boolean): boolean | null {
  if (value === undefined) return null
  const holds = navigation
    ? oneLine(value).includes(oneLine(text))
    : lettersOf(text) && lettersOf(value).includes(lettersOf(text))
  if (holds) return true
  if (!navigation && !lettersOf(text)) {
    // The app may have replaced an emoji or a sign, so only an empty field shows that it did not arrive.
    if (withoutBlanks(value).includes(withoutBlanks(text))) return true
    if (value.trim()) return null
  }
  return value.length >= FOCUSED_VALUE_CAP ? null : false
}

export async function readBack(
  deps: { focused(): Promise<FocusedField | null>; sleep(ms: number): Promise<unknown> },
  text: string,
  navigation: boolean,
): Promise<ExpectResult> {
  for (let tries = 1; ; tries++) {
    const value = (await deps.focused())?.value
    const pass = fieldHolds(value, text, navigation)
    if (pass !== false) return { pass, observed: pass ? 'field holds the text' : 'field unreadable' }
    if (tries === READBACK_TRIES) {
      const [shown, wanted] = [maskScreenSecrets(value ?? ''), text].map((each) => ellipsize(each, SHOWN_MAX))
      return { pass, observed: `the field shows "${shown}", not "${wanted}"; nothing more was pressed` }
    }
    await deps.sleep(POLL_MS)
  }
}
