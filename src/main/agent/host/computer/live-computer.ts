/*
 * Builds the computer tool and the hook that frees its frames after an ask. The dialogs, the
 * refused drafts and the recording executor are created once and shared by the hands and the keys
 * runner, while keys deps are made anew for an ask. A step runs inside gateStep, which opens it in
 * the gate, pins focus to its app, runs it and closes both again. Targets are handles or plain app
 * names, and the small lookups here turn either into an app.
 */
import { isOneOf, ORDERED_EFFECTS, STOP_VALUES } from '../../../../shared/loop/plan/vocabulary.ts'
import { SITUATION_ID } from '../../../../shared/loop/situation.ts'
import { createSelectAgentTab } from '../../../coding/tab-choice/select-tab.ts'
import { isTerminalTarget } from '../../../desktop/focus/app-keys.ts'
import { contentHash } from '../../../safety/gate/act-request.ts'
import { buildProtectedRoots, checkProtectedDevIno } from '../../../safety/gate/protected-paths.ts'
import { axControlAllowed } from '../../../storage/privacy-gate.ts'
import { createMainHands } from '../../computer-use/hands/main-hands.ts'
import { createRefusedDrafts } from '../../computer-use/keys/refused-drafts.ts'
import { createUnreadTexts } from '../../computer-use/keys/unread-texts.ts'
import { type ComputerToolDeps, computerTool } from '../../computer-use/tool/computer-tool.ts'
import { findRunningApp, frontIsApp } from '../../computer-use/tool/front-window.ts'
import type { SkillDeps } from '../../computer-use/tool/skill-step.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import type { LoopTool, ToolRunContext } from '../../loop/tool-contract.ts'
import type { Handles } from '../../names/handles.ts'
import { parseAddress } from '../../names/url-key.ts'
import { homeOf } from '../../tools/files/paths/home.ts'
import type { HandsGateStep } from '../../tools/hands-contract.ts'
import { focusHandle } from '../../tools/open/focus-handle.ts'
import type { AgentDeps } from '../agent-deps.ts'
import type { AskHook } from '../base/deps.ts'
import type { AskSafety } from '../live/ask-safety.ts'
import type { AskFootprints } from '../live/footprints.ts'
import { createLiveStepShots } from '../live/step-shots.ts'
import type { Opener } from '../open/opener.ts'
import { createLiveDialogs } from './dialogs.ts'
import { createHandsDeps, type HandsWiringDeps } from './hands-deps.ts'
import { createKeysDeps } from './keys-deps.ts'

/** With these errors the window exists but cannot be raised, as on another Space. */
const UNREACHABLE_WINDOW = /not-trusted|unsupported|raise|unavailable/

type ComputerAreas = Pick<
  AgentDeps,
  | 'platform'
  | 'lifecycle'
  | 'backend'
  | 'apps'
  | 'windows'
  | 'input'
  | 'helper'
  | 'accessibility'
  | 'perception'
  | 'browsers'
  | 'terminals'
  | 'world'
  | 'projects'
  | 'blockedFolders'
  | 'computerAct'
  | 'handsSources'
  | 'appActions'
  | 'appMenus'
  | 'startTask'
>

/**
 * The parts made by the agent host itself, as opposed to the desktop areas above. Safety is
 * narrowed to the gate and the outflows.
 */
interface ComputerParts extends Pick<HandsWiringDeps, 'onTurn'> {
  log: ActionLog
  safety: Pick<AskSafety, 'loopGate' | 'outflows'>
  handles: Handles
  footprints: AskFootprints
  opener: Opener
  skills: SkillDeps
}

/** Connects the computer tool to this computer. */
export function createLiveComputer(
  areas: ComputerAreas,
  { log, safety, handles, footprints, opener, skills, onTurn }: ComputerParts,
): { tool: LoopTool; hook: AskHook } {
  const { platform, backend, apps, windows, input, accessibility, helper, terminals, world, projects } = areas
  const { loopGate, outflows } = safety
  const stepShots = createLiveStepShots(areas.perception, log)
  // Everything below must use this wrapped executor. The plain one from the areas would act
  // without being recorded for the step shots.
  const computerAct = stepShots.recording(areas.computerAct)
  const selectAgentTab = createSelectAgentTab({
    termTabs: terminals.termTabsNow,
    projectNames: () => world.projects().map(({ projectName }) => projectName),
    // The tty is added when there is one, so the handle does not carry an empty field.
    focusTab: ({ app, pid, tty, window, tab }) =>
      focusHandle({ kind: 'session', app, pid, window, tab, ...(tty && { tty }) }, opener.focusDeps),
  })
  const home = homeOf(platform.os.homeFolder)
  // The roots are built at each check from the current paths. Any match, whatever it is, makes the
  // path protected.
  const isProtected = (path: string) => {
    const roots = buildProtectedRoots({
      userData: platform.application.paths.userData,
      home: platform.os.homeFolder,
    })
    return checkProtectedDevIno(path, roots) !== null
  }
  // A path is blocked by either rule. The user's blocked folders are asked first, and a match
  // there spares the second check.
  const isBlocked = (path: string) => areas.blockedFolders.isBlockedPath(path) || isProtected(path)
  const dialogs = createLiveDialogs({ os: platform.os, helper, input, loopGate, isBlocked })
  // The same object goes to the keys runner and to the hands, so both work with one record of
  // refused drafts.
  const refusedDrafts = createRefusedDrafts()
  const keysWiring = {
    platform,
    apps,
    windows,
    input,
    accessibility,
    loopGate,
    dialogs,
    computerAct,
    refusedDrafts,
  }
  // Created once outside keysFor, so it stays the same across the keys deps made for an ask.
  const unreadTexts = createUnreadTexts()
  const keysFor = (askId: string) =>
    createKeysDeps(keysWiring, {
      opener: opener.openDeps(askId),
      startedAt: footprints.of(askId).startedAt,
      lossOf: unreadTexts(outflows.of(askId)),
    })
  // A known handle gives its app. An unknown id is taken as an app name, so "Notes" stays "Notes",
  // unless it has the form of a situation id: then it is a stale or wrong handle, and the result
  // is undefined.
  const appOf = (id: string) => handles.get(id)?.app ?? (SITUATION_ID.test(id.toLowerCase()) ? undefined : id)

  const focus: ComputerToolDeps['focus'] = async (id, askId) => {
    const { activateApp } = opener.openDeps(askId)
    const handle = handles.get(id)
    if (!handle) {
      const wanted = appOf(id)
      // An app that is not running gives null here and is not launched.
      const running = wanted && (await findRunningApp(wanted, apps.runningAppsDetailed))
      return running ? activateApp(running.name) : null
    }
    const focused = await focusHandle(handle, opener.focusDeps)
    // Just a window that exists but cannot be raised goes on to the fallback. Success, other kinds
    // of handle and other errors are returned as they are.
    if (focused.ok || handle.kind !== 'window' || !UNREACHABLE_WINDOW.test(focused.error ?? ''))
      return focused
    // Bringing the app forward is the next best thing. If that fails too, the window's own error
    // is returned, since it says more about the cause.
    return (await activateApp(handle.app)).ok ? { ok: true } : focused
  }

  // Makes this step the gate's current one, so it must run before gateStep reads the current step.
  function beginGate({ step: { input: stepInput }, situation }: ToolRunContext, step: HandsGateStep): void {
    const { ask_id, id, effect, text = '', stop_before, ordered, destination } = step
    // Addresses that cannot be parsed add no host, and values outside the two vocabularies become
    // undefined, so the gate receives no words it does not know. The text itself goes in as a hash
    // for comparison.
    loopGate.begin({
      ask_id,
      step_id: id,
      plan_effect: effect,
      content_hash: contentHash(text),
      message: step.message,
      message_is_guess: step.message_is_guess,
      confirmed: step.confirmed,
      approved_text: step.approved_text,
      count: step.count,
      own_assistant: step.own_assistant,
      open_hosts: [situation.front, ...situation.tabs].flatMap(
        ({ url = '' }) => parseAddress(url)?.hostname ?? [],
      ),
      unplanned: stepInput.directScreenAct === true,
      // A dialog shows a folder's full path, or the path from "~".
      known_folders: projects
        .registered()
        .flatMap(({ projectPath }) => [projectPath, home.tilde(projectPath)]),
      meeting_host_opened_by_ask: footprints.of(ask_id).openedMeetingHost,
      stop_before: isOneOf(STOP_VALUES, stop_before) ? stop_before : undefined,
      ordered: isOneOf(ORDERED_EFFECTS, ordered) ? ordered : undefined,
      destination: destination && {
        ...destination,
        expect: destination.display,
        tab_url: handles.urlOf(destination.id),
        loose: true,
      },
    })
  }

  // Runs one step with the gate open for it. Opening, pinning, running and closing must stay in
  // this order, since the input sent by the step is judged against the gate's current step.
  const gateStep: ComputerToolDeps['gateStep'] = async (context, step, run) => {
    const { ask_id, situation } = context
    const { target = '' } = context.step
    // A target without a handle, or no target, falls back to the app in front. This can take a
    // while, which is why the signal is checked after it.
    const appName = handles.get(target)?.app ?? (await keysFor(ask_id).desktop.front())?.name
    // The ask may name another app first, as in "take the list in Notes and put it into Chat".
    const opened = target && target !== 'front' ? appName : undefined
    // A step that was stopped meanwhile must not replace the next ask's step in the gate.
    context.signal.throwIfAborted()
    beginGate(context, step)
    // Kept to recognise this step later, because another step may take its place in the gate while
    // this one runs.
    const gated = loopGate.current()
    try {
      // Inside the try, so a pin that fails still closes the step in the gate.
      await computerAct.taskFocusPin({ ask: situation.ask.said, askId: ask_id, app: appName, opened })
      return await run(appName ? { appName } : undefined)
    } finally {
      // Read before the gate is closed, as closing may change the current step. If a newer step
      // has taken over, the pin now belongs to that step and must be left alone.
      const isStillOpen = loopGate.current() === gated
      loopGate.end(ask_id, step.id)
      if (isStillOpen) await computerAct.taskFocusPin({ end: true })
    }
  }

  const tool = computerTool({
    mayUseApps: axControlAllowed,
    mayAct: computerAct.mayAct,
    focus,
    async frontIs(id) {
      const app = appOf(id)
      // Null says that the id names no app, so there is nothing to compare with the front.
      return app
        ? frontIsApp(
            await apps.appNameOf(app),
            () => apps.getFrontmostAppInfo({ quiet: true }),
            apps.isJarnApp,
          )
        : null
    },
    async closeTabs(ids, signal) {
      // Ids that are unknown or not tabs are left out. The id is set after the spread, so each
      // entry carries the one the caller asked for.
      const refs = ids.flatMap((id) => {
        const handle = handles.get(id)
        return handle?.kind === 'tab' ? [{ ...handle, id }] : []
      })
      // Null tells the caller that none of the ids was a tab, which is different from a failed
      // close.
      return refs.length > 0 ? opener.closeTabsNow(refs, signal) : null
    },
    // The agent tab is chosen from what the ask said, and just for a terminal. Other targets give
    // null.
    selectTab: async ({ step, situation }) =>
      isTerminalTarget(appOf(step.target ?? '') ?? '', '') ? selectAgentTab(situation.ask.said) : null,
    frames: stepShots.frames,
    gateStep,
    hands: createMainHands(
      createHandsDeps(
        { ...areas, computerAct, loopGate, outflow: outflows.of, log, onTurn, refusedDrafts },
        dialogs.operate,
      ),
    ),
    dialogStep: dialogs.dialogStep,
    keysFor,
    skills,
    appActions: areas.appActions,
  })

  // The release is not awaited, so the end of an ask does not wait for it.
  const hook: AskHook = {
    afterAsk: ({ request }) =>
      void backend.turnClient?.releaseFrames(backend.frameStore.dropAsk(request.ask_id)),
  }
  // The tool is wrapped by the same step shots object that records the executor, so both sides of
  // a step meet in one place.
  return { tool: stepShots.withShots(tool), hook }
}
