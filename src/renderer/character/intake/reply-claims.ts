import { plainReply } from '../../../shared/replies/plain-reply.ts'
import type { GuideController } from '../controller/guide-controller.ts'
import { noteTaker } from '../diagnostics/note-taker.ts'
import { isClosing, isForLaterLine } from '../spoken-turns/passing-words.ts'
import { readByModel } from '../task/questions/reply-reader.ts'

/** "spoken-answer" is speech from a capture that was opened for the question on show. */
export type InputKind = 'typed' | 'spoken' | 'spoken-answer'

/** Whether it took the text as its reply. Only the model can tell when the words are not plain. */
type Taken = boolean | Promise<boolean>
/** A question stays open when the text is meant for what Jarn has said since. An offer doesn't look at that. */
type Claim = (text: string, source: 'voice' | 'typed', isForLater: boolean) => Taken

/**
 * Who gets the user's words as a reply, first to last: what is on show, and then what Jarn has asked last. A task's question
 * that is on show or was read out comes before the offers, which are older.
 */
const CLAIMANTS = [
  'write-card',
  'held-question',
  'latest-question',
  'parked-ask',
  'standing-offer',
  'task-question',
] as const

type Claimant = (typeof CLAIMANTS)[number]

const YES_NO = ['Yes', 'No']

/**
 * Hands a reply to the offer that `question` returns, if one is open. The model first reads words that ask for nothing by
 * themselves, such as "fine" and "I'm good": no new ask waits for it. The planner gets all others at once.
 */
export function readOfferReply(
  text: string,
  { readChoice }: Pick<GuideController, 'readChoice'>,
  question: () => string | undefined,
  settle: (reply: string) => boolean,
): Taken {
  const asked = question()
  const plain = plainReply(text)
  // The offer stays open.
  if (asked && plain === 'wait') return true
  if (!asked || plain || !isClosing(text, false)) return settle(text)
  return readByModel(text, { question: asked, choices: YES_NO }, readChoice).then(
    (reading) => question() === asked && settle(reading.kind === 'choice' ? reading.choice : text),
  )
}

function answerOffer(controller: GuideController, text: string, source: string): boolean {
  const reply = controller.offers.takeReply(text, source)
  // A yes that comes too late is left to the loop, which knows the conversation.
  if (!reply || reply.kind === 'stale') return false
  if (reply.ask) {
    controller.ownWords.note(reply.ask, reply.own)
    void controller.start(reply.ask, { source })
  } else controller.session.endGuideSession()
  return true
}

export class ReplyClaims {
  readonly #questions: GuideController['questions']
  readonly #claims: Map<Claimant, Claim>

  constructor(controller: GuideController) {
    const { questions } = controller
    this.#questions = questions
    this.#claims = new Map<Claimant, Claim>([
      [
        'held-question',
        (text, source, isForLater) => (isForLater ? questions.askAgain() : questions.answer(text, source)),
      ],
      [
        'standing-offer',
        (text, source) =>
          readOfferReply(
            text,
            controller,
            () => controller.offers.pending.standing()?.line,
            (reply) => answerOffer(controller, reply, source),
          ),
      ],
    ])
  }

  /** Fills a place in the table. Returns a function that empties it again. */
  register(claimant: Claimant, claim: Claim): () => void {
    this.#claims.set(claimant, claim)
    return () => void this.#claims.delete(claimant)
  }

  /** Whether a claimant took the text. */
  offer(text: string, input: InputKind): Taken {
    // Words that the user had begun before the question came up do not answer it.
    const names = CLAIMANTS.filter((name) => name !== 'held-question' || input !== 'spoken')
    // What is typed below a question answers it.
    const isForLater = isForLaterLine(text, this.#questions) && input !== 'typed'
    return this.#offerTo(names, text, input === 'typed' ? 'typed' : 'voice', isForLater)
  }

  #offerTo([name, ...others]: Claimant[], ...reply: Parameters<Claim>): Taken {
    if (!name) return false
    const goOn = (isTaken: boolean) => {
      if (isTaken) noteTaker(name)
      return isTaken || this.#offerTo(others, ...reply)
    }
    const taken = this.#claims.get(name)?.(...reply) ?? false
    return typeof taken === 'boolean' ? goOn(taken) : taken.then(goOn)
  }
}
