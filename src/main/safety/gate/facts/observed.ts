/** Facts for the gate that are read from the screen: the control that an act hits, and a mail's recipients. */
import type { ElementFacts, ElementTarget } from '../../../../shared/desktop/guide-element.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { axRole, fieldKind } from './roles.ts'
import type { GateControl, GateDestination } from './vocabulary.ts'

/**
 * Cuts the identifier and label of a control. `fieldKind` still gets the whole label.
 */
const LABEL_MAX = 120
/**
 * Blank lines count too: after "To:" and one blank line, just one more line is looked at.
 */
const LINES_AFTER_HEADER = 2
const ROWS_AFTER_LABEL = 3

/**
 * With the `g` flag, `test` or `exec` would keep `lastIndex` between calls and could miss a match.
 * `matchAll` and `replace` don't have this problem.
 */
export const EMAIL_ADDR_RE = /[\w.%+'-]{1,64}@[a-z\d-]{1,63}(?:\.[a-z\d-]{1,63})+/gi
/**
 * A colon or the line's end must follow the word, so "To reach us" is no header. The group holds
 * what follows the colon.
 */
const RECIPIENT_HEADER_LINE_RE = /^\s*(?:to|cc|bcc|recipients?)\s*(?::(.*))?$/i
export const NON_RECIPIENT_HEADER_RE =
  /^\s*(?:from|subject|reply[- ]to|date|sent|body|message(?: body)?)\s*(?::|$)/i
/**
 * Unlike the header patterns, this one allows no leading space, so callers trim the label first.
 */
export const RECIPIENT_ROW_LABEL_RE = /^(?:(?:to|cc|bcc)(?: recipients?| field)?|recipients?)\s*(?::|$)/i

interface ObservedControl {
  tag?: string
  label?: string
  value?: string
  ax?: Pick<ElementFacts, 'subrole' | 'isDefault'>
  target?: Pick<ElementTarget, 'id'>
}

/**
 * Gives undefined for a missing element or a tag without a role. `in_field` is set outside
 * `presentFields`, so the null of a button stays in the result.
 */
export function controlOfElement(element: ObservedControl | null | undefined): GateControl | undefined {
  const role = axRole(element?.tag ?? '')
  if (!element || !role) return undefined
  const { label, value, ax, target } = element
  return {
    role,
    ...presentFields({
      subrole: ax?.subrole,
      identifier: target?.id?.slice(0, LABEL_MAX),
      label: label?.slice(0, LABEL_MAX),
      is_default_button: ax?.isDefault,
    }),
    in_field: fieldKind({ role, subrole: ax?.subrole, label, value }),
  }
}

/** The row of a control that `controlOfElement` has returned, in a later list too. */
export const rowOfControl = <Row extends ObservedControl>(
  rows: readonly Row[],
  { identifier }: GateControl,
): Row | undefined => (identifier ? rows.find(({ target }) => target?.id === identifier) : undefined)

/** The lower-case addresses in a compose window's recipient fields, in the order seen. */
export function extractObservedEmailRecipients(
  rows: readonly { label?: string; value?: string }[] = [],
  screenText = '',
): string[] {
  // A set keeps the order of insertion, so addresses from the text come before those from the
  // rows.
  const found = new Set<string>()
  /** Returns whether an address was new. */
  function take(...texts: string[]): boolean {
    const before = found.size
    for (const [address] of texts.join(' ').matchAll(EMAIL_ADDR_RE)) found.add(address.toLowerCase())
    return found.size > before
  }

  const lines = screenText.split(/\r?\n/)
  for (const [place, line] of lines.entries()) {
    const header = RECIPIENT_HEADER_LINE_RE.exec(line)
    if (!header) continue
    const value = header[1]?.trim()
    const next = lines.slice(place + 1, place + 1 + LINES_AFTER_HEADER).find((each) => each.trim())
    if (value) take(value)
    else if (next && !NON_RECIPIENT_HEADER_RE.test(next) && !RECIPIENT_HEADER_LINE_RE.test(next)) take(next)
  }

  const texts = rows.map(({ label = '', value = '' }) => ({ label: label.trim(), value: value.trim() }))
  for (const [place, { label, value }] of texts.entries()) {
    if (!RECIPIENT_ROW_LABEL_RE.test(label)) {
      if (RECIPIENT_HEADER_LINE_RE.test(value)) take(value)
    } else if (!take(label, value)) {
      for (const next of texts.slice(place + 1, place + 1 + ROWS_AFTER_LABEL)) {
        if (NON_RECIPIENT_HEADER_RE.test(next.label)) break
        take(next.label, next.value)
      }
    }
  }
  return [...found]
}

/** Whether the gate needs the window's recipients to check the destination. */
export const needsRecipients = (destination: GateDestination | undefined, observed = ''): boolean =>
  !observed.includes('@') &&
  [destination?.expect, destination?.id].some((text) => /\S@\S+\.\S/.test(text ?? ''))

export const withRecipients = (observed: string | undefined, recipients: readonly string[]): string =>
  [observed, recipients.join(', ')].filter(Boolean).join(' · ')
