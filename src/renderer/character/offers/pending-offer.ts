import { askedBy } from '../../../shared/replies/asked-by.ts'
import { replyInEnglish } from '../../../shared/replies/other-languages.ts'
import { plainReply } from '../../../shared/replies/plain-reply.ts'
import { isThanks } from '../../../shared/replies/small-talk.ts'

const OFFER_WINDOW_MS = 120_000
/** An ask can name the files that it is about. */
export const OFFER_ASK_MAX = 500

const NO_RUNS_HERE = /^(?:no|nope|nah)[\s.!]*$/i
const HERE_REPLY_RE = /^(?:no[\s,]+)?(?:just )?(?:do it |run it )?(?:right )?here(?: please)?[\s.!]*$/i

/** Whether a reply says to run the task here, which declines an offer that was made before the task. */
export const isHereReply = (reply: string): boolean => HERE_REPLY_RE.test(reply.trim())

export interface StandingOffer {
  /** A second offer with the same id is a replay. */
  id: string
  /** What a yes runs. */
  ask: string
  /** The question that Jarn asked. */
  line: string
  createdAt: number
  kind?: 'explain' | 'next-step'
  /** Runs when the user declines an offer that was made before the task. */
  declineAsk?: string
}

export interface OfferReply {
  kind: 'confirmed' | 'declined' | 'stale'
  ask?: string
  /** What the user has accepted, where the ask may say more. */
  own?: string
}

/** Also "open it" and "show me" accept an offer to open or to show something. */
const verbsOf = (line: string) => askedBy(line).verbs.flatMap((verb) => [verb, `${verb} me`])

/** The one offer that a plain yes or no answers. */
export class PendingExplanationOffer {
  #offer: StandingOffer | null = null
  #seenId = ''
  /** Stays set after the offer is gone, so that a late yes is reported as stale and does not become an ask. */
  #hadOffer = false

  set(offer: StandingOffer | null): void {
    if (!offer) this.clear()
    else if (offer.id !== this.#seenId) {
      this.#seenId = offer.id
      this.#hadOffer = true
      this.#offer = offer.ask.trim() && offer.ask.length <= OFFER_ASK_MAX ? { ...offer } : null
    }
  }

  clear(): void {
    this.#offer = null
  }

  /** Another ask or question owns yes and no from now on. */
  supersede(): void {
    this.#offer = null
    this.#hadOffer = false
  }

  standing(now = Date.now()): StandingOffer | null {
    const age = this.#offer ? now - this.#offer.createdAt : -1
    return age >= 0 && age <= OFFER_WINDOW_MS ? this.#offer : null
  }

  pending(now = Date.now()): boolean {
    return this.standing(now) !== null
  }

  pendingKind(now = Date.now()): StandingOffer['kind'] | null {
    return this.pending(now) ? (this.#offer?.kind ?? 'explain') : null
  }

  offersHere(now = Date.now()): boolean {
    return this.pending(now) && Boolean(this.#offer?.declineAsk)
  }

  /** Returns null when the text is no plain yes or no. The offer then stays until the caller supersedes it. */
  reply(reply: string, now = Date.now()): OfferReply | null {
    if (!this.#hadOffer) return null
    const text = replyInEnglish(reply).trim()
    const offer = this.#offer
    const isPending = this.pending(now)
    const runsHere = offer?.declineAsk && (NO_RUNS_HERE.test(text) || HERE_REPLY_RE.test(text))
    const answer = runsHere ? 'no' : plainReply(reply, verbsOf(offer?.line ?? ''))
    // Thanks are for the answer above the offer.
    if (answer !== 'no' && (answer !== 'yes' || isThanks(text))) return null
    this.#offer = null
    if (runsHere) return { kind: 'declined', ask: offer.declineAsk }
    if (answer === 'no') return { kind: 'declined' }
    if (!offer || !isPending) return { kind: 'stale' }
    if (offer.kind === 'next-step') return { kind: 'confirmed', ask: offer.ask, own: `${offer.line} Yes` }
    return { kind: 'confirmed', ask: `${offer.ask.replace(/[.!?]+$/, '')}. Explain as you go.` }
  }
}
