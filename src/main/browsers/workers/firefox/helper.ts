/*
 * Passes commands to the native helper as JSON and turns whatever comes back, including crashes
 * and timeouts, into one form of reply. Callers check `ok`, read the reason with `errorOf`, and
 * can turn it into a message for the worker with `firefoxRefusal`. The error codes tie these parts
 * together: some come from the helper's own reply, and others are made here when it gave none that
 * can be used.
 */
import { asObject, type JsonObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import type { RunHelper } from '../../../desktop/helper/run-result.ts'
import { HelperRunError } from '../../../desktop/helper/run-result.ts'
import { BrowserRefusal } from '../contract.ts'
import { PASSWORD_LINE } from '../lines.ts'

const MAX_OUTPUT_BYTES = 8 * 1024 * 1024

/**
 * The name goes to the helper as an argument after `ffwin`. A helper that doesn't know a name
 * answers in a way that becomes `ax-outdated`.
 */
export type FirefoxCommand =
  'windows' | 'open' | 'place' | 'navigate' | 'snapshot' | 'press' | 'setvalue' | 'key' | 'scrollto' | 'close'

/** A failed command has an `error`. */
export type FirefoxReply = JsonObject & { ok: boolean }

/** Sends a command to the native helper, which operates Firefox through Accessibility. Never rejects. */
export type FirefoxAx = (op: FirefoxCommand, payload: object, timeoutMs: number) => Promise<FirefoxReply>

/**
 * Reads only the last line of the output. `wasKilled` counts only when that line holds no object,
 * so a reply printed in full before the process was killed still stands.
 */
function replyOf(stdout: string, wasKilled: boolean): FirefoxReply {
  const line = stdout.trimEnd().split('\n').at(-1)?.trim() ?? ''
  const reply = asObject(parseJson(line))
  // An older helper prints an empty list for a command that it does not know.
  if (line === '[]' || reply?.error === 'unknown-command') return { ok: false, error: 'ax-outdated' }
  // Anything but a literal `true` makes `ok` false, so a reply without the field counts as failed.
  return reply
    ? { ...reply, ok: reply.ok === true }
    : { ok: false, error: wasKilled ? 'timeout' : 'helper-failed' }
}

export const createFirefoxAx =
  (runHelper: RunHelper): FirefoxAx =>
  async (op, payload, timeoutMs) => {
    // Covers the building of the input and the parsing as well as the run, which is how the
    // promise keeps from rejecting.
    try {
      const { stdout } = await runHelper(['ffwin', op], {
        input: JSON.stringify(payload),
        timeout: timeoutMs,
        maxBuffer: MAX_OUTPUT_BYTES,
      })
      return replyOf(stdout, false)
    } catch (error) {
      // A failed run can still have printed its reason, so its output is parsed like any other. An
      // error of another type is replaced by an empty one, which has the same fields to read.
      const { code, stdout, killed } = error instanceof HelperRunError ? error : new HelperRunError('')
      // ENOENT means that the program wasn't found, so there is no output worth reading.
      return code === 'ENOENT' ? { ok: false, error: 'ax-missing' } : replyOf(stdout, killed)
    }
  }

/**
 * Never empty, so it can stand in a log line or a message even when the reply gave no reason.
 */
export const errorOf = ({ error }: FirefoxReply): string => textOr(error, '') || 'no answer'

/**
 * Two codes mean the same loss. Whoever is closing a window can take either one as done.
 */
export const isWindowGone = (reply: FirefoxReply): boolean =>
  ['window-gone', 'not-in-ax-windows'].includes(errorOf(reply))

const gone = (app: string) =>
  `This worker's ${app} window is gone. Report what is left; do not use the browser again.`

/**
 * Keyed by error code and written for the worker, so most lines say what to do next. Codes without
 * an entry, such as `ax-missing`, get the general sentence in `firefoxRefusal`.
 */
const LINES: Readonly<Record<string, (app: string) => string>> = {
  'firefox-front': (app) =>
    `The user is working in ${app} right now, so no key is sent to this window (it could land in theirs). Try again in a moment, or click a row instead.`,
  'keyboard-unproven': (app) =>
    `${app} is not keeping this window as its key window (the user used another ${app} window since), so no key was sent: it could land in theirs. Click a link row to move instead, or report the address to open.`,
  'stale-element': () => 'That row changed since the last inspect. Inspect again.',
  'page-changed': () => 'The page changed since the last inspect. Inspect again.',
  'not-in-page': () => 'Only rows inside the page can be used.',
  'password-field': () => PASSWORD_LINE,
  'not-a-text-target': () => 'That row is not a text field.',
  'not-navigated': () => 'The page did not change. Check the address and try again.',
  'window-gone': gone,
  'not-in-ax-windows': gone,
  'foreign-window': () => 'That window is not one this worker opened.',
  'accessibility-denied': (app) => `Jarn is not allowed to use Accessibility, which drives ${app}.`,
  'unsupported-key': () =>
    'That key is not supported here. Use Enter, Tab, Escape, Space, Backspace, the arrows, Page Up or Page Down, Home or End.',
  // A command that timed out may still have taken effect, so repeating it blindly could do it
  // twice.
  timeout: (app) => `${app} did not answer in time. Inspect before trying again.`,
}

export function firefoxRefusal(error: string, app: string): BrowserRefusal {
  // `hasOwn` keeps a code such as "constructor" from finding an inherited function instead of a
  // line.
  const line = Object.hasOwn(LINES, error) ? LINES[error]!(app) : `${app} did not do that (${error}).`
  return new BrowserRefusal(line, error)
}
