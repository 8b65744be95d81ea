import { CONFIRM_TIMEOUT_MS, type ConfirmCard } from '../../../shared/loop/events.ts'
import { itemsPreview } from '../../../shared/loop/wording/confirm/items.ts'
import { askedBy } from '../../../shared/replies/asked-by.ts'
import { type AskedQuestion, readReply } from '../../../shared/replies/read-reply.ts'
import { toPlainText } from '../../../shared/speech/plain-text.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { ControllerBridge } from '../task/neighbours.ts'
import type { HeldQuestions } from '../task/questions/held-questions.ts'
import { confirmCard, confirmDetailOf, LOOP_CONFIRM_CHOICES } from './prompt.ts'
import { isShowMoreReply } from './replies.ts'

const LOOP_CONFIRM_HOLD_MS = CONFIRM_TIMEOUT_MS

const questionOf = (card: ConfirmCard): AskedQuestion => ({
  choices: LOOP_CONFIRM_CHOICES,
  ...askedBy(confirmCard(card).question),
})

interface LoopConfirmsDeps {
  questions: HeldQuestions
  loop: Pick<ControllerBridge['loop'], 'confirm'>
  /** Receives a reply that is neither yes, no nor a request for more items. */
  onOtherReply(card: ConfirmCard, reply: string, source: string): void
}

/** Shows the loop's confirm cards as held questions and sends the user's verdict back. */
export class LoopConfirms {
  readonly #deps: LoopConfirmsDeps
  #shownId: string | null = null

  constructor(deps: LoopConfirmsDeps) {
    this.#deps = deps
  }

  /** `start` is the first item of the page. `note` is shown ahead of the question. A silent card is not spoken. */
  present(card: ConfirmCard, { start = 0, note = '', silent = false } = {}): void {
    const { question, spoken, choices, next } = confirmCard(card, start)
    const detail = confirmDetailOf(card)
    // The island lists the items itself.
    if (card.items && detail.body === itemsPreview(card.items)) detail.body = undefined
    // The island shows the summary in place of the question.
    if (start > 0) detail.summary = question
    if (note) detail.summary = `${toPlainText(note)} ${detail.summary}`
    const forget = () => {
      if (this.#shownId === card.confirm_id) this.#shownId = null
    }
    this.#deps.questions.drop()
    this.#shownId = card.confirm_id
    this.#deps.questions.presentHeldQuestion({
      question,
      // The user has just asked about the card, and knows what it would send.
      spoken: silent ? '' : note && card.question ? question : spoken,
      choices,
      holdMs: LOOP_CONFIRM_HOLD_MS,
      confirm: detail,
      asked: questionOf(card),
      onDropped: forget,
      onReply: (reply, source) => {
        forget()
        if (readReply(reply) === 'wait') this.present(card, { start, silent: true })
        else if (!this.#takeLoopConfirmReply(card, reply, next)) this.#deps.onOtherReply(card, reply, source)
      },
    })
  }

  /** The loop no longer waits for this card. */
  close(confirmId: string): void {
    if (this.#shownId === confirmId) this.#deps.questions.withdraw()
  }

  #takeLoopConfirmReply(card: ConfirmCard, reply: string, next: number | null): boolean {
    if (card.items?.length && isShowMoreReply(reply)) {
      this.present(card, { start: next ?? 0 })
      return true
    }
    const answer = readReply(reply, questionOf(card))
    if (answer === 'other') return false
    const verdict = { ask_id: card.ask_id, confirm_id: card.confirm_id, yes: answer === 'yes' }
    withoutWaiting(() => this.#deps.loop.confirm(verdict))
    return true
  }
}
