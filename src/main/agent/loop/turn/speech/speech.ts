/*
 * Builds the speakers of one ask around a shared `say`. Any line that is spoken cancels the early
 * acknowledgement and makes the working lines wait afresh, whichever speaker it came from.
 */
import { createEarlyAck } from './early-ack.ts'
import { createEarlyAnswer } from './early-answer.ts'
import { createPlanAck } from './plan-ack.ts'
import { createSay, type Say, type SpeechContext } from './say.ts'
import { createWorkingLines } from './working-lines.ts'

export interface Speech {
  say: Say
  earlyAck: ReturnType<typeof createEarlyAck>
  planAck: ReturnType<typeof createPlanAck>
  workingLines: ReturnType<typeof createWorkingLines>
  earlyAnswer: ReturnType<typeof createEarlyAnswer>
  clearTimers(): void
}

/** Everything that speaks during one ask. All lines go through one `say`. */
export function createSpeech(context: SpeechContext): Speech {
  // The callback uses two constants declared below it. That works because the speakers only start
  // timers while they are built; one that spoke at once would throw here.
  const say: Say = createSay(context, () => {
    earlyAck.clear()
    workingLines.restartWait()
  })
  const earlyAck = createEarlyAck(context, say)
  const planAck = createPlanAck(context, say)
  const workingLines = createWorkingLines(context, say, earlyAck)
  return {
    say,
    earlyAck,
    planAck,
    workingLines,
    earlyAnswer: createEarlyAnswer(say),
    clearTimers() {
      earlyAck.clear()
      // Dropping also forgets the text, so a later `arm` has nothing to say.
      planAck.drop()
      workingLines.clear()
    },
  }
}
