/*
 * Assembles what the main hands need out of the desktop areas, most of it passed through
 * unchanged. Three parts are worked out here: a search of the front app for a control that is no
 * longer listed, the handoff of a window to a background task, and the choices that depend on
 * macOS. The dialog operator comes in as a separate argument, because it is built together with
 * the other dialog functions.
 */
import type { Platform } from '../../../../platform/platform.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import type { Accessibility } from '../../../desktop/accessibility/install.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import { createTurnJournal } from '../../../desktop/guards/turn-journal.ts'
import type { Helper } from '../../../desktop/helper/install.ts'
import type { Input } from '../../../desktop/input/install.ts'
import type { Menus } from '../../../desktop/menus/install.ts'
import { normalizeHandsFrameToWebP } from '../../../desktop/perception/images/hands-frame.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import type { Lifecycle } from '../../../lifecycle/lifecycle.ts'
import type { LoopGate } from '../../../safety/gate/loop-gate.ts'
import type { BackgroundTaskManager } from '../../../tasks/contract/task-manager.ts'
import type { MainHandsDeps, WindowHandoff } from '../../computer-use/hands/deps.ts'

/**
 * The picked fields keep the types of MainHandsDeps, so a change there shows up here as a type
 * error instead of a silent mismatch.
 */
export interface HandsWiringDeps
  extends Pick<
    MainHandsDeps,
    'computerAct' | 'perception' | 'browsers' | 'backend' | 'outflow' | 'log' | 'onTurn' | 'refusedDrafts'
  > {
  platform: Platform
  helper: Helper
  apps: Apps
  windows: Windows
  lifecycle: Pick<Lifecycle, 'keep'>
  input: Input
  accessibility: Accessibility
  loopGate: LoopGate
  appMenus: Pick<Menus, 'resolveHandoffWindow'>
  startTask: BackgroundTaskManager['start']
  /** What the hands take from app knowledge. */
  handsSources: Pick<MainHandsDeps, 'atlasKnowledge' | 'findCommands' | 'savedScripts'>
}

export function createHandsDeps(
  deps: HandsWiringDeps,
  dialogFile: MainHandsDeps['dialogFile'],
): MainHandsDeps {
  const { computerAct, accessibility, perception, apps, windows, input, browsers, backend } = deps
  const { loopGate, outflow, log, onTurn, refusedDrafts } = deps
  const { os } = deps.platform

  /** Searches the front app for a control that the last observation no longer lists. */
  async function findInFrontApp(query: { text: string; role?: string; limit: number }) {
    // The process id comes from matching the front app's name against the running apps. Without a
    // match no search is made, and the result is not ok, with an empty list.
    const front = await apps.getFrontmostAppInfo({ quiet: true })
    const pid = (await apps.runningAppsDetailed()).find(({ name }) => name === front.name)?.pid
    const reply = pid ? await deps.helper.getMacDaemonStack().backend.ax.axFind({ ...query, pid }) : null
    const found = reply?.ok ? objectsOf(reply.result.elements) : []
    // The pid is spread first, so an element that carries its own pid keeps it.
    return { ok: reply?.ok === true, elements: found.map((element) => ({ pid, ...element })) }
  }

  // Finds the window before anything starts, so a window that cannot be resolved returns its
  // failure and leaves no task behind. The task receives the resolved pid and window id, not the
  // ones observed earlier, together with the texts recorded for the ask.
  async function handoffToBackground({ askId, app, observed, goal, front }: WindowHandoff) {
    const found = await deps.appMenus.resolveHandoffWindow(app, observed)
    if (!found.ok) return found
    const { pid, windowId } = found.window
    await deps.startTask({
      kind: 'agent-task',
      projectPath: '',
      goal,
      said: outflow(askId).said.map(({ text }) => text),
      askId,
      trigger: 'window_handoff',
      window: { app, front, observed: { pid, windowId } },
    })
    // The caller gets the window that was found, not the result of starting the task. A start that
    // throws still rejects the handoff.
    return found
  }

  // The inner spread groups the parts that are passed on as they are, apart from those built or
  // chosen here.
  return {
    ...{
      computerAct,
      accessibility,
      perception,
      apps,
      windows,
      input,
      browsers,
      backend,
      loopGate,
      outflow,
      log,
      onTurn,
      refusedDrafts,
    },
    journal: createTurnJournal(os, deps.lifecycle.keep('turnJournal'), process.env),
    runsScripts: os.name === 'darwin',
    ...deps.handsSources,
    handoffToBackground,
    dialogFile,
    // The last elements are read when a handle is resolved, so the newest observation counts. The
    // search goes through the Mac daemon, which is why other platforms get none and must do with
    // that list.
    resolveStableHandle: (handleId) =>
      accessibility.resolveStableAxHandle(
        handleId,
        computerAct.getLastElements(),
        os.name === 'darwin' ? findInFrontApp : undefined,
      ),
    normalizeFrame: normalizeHandsFrameToWebP,
    // This clock does not jump when the system time is changed, so differences between two
    // readings are true durations. It gives no calendar time.
    now: () => performance.now(),
  }
}
