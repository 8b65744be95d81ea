import type { LoopOutcome } from '../../../shared/loop/outcome.ts'
import { isActingTool } from '../../../shared/loop/steps.ts'
import { choiceIndexOf, choiceLabelOf } from '../../../shared/replies/choices.ts'
import { replyInEnglish } from '../../../shared/replies/other-languages.ts'
import { plainReply } from '../../../shared/replies/plain-reply.ts'

const LOOP_OFFER_MS = 5 * 60_000

const CLARIFY_MODES: readonly string[] = ['answer', 'explain', 'clarify']

const normalize = (text: string) =>
  replyInEnglish(text)
    .trim()
    .toLowerCase()
    .replace(/[.!?]+$/, '')
    .replace(/\s+/g, ' ')
    .trim()

/**
 * Whether a longer reply begins with a refusal, as "don't send it, tell Mara instead". Its card must not come back,
 * whatever the rest asks for.
 */
export function refusesFirst(reply: string): boolean {
  const [first = '', ...rest] = reply.split(/[,.;!…—]/)
  // The comma tells that this is not the whole reply: "N. Berg" refuses nothing.
  return rest.length > 0 && !reply.trim().endsWith('?') && plainReply(`${first},`) === 'no'
}

/** Whether an ask that was made while a card was open only asked about that card. */
export function isClarifyingConfirmFollowUp(
  outcome: LoopOutcome | undefined,
  toolsSeen: readonly string[] = [],
): boolean {
  if (outcome?.status !== 'done') return false
  if (outcome.clarifying !== undefined) return outcome.clarifying
  const { mode } = outcome
  if (mode && !CLARIFY_MODES.includes(mode)) return false
  const tools = [...outcome.steps.map(({ tool }) => tool), ...toolsSeen]
  if (tools.length > 0) return !tools.some(isActingTool)
  return outcome.done_basis === 'answer' || Boolean(mode)
}

/** The choices that a finished loop ask left open. */
export interface ChoiceOffer {
  askId: string
  choices: readonly string[]
  /** The offer below the answer, such as "Want the main sights?". */
  line?: string
  at: number
}

/** Returns the offer's ask id when the reply picks one of its choices, else an empty string. */
export function loopOfferFollowed(reply: string, offer: ChoiceOffer | null, now: number): string {
  if (!offer || now - offer.at > LOOP_OFFER_MS) return ''
  const text = normalize(choiceLabelOf(reply))
  if (!text) return ''
  const picks =
    offer.choices.some((choice) => normalize(choiceLabelOf(choice)) === text) ||
    choiceIndexOf(text, offer.choices.length) >= 0
  return picks ? offer.askId : ''
}
