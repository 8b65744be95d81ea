/*
 * Offers screen captures, cancellable waits and the screen timeline. The captures and waits use
 * the plain invoke, which takes no domain, while the timeline calls go through invokeOp to the
 * memory domain. The timeline sits in a nested object, so its short names, such as clear and mark,
 * can't clash with the other members.
 */
import type { TimelineMark, TimelineSettings } from '../shared/desktop/screen-timeline.ts'
import type { EffectWaitRequest } from '../shared/effect-wait/request.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** Pictures of the screen, waits for its changes, and the timeline of its states. */
export function screenMembers({ invoke, invokeOp }: IpcClient) {
  const { memory } = IPC_DOMAIN
  return {
    captureScreen: () => invoke('jarn:captureScreen'),
    userWindowIsPrivate: () => invoke('jarn:userWindowIsPrivate'),
    effectWait: (request: EffectWaitRequest & { requestId?: string }) => invoke('jarn:effectWait', request),
    // A wait is cancelled by its requestId. That field is optional in the request, so a caller
    // that may want to cancel must choose an id and send it with effectWait.
    cancelEffectWait: (requestId: string) => invoke('jarn:effectWait:cancel', requestId),
    takeoverWait: (request: { after: number; maxMs?: number; requestId?: string }) =>
      invoke('jarn:takeoverWait', request),
    // Follows the same rule as cancelEffectWait, with the id given to takeoverWait.
    cancelTakeoverWait: (requestId: string) => invoke('jarn:takeoverWait:cancel', requestId),
    screenTimeline: {
      configure: (settings: Partial<TimelineSettings>) =>
        invokeOp(memory, 'jarn:screenTimeline:configure', settings),
      thumbnail: (id: string) => invokeOp(memory, 'jarn:screenTimeline:thumbnail', id),
      stateAt: (time: number) => invokeOp(memory, 'jarn:screenTimeline:stateAt', time),
      lastTaskEnd: () => invokeOp(memory, 'jarn:screenTimeline:lastTaskEnd'),
      taskStart: (taskId: string) => invokeOp(memory, 'jarn:screenTimeline:taskStart', taskId),
      mark: (kind: TimelineMark['kind'], taskId: string) =>
        invokeOp(memory, 'jarn:screenTimeline:mark', kind, taskId),
      clear: () => invokeOp(memory, 'jarn:screenTimeline:clear'),
    },
  }
}
