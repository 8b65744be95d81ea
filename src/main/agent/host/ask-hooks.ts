import { isActingTool } from '../../../shared/loop/steps.ts'
import type { Outflows } from '../../safety/outflow/outflows.ts'
import type { ActionLog } from '../loop/action-log/action-log.ts'
import type { AgentDeps } from './agent-deps.ts'
import type { AskHook } from './base/deps.ts'
import { deniedAskHook } from './live/denied-ask.ts'
import { draftAskHook } from './live/draft-ask.ts'
import { firstUsesHook } from './live/first-uses.ts'
import type { AskFootprints } from './live/footprints.ts'
import type { LiveServices } from './live/live-services.ts'
import type { LoopMemory } from './live/loop-memory.ts'
import type { LoopWorld } from './live/loop-world.ts'
import type { PageLink } from './live/page-link.ts'
import { pageWatchHook } from './live/page-watch.ts'
import { reportingHook } from './live/reporting-hook.ts'
import type { LiveSituation } from './live/situation.ts'
import { tileAfterHook } from './live/tile-after.ts'
import { verifyShadowHook } from './live/verify-shadow.ts'
import { keepWorkingPaths } from './live/working-paths.ts'
import type { Opener } from './open/opener.ts'
import type { PlannerCall } from './planner-call/install.ts'

type HookAreas = Pick<
  AgentDeps,
  | 'lifecycle'
  | 'world'
  | 'surfaces'
  | 'permissions'
  | 'input'
  | 'perception'
  | 'accessibility'
  | 'windows'
  | 'terminals'
  | 'browsers'
  | 'verdicts'
  | 'watchCommand'
  | 'takeHandedDraft'
>

interface HookParts {
  log: ActionLog
  pageLink: Pick<PageLink, 'coachingHook' | 'followupHook'>
  footprints: AskFootprints
  outflows: Outflows
  planner: PlannerCall
  situation: LiveSituation
  world: Pick<LoopWorld, 'hooks' | 'card'>
  memory: Pick<LoopMemory, 'hooks'>
  services: Pick<LiveServices, 'hook'>
  computerHook: AskHook
  opener: Opener
  stopActive(): void
  /** Stops an ask for what the user does now. Returns whether it was running. */
  leaveToUser(askId: string): boolean
}

/**
 * What the areas do before, during and after an ask, in this order. Before and after an ask, each hook waits for
 * those above it.
 */
export function createAskHooks(areas: HookAreas, parts: HookParts): AskHook[] {
  const { input, perception, accessibility, windows, terminals } = areas
  const { footprints, outflows, planner, situation, world } = parts
  keepWorkingPaths({ ...areas, log: parts.log })

  const takeAttachments: AskHook = {
    async beforeAsk(request) {
      await planner.attachments.take(request)
      const { read } = outflows.of(request.ask_id)
      const attached = planner.attachments.of(request.ask_id)
      const pictures = attached?.images.length ? 'attached pictures' : ''
      read({ text: attached?.text || pictures, from: 'attached files' })
      read({ text: world.card() ?? '', from: 'the planner’s card', isOwn: true })
    },
  }
  const refreshSituation: AskHook = {
    prewarm: situation.prewarm,
    onEntry(entry) {
      if (entry.t !== 'step') return
      const { tool } = entry.result
      if (isActingTool(tool)) {
        situation.forgetDesktop()
        footprints.of(entry.ask_id).mayLoadPage = true
      }
      if (tool === 'computer') footprints.of(entry.ask_id).writtenAt = Date.now()
      if (tool === 'session') situation.readSessionsAgain()
    },
  }
  const watchStartedCommands: AskHook = {
    afterAsk({ request }) {
      for (const command of footprints.of(request.ask_id).running.values()) areas.watchCommand(command)
    },
  }

  return [
    { beforeAsk: input.rearmSynthInput },
    // Above the first hook that waits, so that the screen is recorded as it was at the ask.
    { beforeAsk: perception.recordAsk },
    draftAskHook({
      lifecycle: areas.lifecycle,
      userIdle: perception.userIdle,
      takeHandedDraft: areas.takeHandedDraft,
      leaveToUser: parts.leaveToUser,
    }),
    { beforeAsk: ({ ask_id }) => footprints.begin(ask_id) },
    // Above the attachments, which are noted in the ask's outflow.
    {
      beforeAsk: ({ ask_id, follows, pending_confirm }) =>
        outflows.begin(ask_id, follows ?? pending_confirm?.askId),
    },
    takeAttachments,
    pageWatchHook(areas.surfaces, parts.stopActive),
    deniedAskHook(areas, {
      log: parts.log,
      hasAttachments: (id) => planner.attachments.of(id) !== undefined,
      activateApp: (id, name) => parts.opener.openDeps(id).activateApp(name),
    }),
    { prewarm: planner.prewarm, heard: planner.prewarm },
    firstUsesHook(),
    refreshSituation,
    // Above the hooks that take long after an ask: by then, the next ask may have its own readings.
    { afterAsk: perception.prefetch.forget },
    parts.pageLink.coachingHook,
    parts.computerHook,
    parts.services.hook,
    { afterAsk: areas.browsers.suggestPageScripts },
    parts.pageLink.followupHook,
    reportingHook(parts.log),
    verifyShadowHook({
      verdicts: areas.verdicts,
      snapshot: perception.live.read,
      front: situation.frontNow,
      readElements: async () =>
        (await accessibility.elementsAtDetailed({ focusedWindow: true, quiet: true })).elements,
    }),
    ...world.hooks,
    ...parts.memory.hooks(outflows.of),
    watchStartedCommands,
    // Last, because the hooks above may read the windows of the ask.
    tileAfterHook({ footprints, windows, terminals }),
  ]
}
