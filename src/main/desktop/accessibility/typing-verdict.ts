import { isPasswordField } from '../../../shared/safety/password-fields.ts'
import type { FocusedElement } from './focused-element.ts'

type SubmitKey = 'Return' | 'cmd+Return'

export type TypingVerdict =
  | { ok: true; submitKey: SubmitKey }
  | { ok: false; reason: 'no-focus'; error: string }
  | { ok: false; reason: 'secure-field'; error: string; line: string }

interface TypingPage {
  host: string
  path: string
  /** What the user asked for. */
  ask: string
}

/** The message for the user. */
const SECURE_FIELD_LINE = 'This is a password field, so I leave it to you.'
const SECURE_FIELD_ERROR =
  'secure-field: the focused field is a password field. Jarn never types passwords; nothing was typed. Leave this field to the user and carry on with the rest.'

/** Sites whose comment fields take Return as a new line, and post with the command key held. */
const CMD_RETURN_SUBMIT_HOSTS =
  /(?:^|\.)(?:github\.com|gitlab\.com|bitbucket\.org|linear\.app|atlassian\.net|trello\.com|asana\.com)$/
/** The same products when self-hosted. */
const CMD_RETURN_SUBMIT_PATH = /\/(?:issues|pull|pull-requests|merge_requests|browse)\/(?:[A-Z][A-Z\d]*-)?\d+/

const POSTING = 'post|submit|send|publish|comment|reply|respond|file (?:a|an|the|this)'
const ASK_POSTS_RE = new RegExp(String.raw`\b(?:${POSTING})\b`, 'i')
const ASK_HOLDS_POST_RE = new RegExp(
  [
    String.raw`\b(?:don['’]?t|do not|not|never|without|before (?:you|i))\b[^.!?\n]{0,40}\b(?:${POSTING}|posting|submitting|sending|publishing)\b`,
    String.raw`\b(?:draft|unsent|let me (?:check|read|review|see|look))\b`,
  ].join('|'),
  'i',
)

/** The key that sends what was typed into the field. */
export function submitKeyFor({ role }: Pick<FocusedElement, 'role'>, page: TypingPage): SubmitKey {
  if (role.toLowerCase() !== 'axtextarea') return 'Return'
  const { host, path, ask } = page
  const isTracker =
    CMD_RETURN_SUBMIT_HOSTS.test(host.toLowerCase().replace(/^www\./, '')) ||
    CMD_RETURN_SUBMIT_PATH.test(path)
  return isTracker && ASK_POSTS_RE.test(ask) && !ASK_HOLDS_POST_RE.test(ask) ? 'cmd+Return' : 'Return'
}

/** Whether text may be typed now. An unreadable focus does not block typing. */
export function typingVerdict(
  focus: FocusedElement | null,
  app: string,
  page: TypingPage,
  /** Whether a text field of this application had the keyboard earlier in the run. */
  { appHadTextFocus }: { appHadTextFocus: boolean },
): TypingVerdict {
  if (!focus || (focus.none && !appHadTextFocus)) return { ok: true, submitKey: 'Return' }
  if (focus.none) {
    const error = `focus-lost: nothing in ${app || 'the front app'} has keyboard focus, so nothing was typed. Click the field you want to type into, then type again.`
    return { ok: false, reason: 'no-focus', error }
  }
  if (isPasswordField(focus))
    return { ok: false, reason: 'secure-field', error: SECURE_FIELD_ERROR, line: SECURE_FIELD_LINE }
  return { ok: true, submitKey: submitKeyFor(focus, page) }
}

const FIELD_TAG = /^(?:textfield|searchfield|combobox|edit)$/i
const AREA_TAG = /^(?:textarea|document)$/i
const FIELD_ROLE = /^AX(?:TextField|SearchField|ComboBox)$/i

/** Whether the key that submits still reaches the field that was typed into. */
export function submitReachesField(
  tag: string,
  /** The helper's observation, which takes precedence. */
  helperFocused: boolean | undefined,
  focus: Pick<FocusedElement, 'none' | 'role' | 'editable'> | null | undefined,
): boolean {
  if (helperFocused !== undefined) return helperFocused
  if (!focus || focus.none) return false
  if (FIELD_ROLE.test(focus.role)) return FIELD_TAG.test(tag)
  return AREA_TAG.test(tag) && (focus.role === 'AXTextArea' || focus.editable === true)
}
