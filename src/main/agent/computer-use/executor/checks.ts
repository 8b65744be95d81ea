/*
 * Wires the checks, keyboard holds and focus helpers to the same desktop and run state and returns
 * them as one object. Some parts are asked before an input whether it may go, and noteInput tells
 * others afterwards what was sent. A run start, signalled by the task focus, resets the dialogs,
 * holds, blocked chords and stale gate together. Facts about the screen come from the live feed
 * when it matches the front app, and otherwise from a fresh read.
 */
import type { Point } from '../../../../platform/screen.ts'
import type { ExecActionResult } from '../../../../shared/ipc/computer-acts.ts'
import { createReadHelper } from '../../../desktop/accessibility/helper-reads.ts'
import { type AppRef, sameApp } from '../../../desktop/focus/same-app.ts'
import { place } from '../../../desktop/helper/ax-operations.ts'
import { type PointHit, parsePointHit } from '../../../desktop/perception/elements/point-hit.ts'
import { createActGate, type ScreenFacts } from '../../../safety/gate/acts/act-gate.ts'
import { createStaleVoidGate } from '../../../safety/gate/acts/stale-void.ts'
import { createProtectedPathCheck } from '../../../safety/gate/acts/typed-paths.ts'
import { terminalInputRefusal } from '../../../safety/terminal/refusals.ts'
import type { TerminalInput } from '../../../safety/terminal/terminal-input.ts'
import { axControlAllowed, screenCaptureAllowed } from '../../../storage/privacy-gate.ts'
import { createComputerFocus } from '../focus/computer-focus.ts'
import type { RunState } from '../focus/run-state.ts'
import { createTaskFocus } from '../focus/task-focus.ts'
import type { Desktop } from './deps.ts'
import { createBlockedChord } from './hooks/blocked-chord.ts'
import { createKeyboardHolds } from './hooks/keyboard-holds.ts'
import { createSystemDialogHooks } from './hooks/system-dialogs.ts'

const HIT_TIMEOUT_MS = 1200
const RECIPIENTS_TEXT_MAX = 4000

export type Checks = ReturnType<typeof createChecks>

/** Builds the checks that stand between an action and the desktop, around one shared run state. */
export function createChecks(desktop: Desktop, run: RunState, terminal: TerminalInput) {
  const { platform, helper, windows, accessibility, perception } = desktop
  const readHelper = createReadHelper({ runHelper: helper.runHelper, axControlAllowed })
  // The paths are given as a function, so they are read when the check asks for them, not when it
  // is built.
  const protectedPathCheck = createProtectedPathCheck(() => ({
    userData: platform.application.paths.userData,
    home: platform.os.homeFolder,
  }))

  /** The feed may be off or behind, and the destination check must still see the window's title. */
  async function screenFacts(): Promise<ScreenFacts> {
    const { name, bundle } = await run.readFront()
    const front = { name, bundle }
    const facts = perception.live.windowFacts()
    // The feed's facts are compared by app name alone, so the bundle is left empty. Facts that
    // still describe the app that was in front before would pair its title and url with the wrong
    // app, so a mismatch leads to the fresh read below.
    if (facts && sameApp({ name: facts.app, bundle: '' }, front))
      return { front, window: facts.window, url: facts.url }
    const [{ windows: rows }, url] = await Promise.all([
      windows.listWindows({ fresh: true, quiet: true, axProbe: false }),
      // The run's own press may have opened another site just now.
      desktop.apps.frontmostBrowserUrl(name, { fresh: true }),
    ])
    // Rows that are off screen are passed over, so a hidden window of the same app does not lend
    // its title. Without a fitting row the title is empty, and the url is still returned.
    const row = rows.find(
      ({ app, bundle = '', onScreen }) => onScreen && sameApp({ name: app, bundle }, front),
    )
    return { front, window: row?.title ?? '', url }
  }

  const actGate = createActGate({
    loopGate: desktop.loopGate,
    memory: run.memory,
    consents: run.consents,
    screenFacts,
    frontWindow: run.frontWindow,
    async readWindowRows({ whole = false, ...options } = {}) {
      // The caller's options are spread first, so they cannot override the focused window, the
      // quiet flag or the text limit.
      const { elements, partial } = await accessibility.elementsAtDetailed({
        ...options,
        focusedWindow: true,
        quiet: true,
        textMax: RECIPIENTS_TEXT_MAX,
      })
      // A caller that asks for the whole window gets no rows when the read was partial, so that a
      // part cannot pass for the complete list. Without that wish, the partial rows are returned.
      return whole && partial ? [] : elements
    },
    readFocus: accessibility.readFocusedElement,
    protectedPathCheck,
  })
  const staleGate = createStaleVoidGate({
    // The permission is asked each time the gate wants evidence, so a change of the setting takes
    // effect without building the gate again.
    evidence: () => (screenCaptureAllowed() ? desktop.changeFeed() : null),
    live: () => perception.live.read(),
    selfPid: process.pid,
  })
  const focus = createComputerFocus(desktop, run)
  const dialogs = createSystemDialogHooks(desktop, run)
  // The keyboard holds work with the act gate, so the gate has to be built before them.
  const keyboard = createKeyboardHolds(desktop, run, actGate)
  const chords = createBlockedChord(desktop, run)
  const taskFocus = createTaskFocus(desktop, run, {
    terminalGate: terminal.gate,
    onRunStart() {
      // What these parts noted before the start must not count for the new run. A new hook that
      // keeps state of a run belongs in this list.
      for (const hooks of [dialogs, keyboard, chords]) hooks.runStart()
      staleGate.reset()
    },
  })

  return {
    run,
    focus,
    taskFocus,
    dialogs,
    keyboard,
    actGate,
    staleGate,
    terminal,
    protectedPathCheck,
    blockedChord: chords.blockedChord,

    /** Null when the element at the point cannot be read. */
    freshHit: (point: Point): Promise<PointHit | null> =>
      readHelper(['hittest', ...place(point)], { timeout: HIT_TIMEOUT_MS }).then(parsePointHit, () => null),

    /** Null lets the input go. With `peek` nothing is recorded and no command is judged. */
    async terminalRefusal(
      action: string,
      text: string,
      { label, front, peek = false }: { label?: string; front?: AppRef; peek?: boolean },
    ): Promise<ExecActionResult | null> {
      // With a block, its refusal is the result to return in place of the action.
      const block = await terminal.check(action, text, label, front, { peek })
      return block && terminalInputRefusal(block)
    },

    /** Call after every input that was sent. */
    noteInput(action: string, text: string, front: AppRef, clickPoint?: Point): void {
      // The click point reaches only the task focus, and the front app only the dialogs and
      // keyboard holds. If one call were left out, that part would judge the next action without
      // knowing of this input.
      focus.noteAction()
      taskFocus.after(action, text, clickPoint)
      dialogs.noteInput(action, text, front)
      keyboard.noteInput(action, text, front)
    },
  }
}
