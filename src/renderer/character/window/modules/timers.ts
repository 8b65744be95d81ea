/*
 * Answers asks about timers and reminders, either as the current task or beside a running one.
 * Both ways go through answerTimerAsk, which first tries the words as a change to the timer last
 * spoken of, then as an ask of their own, and last looks for a missing time. A missing time is
 * asked for in a held question, and the reply is joined to the ask and sent round again. The last
 * timer answer given as a task is remembered, so that the notification of its end can replace it
 * on the island.
 */
import { DURATION } from '../../../../shared/asks/times/duration.ts'
import { operationId } from '../../../../shared/daily/operations.ts'
import { isInterruptWord } from '../../../../shared/replies/short-lines.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { About } from '../../../shared/conversation/transcript.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import { furtherTimerAsk, parseTimerAsk } from '../../local-asks/timers/ask.ts'
import { carryOutTimerAsk, type TimerBridge } from '../../local-asks/timers/carry-out.ts'
import { changeTimer, readsAsTimerChange } from '../../local-asks/timers/change.ts'
import { type MissingTime, missingTimeOf } from '../../local-asks/timers/missing-time.ts'
import { withReplacedLine } from '../../outcomes/closing-lines.ts'
import { takesAskBack } from '../../spoken-turns/passing-words.ts'
import { answerBesideTask } from './beside-task.ts'

interface TimersDeps {
  jarn: TimerBridge & Pick<Window['jarn'], 'onNotifyOpened'>
  controller: GuideController
  recent: Pick<RecentConversation, 'spokenOf' | 'recordConversationTurn' | 'recordJarnTurn'>
}

const QUESTION_HOLD_MS = 60_000

/**
 * Words that name a duration are clear enough to change a timer even after a silence.
 */
const DURATION_RE = phrase`\b(?:${DURATION})`

/** Sets, changes, cancels and reports timers and reminders, without a model. */
export function mountTimers({ jarn, controller, recent }: TimersDeps): () => void {
  const { task, telemetry, local, questions } = controller

  /** The last answer about a timer, as the island shows it. */
  let answered: { userAsk: string; timerId: string; shown: string } | undefined

  /** The timer that "it" means. */
  function timerSpokenOf(said: string): About | undefined {
    const about = recent.spokenOf(said)
    if (about?.kind !== 'timer') return undefined
    // After a silence, "delete it" and "make it 20" may also mean something on the screen.
    const isVague = readsAsTimerChange(said) && !isInterruptWord(said) && !DURATION_RE.test(said)
    return about.isOld && isVague ? undefined : about
  }

  async function answerTimerAsk(said: string, onTaken?: () => void) {
    const before = timerSpokenOf(said)
    // The looser reading applies only after a timer was spoken of. "And one for the eggs for 5
    // minutes" makes no sense without one.
    const words = before ? furtherTimerAsk(said) : said
    // Tried first and with the words as said. Parsing follows only if nothing was changed, so one
    // ask cannot both change a timer and set another.
    const changed = await changeTimer(jarn, said, before?.id, before?.isNew)
    const ask = changed ? null : parseTimerAsk(words)
    // An ask that parses only in its further wording leans on the timer before it and takes its
    // id. One that parses as said is left as it is.
    if (ask?.kind === 'timer-status' && !parseTimerAsk(said)) ask.id = before?.id
    // For a parsed ask this runs before the bridge is called. A change has been made by now.
    if (changed || ask) onTaken?.()
    const answer = changed ?? (ask && (await carryOutTimerAsk(jarn, ask, words)))
    if (!answer) return { answer, kind: '', missing: ask ? null : missingTimeOf(words) }
    const isStatus = ask?.kind === 'timer-status'
    const id = answer.timerId ?? (isStatus ? before?.id : undefined)
    // After a status answer the timer counts as not new. That flag goes to changeTimer with the
    // next ask, which keeps "never mind" from cancelling a timer that was only asked about.
    const about: About | undefined = id ? { kind: 'timer', id, isNew: !isStatus } : undefined
    return { answer, about, kind: ask?.kind ?? 'timer-change', missing: null }
  }

  function askForTime({ question, isReminder, completedBy }: MissingTime): void {
    questions.presentHeldQuestion({
      question,
      spoken: question,
      holdMs: QUESTION_HOLD_MS,
      onReply(reply, source) {
        // Undefined if the reply does not complete the ask; the reply then starts as an ask of its
        // own, even beside a running task.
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

  function tellBesideTask(line: string, about?: About): void {
    // Recorded with its timer, so that "it" in the next ask finds the one told of here.
    recent.recordJarnTurn(line, 'local-answer', about)
    answerBesideTask(controller, { line })
  }

  async function takeBesideTask(said: string, source: string): Promise<void> {
    recent.recordConversationTurn('user', said, source)
    // A failed bridge call counts as no answer, and the words are then started as an ordinary ask.
    const { answer, about } = await answerTimerAsk(said).catch(() => ({ answer: null, about: undefined }))
    if (!answer) {
      void controller.start(said, { source })
      return
    }
    tellBesideTask(answer.line, about)
  }

  // The answer that set the timer would go on saying that it runs.
  const stopFollowing = jarn.onNotifyOpened(({ sessionId, body }) => {
    // If another ask has come since, or a task is running, the island no longer shows this answer
    // and must not be overwritten.
    const isLatest = answered?.userAsk === task.userAsk && !task.active
    if (isLatest && sessionId === operationId('timer', answered!.timerId))
      controller.island.islandUpdate({
        answer: body,
        answerVia: { answer: body, source: task.source, replaces: answered!.shown },
      })
  })
  const unregister = controller.askClaims.register('timers', {
    besideTask(said, source) {
      // While a question is up, the words are left for it to take as a reply.
      if (!task.active || questions.isUp) return false
      const spokenOf = timerSpokenOf(said)
      const words = spokenOf ? furtherTimerAsk(said) : said
      const ask = parseTimerAsk(words)
      // "How much time is left?" is about the task.
      const isTimerAsk = ask ? ask.kind !== 'timer-status' || /\btimers?\b/i.test(words) : false
      const missing = ask ? null : missingTimeOf(words)
      if (missing) {
        askForTime(missing)
        return true
      }
      if (!isTimerAsk && !(spokenOf && readsAsTimerChange(said, spokenOf.isNew))) return false
      // The claim has to be settled at once, so this returns true and the work goes on by itself.
      void takeBesideTask(said, source)
      return true
    },
    async asTask(run) {
      const { userAsk } = task
      const { answer, about, kind, missing } = await answerTimerAsk(userAsk, () =>
        task.noteFinishesAnyway(run, userAsk),
      )
      if (!answer && !missing) return false
      // A newer ask does not undo a timer that was set, so the line is told beside the newer task.
      // With no task active, nothing is said.
      if (task.stale(run)) {
        if (answer && task.active) tellBesideTask(answer.line, about)
        return false
      }
      if (missing) {
        // Must come before the question: onReply looks at this flag and would otherwise handle the
        // reply as if beside a running task.
        task.active = false
        askForTime(missing)
        telemetry.routeLog('local', 'timer-question')
        telemetry.finalizeTask('local', 'needs_input')
        return true
      }
      telemetry.routeLog('local', kind)
      local.finish(answer!.line, answer!.line, answer!.ok, about)
      // Read after local.finish, so that it holds the message of this answer and not an earlier
      // one.
      const shown = withReplacedLine(task.getState().finished?.message ?? '', task.replaced)
      // Without a timer to point to this becomes undefined, and no notification will replace the
      // answer.
      answered = about && { userAsk, timerId: about.id, shown }
      telemetry.finalizeTask('local', answer!.ok ? 'done' : 'error')
      return true
    },
  })
  return releaseAll(stopFollowing, unregister)
}
