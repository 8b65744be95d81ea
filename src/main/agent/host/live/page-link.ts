/*
 * Connects the agent loop to the character window. Events pass through the coached sender to
 * deliver, which sends them to the window, while the confirm bridge uses the same sender and
 * reports expired cards to the follow-up watch. The watch sends its signals to analytics and is
 * disposed of when the app quits.
 */
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { LOOP_IPC } from '../../../../shared/ipc/loop.ts'
import type { LoopEvent } from '../../../../shared/loop/events.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import { frameAlive } from '../../../ipc/page-send.ts'
import { track } from '../../../telemetry/analytics/track.ts'
import { createLoopBridgeMain } from '../../loop/confirm/bridge.ts'
import { createFollowupWatch } from '../../loop/watchers/followup-watch.ts'
import type { AgentDeps } from '../agent-deps.ts'
import { createCoachedSender } from './coaching.ts'
import { followupHook } from './followup-hook.ts'

export type PageLink = ReturnType<typeof installPageLink>

/** The loop's connection to the character page, and the hooks that follow what the user sees and does there. */
export function installPageLink({
  platform,
  lifecycle,
  storage,
  surfaces,
}: Pick<AgentDeps, 'platform' | 'lifecycle' | 'storage' | 'surfaces'>) {
  // False means that nothing was sent, because there is no window or its frame is no longer alive.
  // The window is looked up for each event, so a replaced window is picked up.
  function deliver(event: LoopEvent): boolean {
    const window = surfaces.getCharacterWindow()
    if (!window || !frameAlive(window.page)) return false
    emitDomainEvent(window, IPC_DOMAIN.loop, LOOP_IPC.event, event)
    return true
  }

  const { sendLoopEvent, onEntry } = createCoachedSender({
    settings: storage.settings,
    deliver,
    updateIsland: surfaces.updateIsland,
  })
  const followups = createFollowupWatch({
    emit: (signal) => track('loop_followup', { ...signal }),
    home: platform.os.homeFolder,
  })
  const bridge = createLoopBridgeMain({
    send: sendLoopEvent,
    onConfirmExpired: (askId) => followups.cardExpired(askId, Date.now()),
  })

  lifecycle.onCleanUp('will-quit', 'agent', followups.dispose)
  return { bridge, coachingHook: { onEntry }, followupHook: followupHook(followups) }
}
