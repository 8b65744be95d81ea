import type { RoadmapDispatchRequest } from '../../../../../shared/roadmap/dispatch.ts'
import type { ActionDispatch } from '../model/records.ts'

export type DispatchOutcome = 'started' | 'busy' | 'signed_out' | 'failed'

/** Hands a step to Jarn. The main process ignores one that was just sent. */
export async function dispatchRoadmapStep(request: RoadmapDispatchRequest): Promise<DispatchOutcome> {
  const reply = await window.jarn.roadmapDispatchStep(request).catch(() => null)
  if (reply?.ok) return 'started'
  if (reply?.reason === 'session_active') return 'busy'
  return reply?.reason === 'signed_out' ? 'signed_out' : 'failed'
}

const NOT_SENT = 'That did not get through to Jarn. Try again.'

const OUTCOME_NOTES: Record<DispatchOutcome, string> = {
  started: '',
  busy: 'Jarn is already working on something. This step was not started.',
  signed_out: 'Sign in first. Jarn opened the sign-in window for you.',
  failed: NOT_SENT,
}

/** Resolves to whether Jarn took the ask. */
export const sendAsk = (text: string, own?: string): Promise<boolean> =>
  window.jarnIsland.submitAsk(text, own).then(
    ({ ok }) => ok,
    () => false,
  )

/** Does what an action's button promises. Returns a line for the user, empty when all went well. */
export async function runDispatch(
  dispatch: Extract<ActionDispatch, { kind: 'ask' | 'connect' | 'roadmap' }>,
): Promise<string> {
  if (dispatch.kind === 'connect') {
    const result = await window.jarnConnectors.connect(dispatch.service).catch(() => null)
    return result?.ok ? '' : 'Could not open the connection. Try again.'
  }
  if (dispatch.kind === 'roadmap') return OUTCOME_NOTES[await dispatchRoadmapStep(dispatch.request)]
  return (await sendAsk(dispatch.text)) ? '' : NOT_SENT
}
