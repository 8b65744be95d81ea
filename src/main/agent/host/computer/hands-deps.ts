import type { Platform } from '../../../../platform/platform.ts'
import { frameOf } from '../../../../shared/desktop/frame.ts'
import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import type { Backend } from '../../../backend/install.ts'
import type { Browsers } from '../../../browsers/install.ts'
import type { Accessibility } from '../../../desktop/accessibility/install.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import { createTurnJournal } from '../../../desktop/guards/turn-journal.ts'
import type { Helper } from '../../../desktop/helper/install.ts'
import type { Input } from '../../../desktop/input/install.ts'
import { normalizeHandsFrameToWebP } from '../../../desktop/perception/images/hands-frame.ts'
import type { PerceptionService } from '../../../desktop/perception/live/service.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import { isPlacement } from '../../../desktop/windows/tile-plan.ts'
import type { LoopGate } from '../../../safety/gate/loop-gate.ts'
import type { Outflows } from '../../../safety/outflow/outflows.ts'
import type { ComputerAct } from '../../computer-use/executor/computer-act.ts'
import type { MainHandsDeps } from '../../computer-use/hands/deps.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { bridgeCalls } from './bridge-calls.ts'

/** What the hands take from app knowledge. */
type HandsSources = Pick<MainHandsDeps, 'atlasKnowledge'>

export interface HandsWiringDeps {
  platform: Platform
  helper: Helper
  computerAct: ComputerAct
  backend: Pick<Backend, 'turnClient' | 'frameStore'>
  apps: Apps
  windows: Windows
  input: Input
  accessibility: Accessibility
  livePerception: Pick<PerceptionService, 'waitForQuiet' | 'cancelAllWaits' | 'pixelRows'>
  loopGate: LoopGate
  outflow: Outflows['of']
  log: Pick<ActionLog, 'append'>
  standingApprovals(): readonly StandingGrant[]
  handsSources: HandsSources
  browsers: Pick<Browsers, 'bridge' | 'browserTabUrls' | 'defaultBrowser' | 'defaultApps'>
}

export function createHandsDeps(
  deps: HandsWiringDeps,
  dialogFile: MainHandsDeps['dialogFile'],
): MainHandsDeps {
  const { computerAct, backend, apps, windows, input, accessibility, livePerception, handsSources } = deps
  const { os, application } = deps.platform
  const journal = createTurnJournal(os, application.paths.userData, process.env)

  /** Searches the front app for a control that the last observation no longer lists. */
  async function findInFrontApp(query: { text: string; role?: string; limit: number }) {
    const front = await apps.getFrontmostAppInfo({ quiet: true })
    const pid = (await apps.runningAppsDetailed()).find(({ name }) => name === front.name)?.pid
    const reply = pid ? await deps.helper.getMacDaemonStack().backend.ax.axFind({ ...query, pid }) : null
    const found = reply?.ok ? objectsOf(reply.result.elements) : []
    return { ok: reply?.ok === true, elements: found.map((element) => ({ pid, ...element })) }
  }

  return {
    capture: computerAct.computerTurn,
    execAction: computerAct.execAction,
    axAction: computerAct.axAction,
    toolsetCall: computerAct.computerToolset,
    prepareInput: computerAct.prepareInput,
    toolsetSignal: computerAct.computerToolsetSignal,
    overlayHighlight: computerAct.overlayHighlight,
    activateApp: computerAct.activateApp,
    async pressMenu({ app, ...request }) {
      const pid = (await apps.runningAppsDetailed()).find(({ name }) => name === app)?.pid
      return pid ? computerAct.menuPress({ ...request, pid }) : { ok: false, error: 'app-unknown' }
    },
    dangerConsent: computerAct.dangerConsent,
    commandConsent: computerAct.commandConsent,
    runAppScript: computerAct.runAppScript,
    endConsent() {
      computerAct.endDangerConsent()
      deps.loopGate.dropToken()
    },
    standingApprovals: deps.standingApprovals,
    tileWindow: async ({ app, placement }) =>
      isPlacement(placement)
        ? windows.tileWindow({ app }, placement)
        : { ok: false, error: 'unknown placement' },
    dialogFile,
    settle: (options) => livePerception.waitForQuiet(options),
    focusedReadback: accessibility.readFocusedElement,
    resolveStableHandle: (handleId) =>
      accessibility.resolveStableAxHandle(
        handleId,
        computerAct.getLastElements(),
        os.name === 'darwin' ? findInFrontApp : undefined,
      ),
    zoomCapture: ({ x1, y1, x2, y2 }) => computerAct.zoom([x1, y1, x2, y2]),
    normalizeFrame: normalizeHandsFrameToWebP,
    pixelRows: async (options) => (await livePerception.pixelRows(options))?.rows ?? null,
    turnClient: backend.turnClient,
    frameStore: backend.frameStore,
    userBrowser: async () => (await apps.resolveOpenBrowser()) || deps.browsers.defaultBrowser(),
    userBrowserTabs: deps.browsers.browserTabUrls,
    browserBridge: bridgeCalls(deps.browsers.bridge),
    atlasKnowledge: handsSources.atlasKnowledge,
    defaultApps: deps.browsers.defaultApps,
    cancelInput(why) {
      input.cancelSynthInput(why)
      livePerception.cancelAllWaits()
    },
    setInputSignal: input.setActiveInputSignal,
    noteRead: (askId, read) => deps.outflow(askId).read(read),
    trace: ({ askId, acts, ...turn }) =>
      deps.log.append({
        t: 'hand',
        ask_id: askId,
        at: Date.now(),
        ...turn,
        acts: acts.map(({ tool, act, ok, out }) => `${tool} ${act} → ${ok ? 'ok' : 'failed'}: ${out}`),
      }),
    journal: (turn, { frontApp: app, axText: text, width, height, displayBounds }) =>
      void journal?.append(
        { ...turn, app, text },
        { width, height, ...(displayBounds && frameOf(displayBounds)) },
      ),
    now: () => performance.now(),
  }
}
