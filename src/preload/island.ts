/*
 * Lets a page show, update and hide the island, and subscribe to what happens there, all under the
 * `island` domain. Most members only forward their arguments. `onGuideAsk` does more: it counts
 * its subscribers and tells the main process whether there are any, so that count must stay in
 * step with the real subscriptions.
 */
import type { NextPrompt } from '../shared/coding/prompt-guide.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { DemoLesson } from '../shared/ipc/setup.ts'
import type { IslandState } from '../shared/island/state.ts'
import type { IpcClient } from './client.ts'

/** How the character page drives the island, and receives what the user does there. */
export function islandMembers({ invokeOp, sendOp, onDomainEvent }: IpcClient) {
  const { island } = IPC_DOMAIN
  // Belongs to one call of `islandMembers`, so members built by another call would keep a separate
  // count.
  let askListeners = 0

  function countAskListener(change: 1 | -1): void {
    askListeners += change
    // Sent after each change, even when the answer stays the same. Two subscribers that come and
    // then go send true, true, true, false.
    sendOp(island, 'jarn:guide:listening', askListeners > 0)
  }

  return {
    islandShow: () => invokeOp(island, 'jarn:island:show'),
    islandUpdate: (patch: IslandState) => invokeOp(island, 'jarn:island:update', patch),
    islandHide: (options?: { unlessTyping: boolean; ifEmpty?: boolean }) =>
      invokeOp(island, 'jarn:island:hide', options),
    islandPeek: (line: string, reason?: string) => invokeOp(island, 'jarn:island:peek', line, reason),
    endGuide: () => invokeOp(island, 'jarn:guide:end'),
    attachFiles: () => invokeOp(island, 'jarn:island:attachFiles'),
    attachedContext: (options?: { background?: boolean }) =>
      invokeOp(island, 'jarn:pointing:context', options),
    pointingMarkPending: () => invokeOp(island, 'jarn:pointing:pending'),

    /** The island reports an ask as not taken while nothing is subscribed here. */
    onGuideAsk(callback: (text: string, own?: string) => void): () => void {
      // Subscribes before announcing it, so that an ask sent in response to the announcement finds
      // its callback in place.
      const unsubscribe = onDomainEvent(island, 'guide:ask', callback)
      let subscribed = true
      countAskListener(1)
      return () => {
        unsubscribe()
        // Counts a subscription down once, however often its function is called. Otherwise a
        // second call could report that nobody listens while another subscriber remains, or take
        // the count below zero.
        if (subscribed) countAskListener(-1)
        subscribed = false
      }
    },
    onGuideNextPrompt: (callback: (ask: string, next: NextPrompt) => void) =>
      onDomainEvent(island, 'guide:nextPrompt', callback),
    onGuideAnswer: (callback: (text: string) => void) => onDomainEvent(island, 'guide:answer', callback),
    onGuideReplying: (callback: () => void) => onDomainEvent(island, 'guide:replying', callback),
    onVoiceEnd: (callback: (text: string) => void) => onDomainEvent(island, 'guide:voiceEnd', callback),
    onDemoTeach: (callback: (lesson: DemoLesson) => void) =>
      onDomainEvent(island, 'guide:demoTeach', callback),
    onGuideStart: (callback: () => void) => onDomainEvent(island, 'guide:start', callback),
    onNotchClose: (callback: (options: { userInitiated: boolean }) => void) =>
      onDomainEvent(island, 'notch:close', callback),
    onIslandDismissed: (callback: () => void) => onDomainEvent(island, 'guide:dismissed', callback),
    onIslandHidden: (callback: () => void) => onDomainEvent(island, 'guide:hidden', callback),
  }
}
