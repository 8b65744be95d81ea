// What a worker's model reads when a call is refused. Every kind of session uses the same words.
import { browserActErrorText } from '../page/act/error-text.ts'
import { BrowserRefusal } from './contract.ts'

export const NEXT_INSPECT = 'Use browser inspect to read the page and get its rows.'
export const NEXT_CHECK = 'Inspect the page before claiming success.'
export const PAGE_ACTS_OFF = 'Page actions are turned off in Jarn settings, so this window can only be read.'
export const PASSWORD_LINE =
  'Password fields are never filled by a worker. Ask the user to sign in, or skip it.'
export const STALE_ROW = 'That row is not in the last inspect of this page. Inspect again.'
export const CAPTURE_FAILED = 'The window capture failed (Screen Recording may be off for Jarn).'
export const NOT_OWNED = 'This browser window is not one this worker opened.'
export const MAYBE_ACTED =
  'maybe-acted: the page did not answer in time; the action may have happened. Inspect before trying again.'
export const UNKNOWN_ACTION = 'Unknown browser action.'

/** For a step that would take the pointer or the keyboard from the user. */
export const notMouseFreeLine = (reason: string): string =>
  `${reason}, which belongs to the user. Leave that step out and say so in your report.`

export const dangerLine = (name: string): string =>
  `"${name}" may pay, send, publish or delete something in the user's account, so a worker never presses it. Stop before it and tell the user what is left to do.`

export const restartedLine = (app: string): string =>
  `${app} restarted or quit, so this worker's window is gone. Report what is left; do not use the browser window again.`

export const closedLine = (inUserWindow = false): string =>
  `This browser ${inUserWindow ? 'tab' : 'window'} is closed.`

export const POINT_REFUSED = "Clicking at x/y coordinates in the user's browser needs the real cursor"
export const DIALOG_REFUSED =
  "Answering OK to a page dialog in the user's browser needs the real cursor or keyboard"
const UPLOAD_REFUSED = 'Uploading a file needs the file picker'

/** Actions that other browser tools have and that only the real pointer can do, each with the reason. */
export const CURSOR_ONLY: Readonly<Record<string, string>> = {
  hover: 'Pointing at something needs the real cursor',
  drag: 'Dragging needs the real cursor',
  upload: UPLOAD_REFUSED,
}

const PAGE_ERRORS: Readonly<Record<string, string>> = {
  'bad-selector': 'That is not a valid CSS selector.',
  'secure-field': PASSWORD_LINE,
  'file-input': notMouseFreeLine(UPLOAD_REFUSED),
  'choose-by-typing': 'This is a list of options. Type the text of the option that you want.',
  'unknown-key': 'Give one key name without modifiers, like Enter, Escape or ArrowDown.',
  'other-app': 'That link opens another application, which a worker never does.',
  'type-text-instead': 'Use the action "type" to write text.',
  disabled: 'That control is disabled on the page.',
}

/** The refusal for an error code of a page script. */
export function pageRefusal(error = 'failed', count = 0): BrowserRefusal {
  if (error === 'selector-count')
    return new BrowserRefusal(`The selector matches ${count} elements; it must match exactly one.`, error)
  return new BrowserRefusal(PAGE_ERRORS[error] ?? browserActErrorText(error), error)
}
