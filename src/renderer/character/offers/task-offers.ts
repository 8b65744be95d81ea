import { trackTyped } from '../../shared/analytics/track.ts'
import { isExplicitBackgroundDelegation } from '../ask-kinds/background/marker.ts'
import type { CurrentTask } from '../task/current-task.ts'
import type { NextStepOffer } from '../task/guide-state.ts'
import { actionFollowUpOfferFor, type FollowUpOffer } from './action-follow-up.ts'
import { type NextStepRequest, nextStepOfferFor, parseServerNextStep } from './next-step.ts'
import { type OfferReply, PendingExplanationOffer } from './pending-offer.ts'

const DEMO_OFFER_LINE = 'Want me to show you?'

export type DatedOffer = NextStepOffer & { createdAt: number }

/** Set by the background task router while work can be handed to it. */
export interface BackgroundDelegation {
  /** Marks the ask that is about to start as the result of an accepted offer. */
  hintBackgroundTrigger(ask: string): void
  /** Whether the card of a task that asks something is on show. */
  showsQuestion(): boolean
}

/** Makes the one offer that follows an answer or an action, and reads the user's yes or no to it. */
export class TaskOffers {
  readonly pending = new PendingExplanationOffer()
  backgroundDelegation: BackgroundDelegation | null = null
  /** The user declined the last offer, so the next answer makes none. */
  nextStepDeclined = false
  readonly #task: CurrentTask
  #lastNextStepAt = 0
  #backgroundOfferSource = 'next_step_catalog'

  constructor(task: CurrentTask) {
    this.#task = task
  }

  offerNextStep(
    answer: Pick<NextStepRequest, 'answer' | 'route' | 'tools' | 'brief' | 'demoAsk' | 'server'> & {
      silent?: boolean
    },
  ): DatedOffer | null {
    const declinedLast = this.#takeDeclined()
    if (answer.silent) return null
    const canBackground = this.backgroundDelegation !== null
    const offer = this.#hold(
      nextStepOfferFor({ ...answer, ask: this.#task.userAsk, canBackground, declinedLast }),
    )
    if (offer && isExplicitBackgroundDelegation(offer.ask)) {
      const isServers = parseServerNextStep(answer.server)?.ask === offer.ask
      this.#backgroundOfferSource = isServers ? 'next_step_server' : 'next_step_catalog'
      trackTyped('background_offered', {
        source: this.#backgroundOfferSource,
        route: answer.route || 'unknown',
      })
    }
    return offer
  }

  /** Offers to show on the screen what an answer explains. */
  offerDemo(ask: string): DatedOffer {
    const createdAt = Date.now()
    this.pending.set({ id: `${createdAt}:demo:${ask}`, ask, line: DEMO_OFFER_LINE, createdAt })
    return { ask, line: DEMO_OFFER_LINE, createdAt }
  }

  offerActionFollowUp(
    message: string,
    stepTools: readonly string[],
  ): (FollowUpOffer & { offer: DatedOffer }) | null {
    const declinedLast = this.#takeDeclined()
    const followUp = actionFollowUpOfferFor({ declinedLast, ask: this.#task.userAsk, message, stepTools })
    const offer = this.#hold(followUp?.offer ?? null)
    return followUp && offer && { offer, chips: followUp.chips }
  }

  /** Offers the next step of a finished coding-agent session. Returns false while something else owns a yes. */
  offerSessionNext({ label, ask }: { label: string; ask: string }): boolean {
    const asksElsewhere = this.backgroundDelegation?.showsQuestion()
    if (this.#task.getState().active || this.pending.pending() || asksElsewhere) return false
    const nextStep = this.#hold({ ask, line: label })
    if (nextStep) this.#task.setState({ nextStep })
    return nextStep !== null
  }

  clearSessionNext(ask: string): void {
    if (this.#task.getState().nextStep?.ask === ask) this.dropNextStep()
  }

  dropNextStep(): void {
    this.pending.supersede()
    // A change of the state would mean that something else is on show.
    if (this.#task.getState().nextStep) this.#task.setState({ nextStep: undefined })
  }

  /** Returns null when the text does not answer a standing offer. It is then a new ask, which ends the offer. */
  takeReply(text: string, lane: string): OfferReply | null {
    const reply = this.pending.reply(text)
    if (!reply) {
      this.pending.supersede()
      return null
    }
    this.nextStepDeclined = reply.kind === 'declined'
    this.noteBackgroundOfferReply(reply.kind, reply.ask, lane)
    this.dropNextStep()
    return reply
  }

  noteBackgroundOfferReply(kind: OfferReply['kind'], offeredAsk: string | undefined, lane: string): void {
    const ask = (offeredAsk ?? this.#task.getState().nextStep?.ask ?? '').trim()
    if (!ask || !isExplicitBackgroundDelegation(ask)) return
    const answer = { confirmed: 'accepted', declined: 'declined', stale: 'expired' }[kind]
    trackTyped('background_offer_answered', { source: this.#backgroundOfferSource, answer, lane })
    if (kind === 'confirmed') this.backgroundDelegation?.hintBackgroundTrigger(ask)
  }

  #takeDeclined(): boolean {
    const declined = this.nextStepDeclined
    this.nextStepDeclined = false
    return declined
  }

  #hold(offer: NextStepOffer | null): DatedOffer | null {
    if (!offer) return null
    // The time is part of the offer's id, so two offers must not share one.
    const createdAt = Math.max(Date.now(), this.#lastNextStepAt + 1)
    this.#lastNextStepAt = createdAt
    this.pending.set({ ...offer, id: `${createdAt}:next:${offer.ask}`, createdAt, kind: 'next-step' })
    return this.pending.pending(createdAt) ? { ...offer, createdAt } : null
  }
}
