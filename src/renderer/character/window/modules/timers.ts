import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import { furtherTimerAsk, parseTimerAsk } from '../../local-asks/timers/ask.ts'
import { carryOutTimerAsk, type TimerBridge } from '../../local-asks/timers/carry-out.ts'
import { changeTimer, readsAsTimerLength } from '../../local-asks/timers/change.ts'
import { type MissingTime, missingTimeOf } from '../../local-asks/timers/missing-time.ts'
import { takesAskBack } from '../../spoken-turns/passing-words.ts'
import { answerBesideTask } from './beside-task.ts'

interface TimersDeps {
  jarn: TimerBridge
  controller: GuideController
  recent: Pick<RecentConversation, 'recentTurns' | 'recordConversationTurn' | 'recordJarnTurn'>
}

/** How long "make that fifteen" can follow the ask that set the timer. */
const CHANGE_MAX_AGE_MS = 120_000
const QUESTION_HOLD_MS = 60_000

/** Sets, changes, cancels and reports timers and reminders, without a model. */
export function mountTimers({ jarn, controller, recent }: TimersDeps): () => void {
  const { task, telemetry, local, questions } = controller
  let latest: { said: string; timerId?: string; isJustSet: boolean } | undefined

  /** Returns the last timer ask if it is the user's ask `back` places before the end. */
  function latestAt(back: number) {
    const asks = recent.recentTurns({ maxAgeMs: CHANGE_MAX_AGE_MS }).filter(({ role }) => role === 'user')
    return latest?.timerId && asks.at(-back)?.text === latest.said ? latest : undefined
  }

  /** `said` is already the newest of the recent turns. */
  async function answerTimerAsk(said: string, onTaken?: () => void) {
    const before = latestAt(2)
    const words = before ? furtherTimerAsk(said) : said
    const changed = await changeTimer(jarn, said, before?.timerId, before?.isJustSet)
    const ask = changed ? null : parseTimerAsk(words)
    if (changed || ask) onTaken?.()
    const answer = changed ?? (ask && (await carryOutTimerAsk(jarn, ask, said)))
    if (!answer) return { answer, kind: '', missing: ask ? null : missingTimeOf(words) }
    const isStatus = ask?.kind === 'timer-status'
    latest = { said, timerId: isStatus ? before?.timerId : answer.timerId, isJustSet: !isStatus }
    return { answer, kind: ask?.kind ?? 'timer-change', missing: null }
  }

  function askForTime({ question, isReminder, completedBy }: MissingTime): void {
    questions.presentHeldQuestion({
      question,
      spoken: question,
      holdMs: QUESTION_HOLD_MS,
      onReply(reply, source) {
        const whole = completedBy(reply)
        const ask = parseTimerAsk(reply)
        // "Cancel the timer" means the one that was asked for, not one that runs.
        const cancels = ask?.kind === 'timer-cancel' && !ask.name && !ask.all && !!ask.reminder === isReminder
        if (cancels || takesAskBack(reply)) {
          if (!task.active) local.acknowledge('Okay.')
        } else if (task.active && whole) void takeBesideTask(whole, source)
        else void controller.start(whole ?? reply, { source })
      },
    })
  }

  function tellBesideTask(line: string): void {
    recent.recordJarnTurn(line, 'local-answer')
    answerBesideTask(controller, { line })
  }

  async function takeBesideTask(said: string, source: string): Promise<void> {
    recent.recordConversationTurn('user', said, source)
    const { answer } = await answerTimerAsk(said).catch(() => ({ answer: null }))
    if (!answer) {
      void controller.start(said, { source })
      return
    }
    tellBesideTask(answer.line)
  }

  return controller.askClaims.register('timers', {
    besideTask(said, source) {
      if (!task.active || questions.isUp) return false
      const words = latestAt(1) ? furtherTimerAsk(said) : said
      const ask = parseTimerAsk(words)
      // "How much time is left?" is about the task.
      const isTimerAsk = ask ? ask.kind !== 'timer-status' || /\btimers?\b/i.test(said) : false
      const missing = ask ? null : missingTimeOf(words)
      if (missing) {
        askForTime(missing)
        return true
      }
      // "Cancel it" stops the task, also right after a timer was set.
      if (!isTimerAsk && !(latestAt(1) && readsAsTimerLength(said))) return false
      void takeBesideTask(said, source)
      return true
    },
    async asTask(run) {
      const { userAsk } = task
      const { answer, kind, missing } = await answerTimerAsk(userAsk, () =>
        task.noteFinishesAnyway(run, userAsk),
      )
      if (!answer && !missing) return false
      if (task.stale(run)) {
        if (answer && task.active) tellBesideTask(answer.line)
        return false
      }
      if (missing) {
        task.active = false
        askForTime(missing)
        telemetry.routeLog('local', 'timer-question')
        telemetry.finalizeTask('local', 'needs_input')
        return true
      }
      telemetry.routeLog('local', kind)
      local.finish(answer!.line, answer!.line, answer!.ok)
      telemetry.finalizeTask('local', answer!.ok ? 'done' : 'error')
      return true
    },
  })
}
