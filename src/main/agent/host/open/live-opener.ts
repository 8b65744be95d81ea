/*
 * Builds the opener from the agent's own areas and the parts that the live host passes in. Most
 * dependencies are handed through unchanged. Only raising a coding session needs an adapter,
 * because the opener holds a handle while the agent's work area wants the live session itself.
 */
import { pause } from '../../../../shared/util/pause.ts'
import type { LoopOs } from '../../loop/os/loop-os.ts'
import type { AgentDeps } from '../agent-deps.ts'
import type { AskFootprints } from '../live/footprints.ts'
import type { OpenerDeps } from './deps.ts'
import { createOpener } from './opener.ts'

type OpenerAreas = Pick<
  AgentDeps,
  | 'platform'
  | 'apps'
  | 'windows'
  | 'input'
  | 'perception'
  | 'browsers'
  | 'blockedFolders'
  | 'agentWork'
  | 'coding'
>

interface OpenerParts extends Pick<OpenerDeps, 'world' | 'userFront'> {
  loopOs: LoopOs
  footprints: AskFootprints
}

/** The opener, connected to this computer. */
export function createLiveOpener(
  { platform, apps, windows, input, perception, browsers, blockedFolders, agentWork, coding }: OpenerAreas,
  { loopOs, world, userFront, footprints }: OpenerParts,
) {
  // The session is looked up at each call, since it may have ended after the handle was made. A
  // missing session and a failed raise give the same error, so the caller can't tell them apart.
  const raiseSession: OpenerDeps['raiseSession'] = async ({ sessionId }) => {
    const session = coding.liveAgentSessions().find((each) => each.sessionId === sessionId)
    const raised = session && (await agentWork.raiseSession(session))
    return raised?.ok ? { ok: true } : { ok: false, error: 'focus_failed' }
  }

  return createOpener(
    {
      os: platform.os,
      network: platform.network,
      loopOs,
      apps,
      windows,
      input,
      browserBridge: browsers.bridge,
      raiseTty: agentWork.raiseTty,
      raiseSession,
      world,
      isBlockedPath: blockedFolders.isBlockedPath,
      userFront,
      pressIdle: perception.pressIdle,
      sleep: pause,
    },
    footprints,
  )
}
