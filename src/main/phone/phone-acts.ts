/*
 * Routes each phone event by its type to the runs, the live picture or the coding agents, which
 * share one set of dependencies. Types that are not listed have no effect. Event fields come from
 * the phone unchecked, so text and ids are brought into shape here or by the part that receives
 * them.
 */
import { trimmedText } from '../../shared/util/cut-text.ts'
import { textOr } from '../../shared/util/json.ts'
import { createPhoneAgents, type PhoneAgentsDeps } from './agents/agents.ts'
import type { PhoneEvent } from './phone-event.ts'
import { createPhoneRuns, type PhoneRunsDeps } from './runs/runs.ts'
import type { PhoneCapture } from './screen/capture.ts'
import { createLiveFrames } from './screen/live-frames.ts'

const REPLY_MAX = 4000

interface PhoneActsDeps extends Omit<PhoneRunsDeps, 'screenshot'>, PhoneAgentsDeps {
  capture: PhoneCapture
  screenCaptureAllowed(): boolean
}

/** Acts on the events of connected phones. */
export function createPhoneActs(deps: PhoneActsDeps) {
  const runs = createPhoneRuns({ ...deps, screenshot: deps.capture.screenshot })
  const live = createLiveFrames(deps)
  const agents = createPhoneAgents(deps)

  async function onPhone(event: PhoneEvent): Promise<void> {
    const { type, text } = event
    switch (type) {
      // A message with no text still starts a run, as "Hello".
      case 'user.message':
        // Never cut: half an instruction may ask for the opposite.
        return runs.startRun(trimmedText(text) || 'Hello')
      case 'user.answer':
        return runs.answer(event.questionId, text, event.optionId)
      // A blank nudge is dropped. Any other is passed on as it was written, since trimming serves
      // only for the check.
      case 'user.nudge':
        return trimmedText(text) ? runs.nudge(String(text)) : undefined
      case 'run.cancel':
        return runs.cancel()
      case 'live.start':
        return live.startLive(event.display)
      case 'live.stop':
        return live.stopLive()
      case 'agents.watch':
        return agents.watchAgents()
      case 'agents.unwatch':
        return agents.unwatchAgents()
      case 'agents.reply':
        // Unlike a message that starts a run, a reply is limited to `REPLY_MAX` characters. A
        // session id that is not text becomes an empty one.
        return agents.replyToAgent(textOr(event.sessionId, ''), trimmedText(text, REPLY_MAX))
      case 'file.chunk':
        // Only the first chunk is answered, so a file of many chunks gets one failure notice and
        // the rest are ignored.
        if (event.index === 0)
          deps.emit({
            type: 'file.failed',
            fileId: event.fileId,
            reason: "This computer's Jarn can't receive files yet.",
          })
    }
  }

  return { onPhone, accountChanged: runs.forget }
}
