import type { GuideController } from '../controller/guide-controller.ts'

/** "spoken-answer" is speech from a capture that was opened for the question on show. */
export type InputKind = 'typed' | 'spoken' | 'spoken-answer'

/** Returns true when it took the text as its reply. */
type Claim = (text: string, source: 'voice' | 'typed') => boolean

/** Who gets the user's words as a reply, first to last: what is on show, and then what Jarn has asked last. */
const CLAIMANTS = ['write-card', 'held-question', 'parked-ask', 'standing-offer', 'task-question'] as const

type Claimant = (typeof CLAIMANTS)[number]

function answerOffer(controller: GuideController, text: string, source: string): boolean {
  const reply = controller.offers.takeReply(text, source)
  // A yes that comes too late is left to the loop, which knows the conversation.
  if (!reply || reply.kind === 'stale') return false
  if (reply.ask) void controller.start(reply.ask, { source })
  else controller.session.endGuideSession()
  return true
}

export class ReplyClaims {
  readonly #claims: Map<Claimant, Claim>

  constructor(controller: GuideController) {
    this.#claims = new Map<Claimant, Claim>([
      ['held-question', (text, source) => controller.questions.answer(text, source)],
      ['standing-offer', (text, source) => answerOffer(controller, text, source)],
    ])
  }

  /** Fills a place in the table. Returns a function that empties it again. */
  register(claimant: Claimant, claim: Claim): () => void {
    this.#claims.set(claimant, claim)
    return () => void this.#claims.delete(claimant)
  }

  /** Returns true when a claimant took the text. */
  offer(text: string, input: InputKind): boolean {
    const source = input === 'typed' ? 'typed' : 'voice'
    // Words that the user had begun before the question came up do not answer it.
    const mayAnswer = (name: Claimant) => name !== 'held-question' || input !== 'spoken'
    return CLAIMANTS.some((name) => mayAnswer(name) && this.#claims.get(name)?.(text, source))
  }
}
