/*
 * Wires the desktop and the checks into one table of handlers through which the agent looks,
 * clicks, types, runs scripts and opens apps. Construction goes bottom up: decorations and Windows
 * rungs come first, then the pointer and keyboard actions, and then the executor and toolset built
 * on them. The result has two groups of handlers, `act` and `forPages`, made from the same
 * `checks`, so both work on one `run` with its consents, memory and guard. Building a second table
 * from other checks would split that state.
 */
import type { ExecActionInput, ExecActionResult } from '../../../../shared/ipc/computer-acts.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { extractPaths } from '../../../safety/gate/acts/typed-paths.ts'
import { isTextInputAction } from '../focus/pin-rules.ts'
import { createActivation } from '../page-ops/activation.ts'
import { createInputOps } from '../page-ops/input.ts'
import { createOpenOps } from '../page-ops/open.ts'
import { createAiming } from './actions/aim.ts'
import { createAxAction } from './actions/ax-action.ts'
import { createBracket } from './actions/bracket.ts'
import { createExecAction } from './actions/exec-action.ts'
import { createKeyboardActions } from './actions/keyboard.ts'
import { createPointerRoutes } from './actions/pointer-routes.ts'
import { createWindowControls } from './actions/window-controls.ts'
import { createWindowsRungs } from './actions/windows-rungs.ts'
import type { Checks } from './checks.ts'
import type { ComputerAct } from './computer-act.ts'
import { createDecorations } from './decorations.ts'
import type { Desktop } from './deps.ts'
import { createComputerTurn } from './observation/computer-turn.ts'
import { createToolsetCalls } from './toolset-call.ts'
import { activityForInput, type ShowWorkActivity } from './work-activity.ts'

/**
 * Derived from what the builder returns, so a handler added to or removed from that object changes
 * this type without an edit here.
 */
export type ActTable = ReturnType<typeof createActTable>

/** Builds the handlers once, so that the hands and the pages run the same checks and get the same results. */
export function createActTable(desktop: Desktop, checks: Checks, showActivity: ShowWorkActivity) {
  const { run, dialogs, taskFocus, keyboard, actGate } = checks
  const decorate = createDecorations(desktop, run)
  const rungs = createWindowsRungs(desktop)
  const actions = {
    bracket: createBracket(desktop, checks),
    aiming: createAiming(desktop, checks),
    routes: createPointerRoutes(desktop, checks, rungs),
    keys: createKeyboardActions(desktop, checks, rungs),
  }
  const { computerTurn, thumbnail } = createComputerTurn(desktop, checks)
  const executor = createExecAction(desktop, checks, actions)
  // Runs before the checks, so an action that is refused afterwards has been shown too. Input for
  // which `activityForInput` gives nothing shows nothing.
  function showInput(action: string, text?: string): void {
    const activity = activityForInput(action, text)
    if (activity) showActivity(activity)
  }
  // The decorated handler is built per call because the inner function takes the request alone;
  // `options` reaches the executor through the closure.
  function execAction(input: ExecActionInput, options?: { dialogChecked: boolean }) {
    showInput(input.action, input.text)
    return decorate.execAction((request: ExecActionInput) => executor.execAction(request, options))(input)
  }
  const cursor = () => desktop.platform.screen.pointer()
  const toolset = createToolsetCalls({ checks, aiming: actions.aiming, cursor, execAction, computerTurn })
  const opening = createOpenOps(desktop, checks)
  const inputOps = createInputOps(desktop, checks, rungs)

  // Resolves to the first refusal found, or to a nullish value when the input may go ahead. Order
  // matters: a dialog in the way is reported before a wrong focus, and the focus check runs only
  // if no dialog refused.
  async function inputRefusal(action: string, text: string): Promise<ExecActionResult | null> {
    const refusal = (await dialogs.check(action)) ?? (await taskFocus.before(action, text, false))
    if (refusal) return refusal
    // Paths are looked for only in typed text. For a click, `text` is the label of the control,
    // and it goes to the terminal check below as such.
    if (action === 'type' && extractPaths(text).some(checks.protectedPathCheck))
      return {
        ok: false,
        error: 'protected-path: the text names a folder that Jarn never touches; nothing was typed.',
      }
    // Read once, after the awaits above, so that the terminal check and the writing check judge
    // the same front app.
    const front = await run.readFront()
    const held = await checks.terminalRefusal(action, text, {
      front,
      label: action === 'click' ? text : undefined,
    })
    // A terminal refusal wins. Input that enters no text stops here; a key that does goes on to
    // the writing check with an empty string, since its name is not the text.
    if (held || !isTextInputAction(action, text)) return held
    return keyboard.writingRefusal(action === 'type' ? text : '', front)
  }

  const axAction = decorate.axAction(createAxAction(desktop, checks, actions))
  const act: ComputerAct = {
    computerTurn,
    // Drops any second argument, so callers of the table cannot set `dialogChecked`; the toolset
    // gets the inner function, which accepts it.
    execAction: (input) => execAction(input),
    axAction(input) {
      showInput(input.action === 'type' ? 'type' : 'click')
      return axAction(input)
    },
    computerToolset: toolset.runToolsetCall,
    computerToolsetSignal: toolset.signalToolset,
    activateApp: decorate.activateApp(createActivation(desktop, checks, opening.openOnWindows)),
    menuPress: decorate.menuPress(inputOps.handleMenuPress),
    taskFocusPin: taskFocus.handleTaskFocusPin,
    dangerConsent: run.consents.dangerConsent,
    endDangerConsent: run.consents.clear,
    commandConsent: (hash) => desktop.appScripts.consent(hash),
    runAppScript: (request, signal) => desktop.appScripts.run(request, signal),
    overlayHighlight: (targets) =>
      desktop.overlay
        .highlightTargets(targets)
        .catch(() => ({ ok: false, drawn: [], missed: [{ reason: 'highlight-failed' }], queued: [] })),
    hitTest: checks.freshHit,
    getLastElements: run.memory.lastElements,
    // The app name comes from the task window and not from the observation, so it may be undefined
    // while `id` and `owner` are set.
    lastObserved() {
      const { latest } = run.guard
      return latest ? { id: latest.id, owner: latest.owner, app: run.taskWindow?.name } : null
    },
    observedOwner(observationId) {
      const { token, owner } = run.guard.diagnostic(observationId)
      return owner && { token, owner }
    },
    screenshotFrame: () => run.memory.current()?.capture?.displayBounds ?? null,
    zoom: executor.zoom,
    inputRefusal,
    mayAct: (reason) => run.mayAct(reason),
    terminalTabDone: checks.terminal.terminalTabDone,
    prepareInput: desktop.guards.keepSystemModalRead,
    // The time is stamped before the front is awaited, so a slow read does not make the action
    // look later than it was.
    async noteInput(action, text) {
      showInput(action, text)
      run.lastActionAt = Date.now()
      checks.noteInput(action, text, await run.readFront())
    },
    judgeAct: actGate.judgeAct,
    windowControls: createWindowControls(desktop),
  }
  const forPages = {
    thumbnail,
    inputType: inputOps.handleInputType,
    inputKey: inputOps.handleInputKey,
    openApp: decorate.openApp(opening.handleOpenApp),
    openUrl: decorate.openUrl((request: unknown) => opening.handleOpenUrl(asObject(request) ?? {})),
    openLink: decorate.openUrl((request: unknown) => opening.handleOpenLink(asObject(request) ?? {})),
  }
  return { act, forPages, checks }
}
