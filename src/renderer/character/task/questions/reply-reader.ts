import type { ReplyRequest } from '../../../../shared/backend/protocol/reply.ts'
import { choiceNamed } from '../../../../shared/replies/choices.ts'
import { type AskedQuestion, plainReply } from '../../../../shared/replies/plain-reply.ts'
import { NEEDS_A_MOMENT } from '../../../../shared/replies/read-choices.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { type EdgeBridge, postEdge } from '../../../shared/backend/bridge-calls.ts'
import { networkState } from '../../../shared/backend/network-state.ts'

/** The user waits for a reading. */
const READ_WAIT_MS = 2000
/** Others may have written what a question quotes, up to the last quote in it. */
const QUOTED_RE = /["“`].*["”`]/s

/** Resolves to the index of the choice that the words mean, to null for none, and to undefined without an answer. */
export type ReadChoice = (asked: Omit<ReplyRequest, 'mode'>) => Promise<number | null | undefined>

export const withoutQuotes = (question: string) => question.replace(QUOTED_RE, '…')

/** Has the backend read the user's words. */
export function createChoiceReader(route: EdgeBridge): ReadChoice {
  async function ask(asked: Omit<ReplyRequest, 'mode'>, signal: AbortSignal) {
    const question = withoutQuotes(asked.question)
    const response = await postEdge(route, { body: { mode: 'reply', ...asked, question } }, signal)
    const reply = asObject(await response.json())
    if (reply?.success !== true) return undefined
    return typeof reply.choice === 'number' ? reply.choice : null
  }

  return async (asked) => {
    if (!networkState.allowsPaidCall().ok) return undefined
    const stop = new AbortController()
    const choice = await settledWithin(ask(asked, stop.signal), READ_WAIT_MS, undefined)
    stop.abort()
    return choice
  }
}

/** A question of Jarn's with its choices. */
export interface OpenQuestion {
  question: string
  choices: readonly string[]
  /** `choices` are those that a plain yes and a plain no pick. */
  asked?: AskedQuestion
  /**
   * Set when a yes deletes, pays, publishes or runs a command: a reading alone does not approve that. With "first", the
   * words may go on after a plain yes, as in "yes, and run the tests".
   */
  plainYes?: 'alone' | 'first'
}

export type ReplyReading =
  | { kind: 'choice'; choice: string }
  /** The question stays open. */
  | { kind: 'wait' | 'needs-yes' }
  /** The words are about something else. */
  | { kind: 'other' }

const choose = (choice: string | undefined): ReplyReading =>
  choice === undefined ? { kind: 'other' } : { kind: 'choice', choice }

/** Reads the label or number of a choice, and plain words. Returns null when only the model can tell. */
export function readPlainly(said: string, { choices, asked }: OpenQuestion): ReplyReading | null {
  const named = choiceNamed(said, choices)
  if (named !== undefined) return choose(named)
  const meaning = plainReply(said, asked?.verbs)
  if (meaning === 'wait') return { kind: 'wait' }
  const [yes, no] = asked?.choices ?? []
  return meaning && choose(meaning === 'yes' ? yes : no)
}

/** Has the model read words that are not plain. */
export async function readByModel(
  said: string,
  open: OpenQuestion,
  readChoice: ReadChoice,
): Promise<ReplyReading> {
  const { question, choices, asked, plainYes } = open
  const index = await readChoice({ question, choices: [...choices, NEEDS_A_MOMENT], said })
  if (index === choices.length) return { kind: 'wait' }
  const choice = typeof index === 'number' ? choices[index] : undefined
  if (choice === undefined) return { kind: 'other' }
  const isApproval = plainYes !== undefined && choice === asked?.choices?.[0]
  const [first = ''] = said.split(/[\s,.!]+/)
  // The comma tells that this is not the whole reply: "Y mañana" begins with no yes.
  const isBegunPlainly = plainYes === 'first' && plainReply(`${first},`) === 'yes'
  return isApproval && !isBegunPlainly ? { kind: 'needs-yes' } : { kind: 'choice', choice }
}
