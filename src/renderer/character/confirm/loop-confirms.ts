import { CONFIRM_TIMEOUT_MS, type ConfirmCard } from '../../../shared/loop/events.ts'
import { itemsPreview } from '../../../shared/loop/wording/confirm/items.ts'
import { spokenConfirm } from '../../../shared/loop/wording/confirm/spoken.ts'
import { askedBy } from '../../../shared/replies/asked-by.ts'
import { toPlainText } from '../../../shared/speech/plain-text.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { ControllerBridge } from '../task/neighbours.ts'
import type { HeldQuestions } from '../task/questions/held-questions.ts'
import { confirmCard, confirmDetailOf, LOOP_CONFIRM_CHOICES, SHOW_MORE_CHOICE } from './prompt.ts'

const LOOP_CONFIRM_HOLD_MS = CONFIRM_TIMEOUT_MS

/** What can't be taken back needs a plain yes. */
const LASTING_EFFECTS: readonly string[] = ['delete', 'money', 'publish']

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

  /** `start` is the first item of the page. `note` is shown ahead of the question. */
  present(card: ConfirmCard, { start = 0, note = '' } = {}): void {
    const { question, spoken, choices, next } = confirmCard(card, start)
    const detail = confirmDetailOf(card)
    // The island lists the items itself.
    if (card.items && detail.body === itemsPreview(card.items)) detail.body = undefined
    // The island shows the summary in place of the question.
    if (start > 0) detail.summary = question
    if (note) {
      detail.note = toPlainText(note)
      detail.summary = `${detail.note} ${detail.summary}`
    }
    const forget = () => {
      if (this.#shownId === card.confirm_id) this.#shownId = null
    }
    this.#deps.questions.drop()
    this.#shownId = card.confirm_id
    this.#deps.questions.presentHeldQuestion({
      question,
      // The user has just asked about the card, and knows what it would send.
      spoken: note && card.question && !card.spaced_paths ? question : spoken,
      caption: card.spaced_paths && spoken,
      choices,
      holdMs: LOOP_CONFIRM_HOLD_MS,
      confirm: detail,
      asked: { choices: LOOP_CONFIRM_CHOICES, verbs: askedBy(confirmCard(card).question).verbs },
      plainYes: LASTING_EFFECTS.includes(card.effect) ? 'alone' : undefined,
      readAs: card.items?.length && !card.question ? spokenConfirm(card) : question,
      onDropped: forget,
      onReply: (reply, source, choice) => {
        forget()
        if (choice === SHOW_MORE_CHOICE) this.present(card, { start: next ?? 0 })
        else if (choice === undefined) this.#deps.onOtherReply(card, reply, source)
        else this.#confirm(card, choice === LOOP_CONFIRM_CHOICES[0])
      },
    })
  }

  /** The loop no longer waits for this card. */
  close(confirmId: string): void {
    if (this.#shownId === confirmId) this.#deps.questions.withdraw()
  }

  #confirm({ ask_id, confirm_id }: ConfirmCard, yes: boolean): void {
    withoutWaiting(() => this.#deps.loop.confirm({ ask_id, confirm_id, yes }))
  }
}
