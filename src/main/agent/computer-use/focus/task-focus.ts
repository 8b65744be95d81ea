/*
 * Starts and ends runs and keeps their input inside the app that the task is pinned to.
 * `handleTaskFocusPin` takes the requests that arm, move, undo or end the pin. During the run,
 * `before` checks an action ahead of its input, `after` notes it and may release the pin, and
 * `observe` reports which app was seen in front. All of them work on the one shared `RunState`,
 * which is reset at both ends of a run so that nothing carries over.
 */
import type { Point } from '../../../../platform/screen.ts'
import type { ExecActionResult } from '../../../../shared/ipc/computer-acts.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { listOf } from '../../../../shared/util/present.ts'
import { APP_NAME_MAX } from '../../../desktop/apps/app-identity.ts'
import { askNamedApp } from '../../../desktop/apps/named-app.ts'
import { enforceTaskFocus } from '../../../desktop/focus/enforce-task-focus.ts'
import { restoreTaskWindow } from '../../../desktop/focus/restore-task-window.ts'
import type { AppRef } from '../../../desktop/focus/same-app.ts'
import type { TerminalInput } from '../../../safety/terminal/terminal-input.ts'
import type { Desktop } from '../executor/deps.ts'
import { isLauncherClick, isTextInputAction, leavesAppChord } from './pin-rules.ts'
import type { RunState } from './run-state.ts'

/**
 * The key of the run's hold on the focus guard. `startRun` and `endRun` must use the same one, or
 * the hold would outlast the run.
 */
const GUARD_HOLD = 'engine2'

interface TaskFocusDeps {
  terminalGate: TerminalInput['gate']
  /** Clears what the other checks remember of an earlier run. */
  onRunStart(): void
}

/** Starts and ends a run, and keeps its input inside the app that it chose. */
export function createTaskFocus(
  desktop: Desktop,
  run: RunState,
  { terminalGate, onRunStart }: TaskFocusDeps,
) {
  const { platform, helper, apps, windows, input } = desktop
  const { pin, guard } = run
  const isMac = () => platform.os.name === 'darwin'
  const log = (line: string) => console.log(`[jarn-focus] task pin: ${line}`)

  // Queued input is cancelled and held keys or buttons are released first, so that input of the
  // old run does not reach the next. The release is not awaited. Without an `askId` the text of
  // the ask serves as the id. The state is changed in place because other parts hold the same
  // object.
  function crossRunBoundary(reason: string, ask: string, askId = ask): void {
    helper.cancelQueuedInput(reason)
    void input.releaseTrackedInputsBestEffort()
    run.consents.clear()
    Object.assign(run, { ask, askId, taskWindow: null, observedFront: null, lastActionAt: 0 })
  }

  function endRun(): void {
    crossRunBoundary('run ended', '')
    desktop.changeFeed()?.release?.('run ended')
    pin.disarm()
    terminalGate.disarm()
    desktop.appScripts.reset()
    apps.focusGuard.disarm(GUARD_HOLD)
  }

  // Everything up to the list of installed apps runs without an await, so the pin is armed by the
  // time the call returns its promise. `handleTaskFocusPin` depends on this.
  async function startRun(
    ask: string,
    { askId, route, meansSurface, apps: known }: JsonObject,
  ): Promise<void> {
    crossRunBoundary('new ask', ask, textOr(askId, undefined))
    // A new ask can arrive without an end of the previous run, and the hold is then still there.
    if (!apps.focusGuard.holding(GUARD_HOLD)) apps.focusGuard.arm(GUARD_HOLD)
    onRunStart()
    desktop.appScripts.newRun()
    pin.arm(ask)
    terminalGate.arm(ask, { route: textOr(route, undefined) })
    if (typeof meansSurface === 'string') terminalGate.routeMeansSurface(meansSurface)
    if (terminalGate.terminalJob()) pin.askTargetsTerminal()

    // Listing the installed apps takes time, in which another ask may arm the pin or the run may
    // end. A changed epoch means that the name found belongs to an earlier ask and must not be put
    // on the present pin. If the listing fails, only the names from the request are searched.
    const epoch = pin.armEpoch()
    const installed = await apps.installedAppsCached().catch(() => [])
    const name = askNamedApp(ask, [...listOf(known).filter((each) => typeof each === 'string'), ...installed])
    if (!name || pin.armEpoch() !== epoch) return
    pin.nameAskApp({ name })
    terminalGate.askNamesApp(name)
    log(`the ask names "${name}"; the run's pin starts there`)
  }

  function undoOpen({ app, pin: token }: JsonObject): void {
    const name = trimmedText(app, APP_NAME_MAX)
    if (!name || typeof token !== 'number') return
    const undone = pin.undoPin(token, { name })
    // The expected front is cleared only if it is still this app, so that an expectation set since
    // for another app survives.
    if ((undone || !pin.armed()) && guard.expectedFront() === name) guard.setExpectedFront(null)
    log(
      `the run that opened "${name}" is gone; its pin was ${undone ? 'taken back' : 'already spent or replaced'}`,
    )
  }

  return {
    async handleTaskFocusPin(given: unknown): Promise<void> {
      const request = asObject(given) ?? {}
      // Ending and undoing each exclude the rest of the request. An ask, in contrast, may carry an
      // app to pin in the same request.
      if (request.end === true) return endRun()
      if (request.undoOpen !== undefined) return undoOpen(asObject(request.undoOpen) ?? {})
      if (typeof request.ask === 'string') {
        const started = startRun(request.ask, request)
        // Read after the call but before the await: the pin already has this ask's epoch. If it
        // differs afterwards, a newer request has taken over and the pins below would land in the
        // wrong run.
        const epoch = pin.armEpoch()
        await started
        if (pin.armEpoch() !== epoch) return
      }
      pin.pin({ name: trimmedText(request.app, APP_NAME_MAX) }, 'renderer')
      const opened = trimmedText(request.opened, APP_NAME_MAX)
      if (pin.armed() && pin.pin({ name: opened }, 'open'))
        log(`the run's own action opened "${opened}"; the pin follows it`)
    },

    /** `guarded` input has passed the check of the observed window. Null lets the input go. */
    async before(
      action: string,
      text: string,
      guarded: boolean,
      frontmost: () => Promise<AppRef> = run.readFront,
    ): Promise<ExecActionResult | null> {
      // Announced before the checks, and so also for input that passes without any.
      apps.focusGuard.intendedRaise()
      const textInput = isTextInputAction(action, text)
      // A click that passed the window check needs nothing more. Typed text is held to the pinned
      // app even then, and an unguarded click is checked as well.
      if (!isMac() || (guarded && !textInput)) return null
      return enforceTaskFocus({
        pin,
        textInput,
        guarded,
        frontmost,
        activate: ({ name }) => run.activate({ name }),
        isJarn: run.isJarn,
        wait: pause,
        once: {},
        log: console.log,
        userActive: run.userActive,
      })
    },

    // A deliberate way out of the app releases the pin, so the run can go on in the next one. With
    // a work area from y 25 and 800 high, a click at y 830 is below its end at 825 and releases
    // the pin, while one at y 10 in the menu bar does not.
    after(action: string, text: string, clickPoint?: Point): void {
      if (!pin.armed()) return
      pin.noteAction()
      const onLauncher = clickPoint && isLauncherClick(clickPoint, platform.screen.displayNearest(clickPoint))
      if (onLauncher || (action === 'key' && leavesAppChord(text))) pin.release()
    },

    observe(front: AppRef): void {
      // Jarn's own window in front, or a front without a name, tells nothing about the task's app
      // and leaves the last observation in place.
      if (!front.name || run.isJarn(front)) return
      run.observedFront = front
      pin.observe(front)
    },

    async handleRestoreTaskWindow(request: unknown) {
      if (!isMac()) return { kind: 'not-front' as const }
      apps.focusGuard.intendedRaise()
      return restoreTaskWindow({
        app: trimmedText(asObject(request)?.app, APP_NAME_MAX),
        window: run.taskWindow,
        terminalAllowed: !terminalGate.gates(),
        frontmost: run.readFront,
        // A failed listing gives null, so it cannot be mistaken for a desktop without windows.
        async windows() {
          const list = await windows.listWindows({ fresh: true, quiet: true })
          return list.ok ? { rows: list.windows, titlesReadable: list.caps.titles } : null
        },
        focusOwnerWindow: apps.focusOwnerWindow,
        idle: run.userInputIdle,
        isJarn: run.isJarn,
        selfPid: process.pid,
        raise: async (row) => (await windows.raiseWindow(row)).ok,
        activate: run.activate,
        wait: pause,
        log: console.log,
      })
    },
  }
}
