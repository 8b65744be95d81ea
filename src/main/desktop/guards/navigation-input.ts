import { normalizeCombo } from '../../../shared/desktop/keys.ts'
import type { FocusedElement } from '../accessibility/focused-element.ts'
import { sameApp } from '../focus/same-app.ts'

/** How long the field that a chord has opened may wait for its Return. */
const SWITCHER_OPEN_MS = 20_000

/**
 * Chords that open a navigation field, such as a quick switcher or an address bar. Windows uses Control for
 * Command.
 */
const SWITCHER_CHORD_RE = /^(?:cmd|ctrl)\+(?:k|l|t|shift\+[ko])$/
const SEARCHY_ROLE_RE = /^AX(?:TextField|ComboBox|SearchField)$/i
const WRITING_ROLE_RE = /^AX(?:TextArea|TextField|ComboBox)$/i
const COMPOSER_LABEL_RE = /\b(?:message|reply|respond|comment|compose|write|post|chat|say something)\b/i
const SEARCH_LABEL_RE = /\b(?:search|find|jump|go to|filter)\b/i

type Focus = Pick<FocusedElement, 'none' | 'role' | 'subrole' | 'autocomplete' | 'label'>

/** The last chord that opened a navigation field. */
export interface NavInput {
  app: string
  at: number
}

const isFor = (nav: NavInput, app: string) =>
  sameApp({ name: nav.app, bundle: '' }, { name: app, bundle: '' })

/** Keeps the chord's record while a name is typed after it. Any other input clears it. */
export function noteNavInput(
  previous: NavInput | null,
  action: string,
  text: string,
  app: string,
  now = Date.now(),
): NavInput | null {
  const kind = action.toLowerCase()
  if (kind === 'key' && SWITCHER_CHORD_RE.test(normalizeCombo(text)?.signature ?? '')) return { app, at: now }
  const goesOn = kind === 'type' && previous && isFor(previous, app) && !/[\r\n]\s*$/.test(text)
  return goesOn ? previous : null
}

/** Whether a message is being written there. */
function isComposerFocus({ role, label = '' }: Focus): boolean {
  if (!WRITING_ROLE_RE.test(role) || SEARCH_LABEL_RE.test(label)) return false
  return COMPOSER_LABEL_RE.test(label) || (!label && /^AXTextArea$/i.test(role))
}

export function isSearchFocus(focus: Focus): boolean {
  if (focus.none) return false
  if ([focus.role, focus.subrole].some((word) => /^AXSearchField$/i.test(word))) return true
  return !isComposerFocus(focus) && focus.autocomplete && SEARCHY_ROLE_RE.test(focus.role)
}

const isOpen = (nav: NavInput | null, app: string, now: number): boolean =>
  nav !== null && now - nav.at <= SWITCHER_OPEN_MS && isFor(nav, app)

/** Whether a Return goes to a search or a switcher, where it sends nothing. */
export function isNavigationReturn(
  nav: NavInput | null,
  app: string,
  focus: Focus | null,
  now = Date.now(),
): boolean {
  if (!focus || focus.none) return false
  return isSearchFocus(focus) || (isOpen(nav, app, now) && !isComposerFocus(focus))
}

/** Whether a switcher was asked for, and what is typed now would go into a message instead. */
export const switcherMissed = (
  nav: NavInput | null,
  app: string,
  focus: Focus | null,
  now = Date.now(),
): boolean => isOpen(nav, app, now) && focus !== null && !focus.none && isComposerFocus(focus)
