import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import { parseTimerAsk } from '../../local-asks/timers/ask.ts'
import { carryOutTimerAsk, type TimerBridge } from '../../local-asks/timers/carry-out.ts'
import { changeTimer } from '../../local-asks/timers/change.ts'

interface TimersDeps {
  jarn: TimerBridge
  controller: GuideController
  recent: Pick<RecentConversation, 'recentTurns'>
}

/** How long "make that fifteen" can follow the ask that set the timer. */
const CHANGE_MAX_AGE_MS = 120_000

/** Sets, changes, cancels and reports timers and reminders, without a model. */
export function mountTimers({ jarn, controller, recent }: TimersDeps) {
  const { task, telemetry, local } = controller
  let latest: { said: string; timerId?: string } | undefined
  return controller.addLocalRoute(async (run) => {
    const said = task.userAsk
    const asks = recent.recentTurns({ maxAgeMs: CHANGE_MAX_AGE_MS }).filter(({ role }) => role === 'user')
    const latestId = asks.at(-2)?.text === latest?.said ? latest?.timerId : undefined
    const changed = await changeTimer(jarn, said, latestId)
    const ask = changed ? null : parseTimerAsk(said)
    const answer = changed ?? (ask && (await carryOutTimerAsk(jarn, ask, said)))
    if (!answer) return false
    latest = { said, timerId: ask?.kind === 'timer-status' ? latestId : answer.timerId }
    if (task.stale(run)) return false
    telemetry.routeLog('local', ask?.kind ?? 'timer-change')
    local.finish(answer.line, answer.line, answer.ok)
    telemetry.finalizeTask('local', answer.ok ? 'done' : 'error')
    return true
  })
}
