/*
 * Decides for each user turn whether the voice model may answer it or whether it is dealt with
 * here. The words are landed first and then screened, because screening reads the turn and goal
 * state that landing sets. An open question lets the turn through; otherwise a reply to an offer
 * comes first, then a bare reply. Only a turn that passes both is noted as an ask and arms the
 * override, and an insistence on an earlier ask is tried last.
 */
import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { textItemEvent } from '../../../../shared/voice/realtime/client-events.ts'
import { interactionEnd } from '../../../shared/trace/interaction-clock.ts'
import { isHereReply } from '../../offers/pending-offer.ts'
import { bindBareReply } from '../../spoken-turns/bind-bare-reply.ts'
import { numericAnswerOf } from '../../spoken-turns/numeric-answer.ts'
import { isClosing } from '../../spoken-turns/passing-words.ts'
import { taskPhraseOf } from '../../spoken-turns/task-phrase.ts'
import { isCorrectionTurn, isDoInsist, proposalIn, refersBack } from '../../spoken-turns/turn-kinds.ts'
import { isUnfinishedUtterance } from '../../spoken-turns/unfinished.ts'
import type { Line } from '../line.ts'
import type { AsksServices } from '../parts/asks.ts'
import { excerpt } from '../state/masked.ts'
import type { AskHistory } from './ask-history.ts'
import type { TaskState } from './task-state.ts'
import { isActionShapedAsk, isDeliverableAsk, isShowMeFollowUp, standsForEarlierAsk } from './turn-shapes.ts'

const DECLINED_LINE = 'Okay, I’ll leave it there.'
const STALE_LINE = 'That offer is no longer pending. Tell me what you’d like to do next.'

/** "say" means that the voice must answer in words, and has been told how. */
type Screening = 'none' | 'handled' | 'say'

type ScreenedLine = Pick<
  Line,
  'pttMode' | 'owner' | 'channel' | 'slot' | 'turns' | 'goal' | 'input' | 'output' | 'interrupt'
>

interface TurnScreenDeps extends Pick<AsksServices, 'offers' | 'questionOpen' | 'concernsTasks'> {
  history: AskHistory
  task: TaskState
}

/** Takes the user's turns that must not be left to the voice model: replies to offers, bare replies and insistences. */
export class TurnScreen {
  readonly #line: ScreenedLine
  readonly #deps: TurnScreenDeps
  #previousUserText = ''

  constructor(line: ScreenedLine, deps: TurnScreenDeps) {
    this.#line = line
    this.#deps = deps
  }

  /** Makes the text the words of turn `seq`. */
  land(text: string, seq: number): void {
    const { turns, goal } = this.#line
    const before = turns.last
    const line = goal.lastAssistantTurn()
    // The line answers the turn before only if it is not older and proposes nothing. With that
    // turn at 1000, a plain line at 1500 answers it, but one at 900 belongs to something earlier.
    // A proposal keeps the ask open, since the new words may be a reply to it.
    const isAnswered = before && line && line.at >= before.at && !proposalIn(line.text)
    const standsAlone = isActionShapedAsk(text) && !isCorrectionTurn(text) && !refersBack(text)
    // An unfinished turn is not replaced, because the new words may be the rest of it.
    const isReplaced = before && standsAlone && !isUnfinishedUtterance(before.text)
    // Left open, the ask before would make a short new ask read as its correction.
    if ((isAnswered || isReplaced) && !this.#deps.task.active) {
      goal.consume(before.commitSeq)
      goal.noteTaskEnded()
    }
    turns.land(text, seq)
    goal.record(text, seq)
  }

  /** Screens the newest turn, which is turn `seq`. */
  screen(text: string, seq: number): Screening {
    const previousUserTurn = this.#previousUserText
    // Stored before any early return, so that the next turn is bound against its real predecessor
    // even when this one was handled or answered a question.
    this.#previousUserText = text
    // "Yes", "do it" and "the other one" then answer the question.
    if (this.#deps.questionOpen()) return 'none'
    if (this.#handleExplanationReply(text)) return 'handled'
    const bound = this.#bindHeard(text, previousUserTurn)
    if (bound === 'handled') return bound
    this.#noteUserAsk(text, seq)
    // After "say" the voice has its instruction already, so an earlier ask must not be dispatched
    // as well.
    return bound === 'none' && this.#dispatchShowMe(text) ? 'handled' : bound
  }

  #handleExplanationReply(text: string): boolean {
    const { offers, task, concernsTasks } = this.#deps
    const line = this.#line
    // The question of a background task was read out after the offer.
    if (task.active || concernsTasks(text)) return false
    // Read before the reply is taken, so that the notice names the offer as it stood when the user
    // spoke.
    const offerKind = offers.pendingKind() ?? 'explain'
    // Any wording of an insistence is passed on as "do it", unless the offer has a "here" choice
    // and the words pick it.
    const insists = isDoInsist(text) && !(offers.offersHere() && isHereReply(text))
    const reply = offers.reply(insists ? 'do it' : text)
    if (!reply) {
      // The model has yet to read words such as "fine", and "one moment" leaves the offer open.
      if (plainReply(text) !== 'wait' && !isClosing(text, false)) offers.supersede()
      return false
    }
    line.owner.notify('onOfferReply', { kind: reply.kind, offerKind })
    line.goal.consume(line.turns.commitSeq)
    // The override's result decides whether the turn is handled; on false, screening goes on to
    // the bare reply.
    if (reply.ask) return line.output.fireDenialOverride(reply.ask, '', 'transcript')

    // Spending the turn makes a later start, nudge or explain call of the model for it end as a
    // noop.
    task.spendTurn(line.turns.commitSeq)
    line.slot.actionTaken = true
    // The interrupt comes before the fixed line, or it would fall on that line too.
    line.interrupt({ hard: true, reason: 'explanation offer reply handled' })
    line.output.speak(reply.kind === 'declined' ? DECLINED_LINE : STALE_LINE)
    return true
  }

  #bindHeard(text: string, previousUserTurn: string): Screening {
    const { channel, goal, input, output } = this.#line
    // The current words are not in the history yet, as they are noted only after the binding.
    const lastAsk = this.#deps.history.lastAskBefore(text)
    const lastLine = goal.lastAssistantTurn()
    const binding = bindBareReply(text, {
      lastAsk: lastAsk.text,
      lastAskAt: lastAsk.at,
      lastJarnLine: lastLine?.text,
      lastJarnAt: lastLine?.at,
      lastAnswerValue: lastLine && numericAnswerOf(lastLine.text),
      previousUserTurn,
      taskRunning: this.#deps.task.active,
    })
    const log = (outcome: string) =>
      console.log(`[jarn-realtime] bare reply "${excerpt(text, 60)}" → ${outcome}`)

    switch (binding.kind) {
      case 'wait':
      case 'ack':
        log(`${binding.kind}: ${binding.reason} (no reply follows)`)
        this.#leaveUnanswered(binding.kind)
        return 'handled'
      case 'say': {
        log(`answered in words: ${binding.reason}`)
        const hint = `[reply] ${binding.instruction} Answer in words; do not call start_task or web search for this turn.`
        // The hint goes out before the caller sends or requests anything for this turn, so the
        // reply is made with it in view.
        channel.send(textItemEvent('user', hint))
        return 'say'
      }
      case 'ask':
        // Left to the later show-me step, which takes the insisted ask from the history instead of
        // this binding.
        if (binding.binds === 'lastAsk' && isDoInsist(text)) return 'none'
        log(`task: "${excerpt(binding.ask, 80)}" (${binding.reason})`)
        // If the override does not fire, the turn goes back to the model instead of being lost.
        if (!output.fireDenialOverride(binding.ask, '', 'do-insist')) return 'none'
        input.clearTranscriptGate('bare reply bound to a task')
        return 'handled'
      case 'none':
        return 'none'
    }
  }

  #leaveUnanswered(kind: 'wait' | 'ack'): void {
    const line = this.#line
    const reason = kind === 'wait' ? 'unfinished' : 'not-a-turn'
    line.turns.thinkingAbout = ''
    line.input.clearTranscriptGate(`bare reply: ${kind}`)
    // On a hands-free line the service has begun its reply without being asked.
    if (!line.pttMode && line.slot.active?.kind === 'reply') line.interrupt({ reason: `bare reply: ${kind}` })
    // While capturing, the user is speaking again, and an end notice would close the newer
    // capture.
    if (!line.input.capturing) line.owner.notify('onCaptureEnd', { committed: false, reason })
    interactionEnd(reason)
  }

  #noteUserAsk(text: string, seq: number): void {
    const { history, task } = this.#deps
    // The ask that it insists on is being carried out.
    const ask = task.active && standsForEarlierAsk(text) ? undefined : history.note(text)
    // An ask without a task phrase is armed in full. Null disarms the override, so that an earlier
    // ask cannot fire for this turn.
    this.#line.output.armOverride(
      ask ? { ask: taskPhraseOf(ask) || ask, seq, deliverable: isDeliverableAsk(ask) } : null,
    )
  }

  #dispatchShowMe(text: string): boolean {
    const { history, task } = this.#deps
    const ask = !task.active && standsForEarlierAsk(text) && history.insistedAsk()
    if (!ask) return false
    console.log(
      `[jarn-realtime] "${excerpt(text, 40)}" insists on the previous ask → task: "${excerpt(ask, 80)}"`,
    )
    return this.#line.output.fireDenialOverride(ask, '', isShowMeFollowUp(text) ? 'show-me' : 'do-insist')
  }
}
