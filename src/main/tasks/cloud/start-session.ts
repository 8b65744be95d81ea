/*
 * Sends the start request and, after a 400 while `askId` is set, sends it once more without that
 * field. The second reply or failure goes straight to the caller.
 */
import type {
  WorkerSessionReply,
  WorkerSessionRequest,
} from '../../../shared/backend/protocol/worker-session.ts'
import { BackgroundTurnError } from '../worker/turns/turn-error.ts'
import type { CallSession } from './session-client.ts'

export type SessionStart = WorkerSessionRequest & { op: 'start' }

/** Starts a session, without the ask id when the service refuses that. */
export async function startSession(
  call: CallSession,
  body: SessionStart,
  signal: AbortSignal,
): Promise<WorkerSessionReply> {
  try {
    // Without `await` a rejection would leave the function past this `catch`.
    return await call(body, signal)
  } catch (error) {
    if (!(error instanceof BackgroundTurnError && error.status === 400 && body.askId)) throw error
    console.log(`[jarn-managed] task ${body.taskId} start refused with an ask id; starting untagged`)
    const { askId: _, ...untagged } = body
    return call(untagged, signal)
  }
}
