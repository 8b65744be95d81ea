/*
 * Judges whether an expected state of the desktop has come about. Each round reads afresh the
 * sources that the expected fields need, all at once, and turns each field into true, false or
 * null for "could not be read". The round's verdict is its worst field, and polling goes on until
 * a round passes or the time or the run ends. The state from before the action serves the one
 * check that compares instead of matching.
 */
import type { KeysDeps, KeysDesktop } from './deps.ts'
import type { KeysExpect, KeysMatch } from './grammar/records.ts'
import { describeFocused, type ExpectResult, POLL_MS } from './read-back.ts'
import { containsText, isCompatibleRoleFallback, pickElement } from './selectors.ts'

const CLIP_POLL_MS = 30

/** The state from before the action. */
export interface Before {
  /**
   * Must be read before the action if `clipboard_changed` is expected: with nothing here, any
   * clipboard text that is read counts as changed.
   */
  clipboard?: string | null
}

/** Undefined fields are not expected, and give no result. */
async function evalExpect(expect: KeysExpect, desktop: KeysDesktop, before: Before): Promise<ExpectResult> {
  const { text_has, text_any, element, no_element, focused_role, focused_editable, value_has } = expect
  const { title_has, front_app, clipboard_has, clipboard_changed } = expect
  // Compares with undefined, so that an expected `false`, as in `focused_editable: false`, still
  // causes its read.
  const isSet = (...fields: unknown[]) => fields.some((field) => field !== undefined)
  const [rows, field, title, front, clipboard] = await Promise.all([
    isSet(text_has, text_any, element, no_element) ? desktop.elements() : null,
    isSet(focused_role, focused_editable, value_has) ? desktop.focused() : null,
    isSet(title_has) ? desktop.title() : null,
    isSet(front_app) ? desktop.front() : null,
    isSet(clipboard_has, clipboard_changed) ? desktop.clipboard() : null,
  ])

  const results: ExpectResult[] = []
  function check<State>(
    wanted: unknown,
    state: State | null | undefined,
    name: string,
    holds: (state: State) => boolean,
    seen?: string,
  ) {
    if (wanted === undefined) return
    // An unread state gives null, not false. For `no_element` this matters: a list that could not
    // be read is no proof that the element is gone.
    const pass = state === null || state === undefined ? null : holds(state)
    const verdict = pass === null ? 'unread' : pass ? 'holds' : 'does not hold'
    results.push({
      pass,
      observed: `${name} ${JSON.stringify(wanted)} ${verdict}${seen && !pass ? ` (${seen})` : ''}`,
    })
  }
  const text = rows?.map(({ label, value }) => `${label} ${value ?? ''}`).join(' ')
  const isThere = (match: KeysMatch = {}) => !!rows && !!pickElement(rows, match)
  const focus = describeFocused(field)
  check(text_has, text, 'text_has', (all) => containsText(all, text_has))
  check(text_any, text, 'text_any', (all) => !!text_any?.some((each) => containsText(all, each)))
  check(element, rows, 'element', () => isThere(element))
  check(no_element, rows, 'no_element', () => !isThere(no_element))
  const hasRole = (wanted: string) =>
    [field?.role, field?.subrole].some((role) => isCompatibleRoleFallback(wanted, role))
  check(focused_role, field, 'focused_role', () => [focused_role ?? []].flat().some(hasRole), focus)
  check(focused_editable, field, 'focused_editable', ({ editable }) => !!editable === focused_editable, focus)
  check(value_has, field?.value, 'value_has', (value) => containsText(value, value_has), focus)
  check(title_has, title, 'title_has', (each) => containsText(each, title_has), title ?? '')
  check(front_app, front, 'front_app', ({ name }) => containsText(name, front_app), front?.name)
  check(clipboard_has, clipboard, 'clipboard_has', (each) => containsText(each, clipboard_has))
  check(
    clipboard_changed,
    clipboard,
    'clipboard_changed',
    (each) => (each !== before.clipboard) === clipboard_changed,
  )

  // A definite miss is reported before an unread field. With a title that does not match and a
  // clipboard that could not be read, the result is the title's.
  const worst = results.find(({ pass }) => pass === false) ?? results.find(({ pass }) => pass === null)
  return worst ?? { pass: true, observed: results.map(({ observed }) => observed).join('; ') }
}

/** Polls until the expectation holds, the time is up or the run is stopped. Returns the latest result. */
export async function pollExpect(
  expect: KeysExpect,
  deps: KeysDeps,
  ms: number,
  signal: AbortSignal,
  before: Before,
): Promise<ExpectResult> {
  const deadline = deps.now() + ms
  // One field of another kind, such as `title_has` beside `clipboard_has`, brings the slower pace
  // for all.
  const pollMs = Object.keys(expect).every((field) => field.startsWith('clipboard_')) ? CLIP_POLL_MS : POLL_MS
  for (;;) {
    const result = await evalExpect(expect, deps.desktop, before)
    // Tested after the reading, so that even `ms` 0 gives one real result.
    if (result.pass || signal.aborted || deps.now() >= deadline) return result
    await deps.sleep(pollMs, signal)
  }
}
