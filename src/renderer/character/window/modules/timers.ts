import type { GuideController } from '../../controller/guide-controller.ts'
import { parseTimerAsk } from '../../local-asks/timers/ask.ts'
import { carryOutTimerAsk, type TimerBridge } from '../../local-asks/timers/carry-out.ts'

/** Sets, cancels and reports timers and reminders, without a model. */
export function mountTimers({ jarn, controller }: { jarn: TimerBridge; controller: GuideController }) {
  const { task, telemetry, local } = controller
  return controller.addLocalRoute(async (run) => {
    const ask = parseTimerAsk(task.userAsk)
    const answer = ask && (await carryOutTimerAsk(jarn, ask, task.userAsk))
    if (!answer || task.stale(run)) return false
    telemetry.routeLog('local', ask.kind)
    local.finish(answer.line, answer.line, answer.ok)
    telemetry.finalizeTask('local', answer.ok ? 'done' : 'error')
    return true
  })
}
