import { chordOf } from '../../../../shared/desktop/keys.ts'
import { isPasteChord } from '../../../safety/gate/facts/paste-chords.ts'
import type { KeysDeps, KeysRunOptions } from './deps.ts'
import { type Before, pollExpect } from './expectations.ts'
import { type KeysAction, type KeysMatch, opOf } from './grammar/records.ts'
import { checkPress, pressElement } from './ops/press-element.ts'
import { pressKey } from './ops/press-key.ts'
import { write } from './ops/write.ts'
import { describeFocused } from './read-back.ts'
import { createKeysRun, halted, type OpOutcome, send } from './run.ts'
import type { KeysRunResult } from './trace.ts'

const EXPECT_MS = 1500
const UNTIL_MS = 8000

/** What the actions write before they press or focus something else. */
function nextText(actions: readonly KeysAction[]): string {
  const next = actions.find((action) => ['type', 'paste', 'press', 'focus'].includes(opOf(action)))
  if (!next) return ''
  return 'type' in next ? next.type : 'paste' in next ? next.paste : ''
}

const KEEPS_SELECTION = /^(?:cmd|ctrl)\+c$/
const DELETE_KEY = /^(?:shift\+)?(?:backspace|delete)$/
const CUT = /^(?:cmd|ctrl)\+x$/

const keepsSelection = (action: KeysAction): boolean =>
  'key' in action
    ? KEEPS_SELECTION.test(chordOf(action.key))
    : ['wait', 'until', 'expect'].includes(opOf(action))

const writesText = (action?: KeysAction): boolean => !!action && ('type' in action || 'paste' in action)

/** Whether the first action that changes anything writes over what is selected, or deletes it. */
function overwritesSelection(actions: readonly KeysAction[]): boolean {
  const [next, after] = actions.filter((action) => !keepsSelection(action))
  if (!next || !('key' in next)) return writesText(next)
  const chord = chordOf(next.key)
  // A text that is cut may be moved elsewhere, unless another one is written in its place at once.
  return CUT.test(chord) ? writesText(after) : DELETE_KEY.test(chord) || isPasteChord(next.key)
}

/** Returns a result only if a step that begins with this press would be stopped there. Nothing is pressed. */
export async function checkFirstPress(
  match: KeysMatch,
  deps: KeysDeps,
  options: KeysRunOptions,
): Promise<KeysRunResult | undefined> {
  const pin = await deps.desktop.front()
  const checked = pin && (await checkPress(createKeysRun(deps, options, pin), match))
  return checked?.halt && { trace: [], stopped: { at: 0, ...checked.halt } }
}

/** Carries the actions out in order, against the app that is in front at the start. */
export async function runKeys(
  actions: readonly KeysAction[],
  deps: KeysDeps,
  options: KeysRunOptions,
): Promise<KeysRunResult> {
  const { desktop, dialogs } = deps
  const { signal } = options
  const result: KeysRunResult = { trace: [] }
  const sinceMs = deps.now()
  const pin = await desktop.front()
  if (!pin)
    return {
      ...result,
      stopped: { at: 0, reason: 'no_front', observed: 'no app is in front; nothing was pressed' },
    }
  const run = createKeysRun(deps, options, pin)

  async function runOp(action: KeysAction): Promise<OpOutcome> {
    if ('key' in action) return pressKey(run, action.key, !action.expect)
    if ('type' in action) return write(run, action.type, false)
    if ('paste' in action) return write(run, action.paste, true)
    if ('press' in action) return pressElement(run, action.press, { presses: true, watches: !action.expect })
    if ('focus' in action) return pressElement(run, action.focus, { presses: false })
    if ('dialog_file' in action) return send(run, () => dialogs.answerDialog(action.dialog_file, signal))
    if ('wait' in action) await deps.sleep(action.wait, signal)
    if (!('wait_download' in action)) return {}
    return send(run, async () => {
      const reply = await dialogs.waitDownload({ ...action.wait_download, sinceMs, signal })
      result.downloadedPath = reply.path ?? result.downloadedPath
      return reply
    })
  }

  async function runAction(action: KeysAction, before: Before): Promise<OpOutcome> {
    const outcome = await runOp(action)
    const expected = 'until' in action ? action.until : action.expect
    if (outcome.halt || !expected) return outcome
    const ms = ('ms' in action ? action.ms : undefined) ?? ('until' in action ? UNTIL_MS : EXPECT_MS)
    const expect = await pollExpect(expected, deps, ms, signal, before)
    return { ...outcome, expect, ...(expect.pass === false && halted('expect_failed', expect.observed)) }
  }

  const watchesClipboard = JSON.stringify(actions).includes('"clipboard_changed":')
  const before: Before = {}
  for (const [i, action] of actions.entries()) {
    if (signal.aborted)
      return { ...result, stopped: { at: i, reason: 'cancelled', observed: 'the step was stopped' } }
    const op = opOf(action)
    const acts = !['wait', 'expect', 'until'].includes(op)
    // An expectation that stands alone compares with the clipboard from before the last act.
    if (watchesClipboard && (acts || i === 0)) before.clipboard = await desktop.clipboard()
    run.next = nextText(actions.slice(i + 1))
    run.overwrites = overwritesSelection(actions.slice(i + 1))
    const { halt, pressed, ...entry } = await runAction(action, before)
    if (acts && !halt) result.pressed = pressed
    const focused = acts && !halt ? describeFocused(await desktop.focused()) : undefined
    result.trace.push({ i, op, ok: !halt, ...entry, ...(focused && { focused }) })
    if (halt) return { ...result, stopped: { at: i, ...halt } }
  }
  return result
}
