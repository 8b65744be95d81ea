import { foldCorrection } from '../../../shared/asks/corrections/fold.ts'
import { CORRECTION_LEAD_RE, stripCorrectionLead } from '../../../shared/asks/corrections/leads.ts'
import type { CorrectionOptions } from '../../../shared/asks/corrections/replace-object.ts'
import { namesItsRole, roleSwap } from '../../../shared/asks/corrections/role-swap.ts'
import { imperativeOf, stripTrail } from '../../../shared/asks/imperative.ts'
import { classifyOfferRisk } from '../../../shared/asks/offer-risk.ts'
import { offerTaskOf } from '../../../shared/asks/offer-task.ts'
import { hasVerbHead } from '../../../shared/asks/verbs.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { CANCEL_RE, isBareAssent, isDoInsist, isRemark, refersBack, voiceTidy } from './turn-kinds.ts'

export type Resolution =
  | { kind: 'none' | 'ack'; reason: string }
  | { kind: 'ask'; reason: string; ask: string; binds: 'offer' | 'goal'; confirm?: true }

/** What became of a goal. It is empty while no task or answer has taken the goal. */
export interface GoalOutcome {
  status?: 'started' | 'ended'
}

const CLAUSE_RE = phrase`
  ^(?:I|we|you|he|she|they|let|is|are|do|does|did|can|could|will|would|should|also|one more thing|another thing|
  (?:it|that|this|there|everything)(?:'s|'ll| (?:is|was|will|looks|works|worked|did|does)))\b|[.!?;] \w`

/** "My boss wants it" and "Anna has it" tell something of the goal, and name no other object for it. */
const STATEMENT_RE = phrase`
  ^(?:\S+ ){1,4}(?:has|have|had|is|are|was|were|isn't|aren't|wasn't|wants?|wanted|needs?|needed|likes?|liked|uses?|used|keeps?|
  kept|does|doesn't|did|didn't|says?|said|told|asked|sent|got|took|will|won't|can|can't|could|would|should|might|must|already|
  still)\b|^(?:\S+ ){0,3}\S+'(?:s|re|ll|ve|d) (?:got|been|going|already|still|not|\S+(?:ing|ed))\b`

/** "No, play it on Spotify" and "no, we need it" say nothing without the turns before them. */
function needsEarlierTurns(turn: string, folded: string): boolean {
  const rest = stripTrail(stripCorrectionLead(turn))
  if (CLAUSE_RE.test(rest) || STATEMENT_RE.test(rest) || isRemark(rest)) return true
  return hasVerbHead(imperativeOf(rest)) && refersBack(folded)
}

/** "Actually, add a note" after "play some jazz" is a new ask. Folded together, they would play the music again. */
function isNewAsk(goal: string, turn: string, folded: string): boolean {
  const command = imperativeOf(goal)
  return (
    hasVerbHead(imperativeOf(stripCorrectionLead(turn))) && folded !== command && folded.includes(command)
  )
}

function correctedGoal(goal: string, turn: string, options: CorrectionOptions): string | null {
  if (CORRECTION_LEAD_RE.test(turn)) return foldCorrection(goal, stripCorrectionLead(turn), options)
  const words = stripTrail(turn)
  return namesItsRole(words) ? roleSwap(goal, words) : null
}

/** Binds a correction, an assent or an insistence to the goal or to a standing offer. */
export function resolveCorrection(
  goal: string | undefined,
  latest: string,
  offers: readonly string[],
  outcome: GoalOutcome,
  options: CorrectionOptions = {},
): Resolution {
  const turn = voiceTidy(latest)
  if (CANCEL_RE.test(turn) && !CORRECTION_LEAD_RE.test(turn))
    return { kind: 'none', reason: 'a cancellation' }

  const insists = isDoInsist(latest)
  const assents = isBareAssent(latest)
  const offered = insists || assents ? offers.map(offerTaskOf).findLast(Boolean) : undefined
  if (offered) return { kind: 'ask', reason: 'accepts the standing offer', ask: offered, binds: 'offer' }
  if (assents) {
    const answersQuestion = offers.some((offer) => offer.includes('?'))
    return outcome.status && !answersQuestion
      ? { kind: 'ack', reason: 'an assent with nothing offered' }
      : { kind: 'none', reason: 'an assent that only the model can place' }
  }
  if (!goal) return { kind: 'none', reason: 'no goal to bind to' }
  const complains = CORRECTION_LEAD_RE.test(turn)
  if (insists && !complains && outcome.status === 'started')
    return { kind: 'ack', reason: 'the goal is already being done' }

  const ask = insists ? imperativeOf(goal) : correctedGoal(goal, turn, options)
  if (!ask) return { kind: 'none', reason: 'not a correction' }
  if (!insists && needsEarlierTurns(turn, ask))
    return { kind: 'none', reason: 'a correction that only the model can place' }
  if (!insists && isNewAsk(goal, turn, ask)) return { kind: 'none', reason: 'an ask of its own' }
  // The goal has run once already, and a second send or delete can't be taken back.
  const confirm = outcome.status !== undefined && classifyOfferRisk(ask).risk !== 'safe'
  const reason = insists ? 'insists on the goal' : 'corrects the goal'
  return { kind: 'ask', reason, ask, binds: 'goal', ...(confirm && { confirm }) }
}
