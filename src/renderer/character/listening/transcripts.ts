import { isSecretAsk } from '../../../shared/safety/secret-ask.ts'
import { interactionAbandon } from '../../shared/trace/interaction-clock.ts'
import type { AskIntake } from '../intake/ask-intake.ts'
import type { GuideState } from '../task/guide-state.ts'
import type { CaptureLine } from './capture-line.ts'

type Question = GuideState['question']

interface TranscriptsDeps {
  intake: Pick<AskIntake, 'submitAsk' | 'refuseSecret'>
  line: CaptureLine
  heldQuestion(): Question
}

/** The way from a capture's words to the intake: the screening, the review field and the send. */
export class Transcripts {
  readonly #deps: TranscriptsDeps
  #reviewed: string | null = null
  /** The question that the next transcript answers. */
  #answering: Question

  constructor(deps: TranscriptsDeps) {
    this.#deps = deps
  }

  get inReview(): boolean {
    return this.#reviewed !== null
  }

  /** Makes the next transcript the answer to the question on show. Returns false when there is none. */
  answerHeldQuestion(): boolean {
    this.#answering = this.#deps.heldQuestion()
    return this.#answering !== undefined
  }

  /** Shows the words so far, unless they hold a key. */
  showPartial(text: string): void {
    this.#deps.line.showCaption(isSecretAsk(text) ? '' : text)
  }

  /** To be called before a transcript is shown, noted or logged. Returns true when it held a key and was refused. */
  refuseSecret(text: string): boolean {
    if (!isSecretAsk(text)) return false
    this.drop()
    this.#deps.line.clear()
    interactionAbandon('secret')
    return this.#deps.intake.refuseSecret(text, 'voice')
  }

  review(text: string): void {
    this.#reviewed = text
    this.#deps.line.showReview(text)
  }

  /** Sends the review field's text; without one, the transcript as it was heard. */
  sendReviewed(edited?: string): void {
    const heard = this.#reviewed ?? undefined
    const text = edited ?? heard
    if (text === undefined) return
    // The field belongs to whatever question is on show now.
    this.answerHeldQuestion()
    this.send(text, edited === undefined ? undefined : heard)
  }

  send(text: string, heard?: string): void {
    // A yes that was spoken to one question must not approve the one that has replaced it meanwhile.
    const answering = this.#answering !== undefined && this.#answering === this.#deps.heldQuestion()
    this.drop()
    this.#deps.intake.submitAsk(text, { heard, answering })
  }

  drop(): void {
    this.#reviewed = null
    this.#answering = undefined
  }
}
