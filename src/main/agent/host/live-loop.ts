/*
 * Wires the parts of the agent into one running loop and returns the host with the few controls
 * that the application needs. The order of construction matters: the log and the bridge come
 * first, then safety, world, planner and memory, then the situation, the tools, and last the host.
 * Some parts need others that are built later, and these links are functions that look the value
 * up when called. The parts share one set of handles, footprints and log entries, so that what one
 * part records the others can find.
 */
import { type PhraseRotation, pickPhrase } from '../../../shared/loop/wording/phrases.ts'
import { pause } from '../../../shared/util/pause.ts'
import { createAppCloser } from '../../desktop/chores/close-app.ts'
import { isPrivateFront } from '../../desktop/perception/privacy/sensitive-screen.ts'
import { instantStart } from '../fast-lane/turns/instant-start.ts'
import { planDayStart } from '../fast-lane/turns/plan-day-start.ts'
import { saveReplyStart } from '../fast-lane/turns/save-reply-start.ts'
import { createSideCalls } from '../fast-lane/turns/side-calls.ts'
import { installActionLog } from '../loop/action-log/install.ts'
import { loopOsFor } from '../loop/os/for-system.ts'
import type { LoopTools } from '../loop/tool-contract.ts'
import type { FastStart } from '../loop/turn/ask.ts'
import { Handles } from '../names/handles.ts'
import { reuseOpenTarget } from '../targets/addresses.ts'
import { createAppClosing } from '../tools/open/close-target.ts'
import type { AgentDeps } from './agent-deps.ts'
import { createAskHooks } from './ask-hooks.ts'
import { createLoopHost } from './base/loop-host.ts'
import { createLiveComputer } from './computer/live-computer.ts'
import { createLoopControls } from './controls/controls.ts'
import { installAskSafety } from './live/ask-safety.ts'
import { createFastDeps } from './live/fast-deps.ts'
import { createAskFootprints } from './live/footprints.ts'
import { createAskClassJudge, createLaneJudge } from './live/lane-judge.ts'
import { liveFilesTool } from './live/live-files.ts'
import { type LiveHost, wrapLoopHost } from './live/live-host.ts'
import { createLiveProbe } from './live/live-probe.ts'
import { createLiveServices } from './live/live-services.ts'
import { createLoopMemory } from './live/loop-memory.ts'
import { createLoopWorld } from './live/loop-world.ts'
import { withMachineFacts } from './live/machine-facts.ts'
import { installPageLink } from './live/page-link.ts'
import { installSituation } from './live/situation.ts'
import { createLoopSkills } from './live/skills.ts'
import { createLiveTools } from './live-tools.ts'
import { createLiveOpener } from './open/live-opener.ts'
import { installPlannerCall } from './planner-call/install.ts'
import { PLANNER_PROTOCOL } from './planner-call/live-planner.ts'
import { macOffline } from './planner-call/offline.ts'

/** Assembles the agent loop from the running application. */
export function createLiveLoop(areas: AgentDeps) {
  const { platform, backend, apps, windows, input, permissions, terminals, blockedFolders } = areas
  const { os } = platform
  // One instance serves the situation, the tools and the host. With separate ones, a handle given
  // out in one place could not be resolved in another.
  const handles = new Handles()
  const footprints = createAskFootprints()

  const pageLink = installPageLink(areas)
  const { bridge } = pageLink
  const log = installActionLog(areas)
  // Safety needs the bridge's `confirm` to ask the user, so the page link has to be installed
  // before it.
  const safety = installAskSafety(areas, { log, confirm: bridge.confirm })
  const { outflows } = safety

  const world = createLoopWorld(areas, {
    footprints,
    // `situation` is declared further down and itself needs `world`. The function must not be
    // called before that declaration has run, or it would throw.
    frontTitle: async () => (await situation.userFront())?.title,
  })
  // `tools` is built later and needs the planner, so the names are read at call time and not
  // copied here.
  const planner = installPlannerCall(areas, { toolNames: () => Object.keys(tools), card: world.card })
  const memory = createLoopMemory({
    memory: areas.memory,
    access: backend.access,
    aiTools: {
      apps: apps.installedAppsCached,
      history: world.visitedPages,
      // Wrapped in a function so that the lookup goes through `areas.toolchain` on each call.
      hasCli: async (name) => areas.toolchain.hasCli(name),
    },
    emit: bridge.emit,
  })
  const skills = createLoopSkills(os, world.worldParams)
  const services = createLiveServices(areas, {
    safety,
    findSkills: skills.search,
    searchMemory: memory.search,
    emit: bridge.emit,
  })
  // Later sources replace earlier ones of the same name, so `memory` and `aiEnv` from here win
  // over those in the spread groups.
  const situation = installSituation(areas, {
    log,
    handles,
    skills: skills.rows,
    sources: {
      ...areas.situationSources,
      ...services.sources,
      ...world.sources,
      memory: withMachineFacts(memory.forSituation, terminals.readLocalFacts),
      aiEnv: memory.aiEnv,
    },
  })
  const { userFront } = situation

  const loopOs = loopOsFor(os.name, { os, windows, input, sleep: pause })
  const opener = createLiveOpener(areas, { loopOs, world, userFront, footprints })
  const closing = createAppClosing(createAppCloser({ os, apps, windows }))
  const files = liveFilesTool(areas, { handles, loopOs, frames: planner.frames, userFront })
  // The files tool must exist by now, since the probe reads the start of a file through it.
  const probe = createLiveProbe(areas, {
    situation,
    handles,
    readHead: files.readHead,
    memoryHas: memory.memoryHas,
  })
  // Kept apart from the other tools because it has two halves: `tool` goes into the tool set and
  // `hook` into the ask hooks.
  const computer = createLiveComputer(areas, {
    log,
    safety,
    handles,
    footprints,
    opener,
    skills: skills.forSteps,
    onTurn: bridge.emit,
  })
  // The type is written out because the planner's `toolNames` above refers to `tools` before it is
  // declared, and inference could otherwise run in a circle.
  const tools: LoopTools = createLiveTools(areas, {
    log,
    bridge,
    safety,
    handles,
    footprints,
    planner,
    world,
    memory,
    services,
    situation,
    loopOs,
    opener,
    closing,
    probe,
    computer: computer.tool,
    files: files.tool,
  })

  // Shared by the day start, the instant start and the side calls, so all three use the same lane
  // and judges.
  const fast = createFastDeps({
    apps,
    services: services.lane,
    loopOs,
    handles,
    world,
    focusDeps: opener.focusDeps,
    judge: createLaneJudge(areas.verdicts.runVerdict),
    judgeAskClass: createAskClassJudge(areas.verdicts.runVerdict),
    // Looked up for each ask, as attachments can only be known once the ask exists.
    hasAttachments: (askId) => planner.attachments.of(askId) !== undefined,
  })
  /** Tried in this order before the first planner turn. */
  const fastStarts: FastStart[] = [
    saveReplyStart(closing),
    planDayStart(fast, areas.dayPlan.planDay),
    instantStart(fast),
  ]

  // A single object for the life of the loop. A new one for each call would lose what the rotation
  // remembers between phrases.
  const phraseRotation: PhraseRotation = {}
  const base = createLoopHost({
    log,
    bridge,
    handles,
    tasks: areas.tasks,
    buildSituation: situation.buildSituation,
    cancelSynthInput: input.cancelSynthInput,
    hooks: createAskHooks(areas, {
      log,
      pageLink,
      footprints,
      outflows,
      planner,
      situation,
      world,
      memory,
      services,
      computerHook: computer.hook,
      opener,
      // `host` is the wrapper made from `base` below, while `base` needs these hooks. The
      // functions put off the lookup until an ask runs, when both exist.
      stopActive: () => host.stopActive(),
      leaveToUser: (askId) => host.stop(askId, 'user_new_ask'),
    }),
    loop: {
      now: Date.now,
      // Unlike `Date.now`, this clock does not jump when the system time is changed, which makes
      // it fit for measuring durations.
      clock: () => performance.now(),
      sleep: pause,
      untilInputIsFree: input.untilInputIsFree,
      plan: planner.plan,
      protocol: PLANNER_PROTOCOL,
      // A backend on this computer needs no internet.
      isOffline: async () => backend.access.supabaseUrl.startsWith('https:') && macOffline(platform.network),
      // Every pick passes the same rotation, and the system's name is passed along for the
      // wording.
      phrase: (group) => pickPhrase(group, phraseRotation, Math.random, os.name),
      confirm: safety.confirm,
      judgeStep: safety.judgeStep,
      outflow: outflows.of,
      tools,
      fastStarts,
      sideCalls: createSideCalls(fast),
      probe: probe.probe,
      reuseOpenTarget,
    },
    ...(process.env.JARN_DEBUG === '1' && {
      // Without the debug flag this spreads `false`, which adds no key, so `debugDump` is absent
      // and not merely undefined.
      debugDump: (dump) => console.log('[jarn-loop] situation', JSON.stringify(dump)),
    }),
  })
  // The wrapper shares the bridge with the base host, so events from both reach the pages by the
  // same way. Callers get this host and not `base`.
  const host: LiveHost = wrapLoopHost(base, {
    emit: bridge.emit,
    strips: apps.browserWindows,
    // The address is read anew on each call, and is undefined when no front app is known.
    frontUrl: async () => (await userFront())?.url,
    devServerPlaces: areas.devServerPlaces,
    withPointing: planner.attachments.withPointing,
  })

  // The controls work on the same log and safety state as the host, so a receipt or a list of
  // approvals reflects the asks that ran here.
  const controls = createLoopControls({
    log,
    // The island asks for the scope whenever it opens, which must not raise the system's question about Automation.
    userFront: () =>
      permissions.getPermissionState().automation === 'granted' ? userFront() : situation.userFrontName(),
    runningApps: apps.runningAppsDetailed,
    isJarnApp: apps.isJarnApp,
    sensitiveScreen: isPrivateFront,
    connections: areas.connectors.connections,
    // Counted at each call, so a folder blocked while the application runs is included in the next
    // scope.
    blockedFoldersCount: () => blockedFolders.list().length,
    // The permissions are read for each scope, because the user can change them in the system
    // settings at any time. For the screen and the microphone only the exact state `granted`
    // counts.
    granted: () => ({
      screen: permissions.screenAccessStatus() === 'granted',
      ax: permissions.accessibilityTrusted(),
      mic: permissions.micStatusToken() === 'granted',
    }),
    committedEffects: safety.committedEffects,
    standingApprovals: safety.standingApprovals,
  })

  // `loopGate` and `outflow` come from the same safety object that the loop uses, so callers
  // outside share its state. `debugLanes` is undefined unless the debug flag is set.
  return {
    host,
    bridge,
    log,
    controls,
    loopGate: safety.loopGate,
    outflow: outflows.of,
    debugLanes: process.env.JARN_DEBUG === '1' ? planner.debugLanes(fast.lane.judge) : undefined,
  }
}
