import type { GuideController } from '../controller/guide-controller.ts'

/** "spoken-answer" is speech from a capture that was opened for the question on show. */
export type InputKind = 'typed' | 'spoken' | 'spoken-answer'

/** Returns true when it took the text as its reply. */
type Claim = (text: string, source: 'voice' | 'typed') => boolean

/**
 * Who gets a yes that arrives as an ask, strongest first. A reply made on the island's question view goes straight
 * to that question. Confirm cards are held questions, so words typed into the ask field never approve one.
 */
const CLAIMANTS = [
  { name: 'write-card', inputs: ['spoken', 'spoken-answer'] },
  { name: 'held-question', inputs: ['spoken-answer'] },
  { name: 'task-question', inputs: ['typed', 'spoken'] },
  { name: 'parked-ask', inputs: ['typed', 'spoken', 'spoken-answer'] },
  { name: 'standing-offer', inputs: ['typed'] },
  { name: 'task-command', inputs: ['typed'] },
] as const satisfies readonly { name: string; inputs: readonly InputKind[] }[]

type Claimant = (typeof CLAIMANTS)[number]['name']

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
    return CLAIMANTS.some(
      ({ name, inputs }) => inputs.some((kind) => kind === input) && this.#claims.get(name)?.(text, source),
    )
  }
}
