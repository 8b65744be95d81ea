import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import { parseTimerAsk } from '../../local-asks/timers/ask.ts'
import { carryOutTimerAsk, type TimerBridge } from '../../local-asks/timers/carry-out.ts'
import { changeTimer } from '../../local-asks/timers/change.ts'

interface TimersDeps {
  jarn: TimerBridge
  controller: GuideController
  recent: Pick<RecentConversation, 'priorUserAsk'>
}

/** Sets, changes, cancels and reports timers and reminders, without a model. */
export function mountTimers({ jarn, controller, recent }: TimersDeps) {
  const { task, telemetry, local } = controller
  return controller.addLocalRoute(async (run) => {
    const said = task.userAsk
    const ask = parseTimerAsk(said)
    const answer = ask
      ? await carryOutTimerAsk(jarn, ask, said)
      : await changeTimer(jarn, said, recent.priorUserAsk(said))
    if (!answer || task.stale(run)) return false
    telemetry.routeLog('local', ask?.kind ?? 'timer-change')
    local.finish(answer.line, answer.line, answer.ok)
    telemetry.finalizeTask('local', answer.ok ? 'done' : 'error')
    return true
  })
}
