/*
 * Carries out typing, key presses and menu commands that come in as untyped requests. Each handler
 * first asks the checks, which look at open dialogs, the front app and what the keys would do, and
 * returns a refusal as its result before it sends anything. The awaits leave time for the screen
 * or the run to change. Typing therefore reads the front app again before its Return, and a menu
 * press compares the abort signal and the arm epoch just before it acts.
 */
import type { ExecActionResult } from '../../../../shared/ipc/computer-acts.ts'
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { isSameFront, labelOf } from '../../../desktop/focus/same-app.ts'
import { TASK_FOCUS_REFUSAL_PREFIX } from '../../../desktop/focus/task-focus-verdict.ts'
import { isId } from '../../../desktop/helper/system-id.ts'
import { pasteNeverDispatched } from '../../../desktop/input/paste-receipt.ts'
import type { AxRunReply } from '../../../desktop/input/run-reply.ts'
import { splitSubmitText } from '../executor/actions/keyboard.ts'
import type { WindowsRungs } from '../executor/actions/windows-rungs.ts'
import type { Checks } from '../executor/checks.ts'
import type { Desktop } from '../executor/deps.ts'
import { observationRefOf } from '../executor/toolset-call.ts'
import { menuPressAllowed } from '../focus/pin-rules.ts'

const TEXT_MAX = 900
const CHORD_MAX = 40
const EMPTY: ExecActionResult = { ok: false, error: 'empty' }
const NOT_SUBMITTED: ExecActionResult = {
  ok: false,
  error: 'partly-typed: the text was typed, but Return was not pressed: another app came to the front',
}
const WIN32_SUBMIT_UNAVAILABLE =
  'The text was typed, but Return cannot be pressed on this computer. Press it yourself.'

function logged(what: string, result: ExecActionResult): ExecActionResult {
  console.debug(`[jarn-desktop] ${what} → ${result.ok ? 'ok' : `FAILED: ${result.error}`}`)
  return result
}

/** Typing, keys and menu commands outside the model's actions, for example while a workspace is restored. */
export function createInputOps(
  { platform, apps, input, appMenus }: Desktop,
  checks: Checks,
  rungs: WindowsRungs,
) {
  const { run, focus, dialogs, keyboard } = checks

  // Tries the Windows rung, then a paste, then single keys. Keys follow only when the paste surely
  // never began, as the text could otherwise arrive twice. Text with a line break inside it is
  // only pasted: if the paste of "a\nb" fails, that failure is the result.
  async function insert(text: string): Promise<AxRunReply> {
    const hasLines = /[\r\n]/.test(text)
    const typed = hasLines ? null : await rungs.win32TypeRung('type(vision)', text)
    const pasted = typed ?? (await input.pasteText(text))
    // Typed key by key, a line break would be a Return that nobody has judged.
    return !typed && !hasLines && pasteNeverDispatched(pasted) ? input.typeText(text) : pasted
  }

  /** The stop of an earlier ask leaves input cancelled. Within a run, a stop holds. */
  function dialogRefusal(what: string) {
    if (!run.pin.armed()) input.rearmSynthInput()
    return dialogs.check(what)
  }

  // Finds the app behind a process id and asks whether the run's pin allows a menu press in it;
  // null means that the press may go on. The list at hand is searched first and a fresh one only
  // on a miss, so an app that has just started is still found. An invalid id, an app that is not
  // running and Jarn itself are refused.
  async function unchosenAppRefusal(pid: unknown): Promise<ExecActionResult | null> {
    const find = async (fresh: boolean) =>
      (await apps.runningAppsDetailed({ fresh })).find((app) => app.pid === pid)
    const running = isId(pid) ? ((await find(false)) ?? (await find(true))) : undefined
    const app = running ? { name: running.name, bundle: running.bundle ?? '' } : null
    if (app && !run.isJarn(app) && menuPressAllowed(run.pin.snapshot(), app)) return null
    const name = labelOf(app) || 'an app that is not running'
    console.log(
      `[jarn-menu] bridge press refused: pid ${typeof pid === 'number' ? pid : '?'} (${name}) is not an app this task chose`,
    )
    return {
      ok: false,
      focusChanged: true,
      error: `${TASK_FOCUS_REFUSAL_PREFIX} ${name} is not an app this task chose, so the menu command was not pressed. If you meant to use ${name}, call activate_app ${name} first and observe it.`,
    }
  }

  return {
    async handleInputType(given: unknown): Promise<ExecActionResult> {
      const whole = cutCharsSafe(textOr(given, ''), TEXT_MAX)
      if (!whole) return EMPTY
      // The cut to 900 characters comes first, so a final line break beyond it is cut off too and
      // asks for no Return.
      const { text, submit } = splitSubmitText(whole)
      const dialog = await dialogRefusal('input:type')
      if (dialog) return dialog
      const front = await run.readFront()
      // Both the text and the Return are judged before the first character. When the Return of
      // "hello\n" is held, no half-finished input stays behind in the app.
      const held =
        (await keyboard.writingRefusal(text, front)) ?? (submit && (await keyboard.keyHold('Return', front)))
      if (held) return held

      // With no text apart from the line break, nothing is inserted and only the Return remains to
      // be pressed.
      const { ok, error, method } = text ? await insert(text) : ({ ok: true } as AxRunReply)
      // Noted even after a failure, since part of the text may have reached the app.
      focus.noteAction()
      if (!ok || !submit) return logged('type(vision)', { ok, error, method })
      // A paste may take seconds, and the Return would send what the user has written in another app.
      if (!isSameFront(await run.readFront(), front)) return logged('type(vision)', NOT_SUBMITTED)
      const pressed = logged('type(vision) + Return', await input.pressKeyComboOpen('Return'))
      if (pressed.ok) return { ok: true }
      // The text is already in the app at this point. The message asks the user for the one
      // missing key, so that nobody types the whole text again.
      const isFinal = platform.os.name === 'win32' && rungs.noLowerRung()
      return { ok: false, error: isFinal ? WIN32_SUBMIT_UNAVAILABLE : pressed.error }
    },

    async handleInputKey(given: unknown): Promise<ExecActionResult> {
      const chord = trimmedText(given, CHORD_MAX)
      if (!chord) return EMPTY
      // The front app is read only after the dialog check has passed, so the chord is judged
      // against a recent state.
      const held =
        (await dialogRefusal('input:key')) ?? (await keyboard.keyHold(chord, await run.readFront()))
      if (held) return held
      const { ok, error } = await input.pressKeyCombo(chord)
      focus.noteAction()
      return logged(`keyPress "${chord}"`, { ok, error })
    },

    async handleMenuPress(given: unknown): Promise<ExecActionResult> {
      const request = asObject(given) ?? {}
      const observation = observationRefOf(request)
      // Both are taken before the first await. Read any later, they could already belong to a stop
      // or a new run that came during the checks.
      const [signal, epoch] = [input.inputSignal(), run.pin.armEpoch()]
      const refusal = (await dialogs.check('menuPress')) ?? (await focus.focusRefusal(observation))
      if (refusal) return refusal
      const { owner } = run.guard.diagnostic(observation.observationId)
      // `Number` also accepts an id sent as text. An observation without an owner matches no id,
      // so the press is refused.
      if (focus.requiresComputerFocus(observation) && owner?.pid !== Number(request.pid)) {
        console.log('[jarn-menu] bridge press refused: the pid is not the observed app')
        const error = 'The front app is not the one observed; the menu command was not pressed.'
        return { ok: false, focusChanged: true, refusal: 'wrong-window', error }
      }
      const unchosen = run.pin.armed() && (await unchosenAppRefusal(request.pid))
      if (unchosen) return unchosen
      // Nothing is awaited between this test and the call to the bridge. The epoch shows that the
      // run was replaced even if the signal itself was not aborted.
      if (signal.aborted || run.pin.armEpoch() !== epoch) return { ok: false, error: 'aborted' }
      // Set before the press, so a failed attempt counts here too, whereas `noteAction` follows
      // only a success.
      run.lastActionAt = Date.now()
      const result = await appMenus.menuPressBridge(request)
      if (result.ok) focus.noteAction()
      return result
    },
  }
}
