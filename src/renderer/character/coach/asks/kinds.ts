/*
 * Sorts an ask by its wording: whether it is about setting something up, whether the user wants to
 * be led through a task, and whether it needs a route at all. The patterns that rule coaching out
 * outweigh the one that calls for it.
 */
import { stripLeadFiller } from '../../../../shared/asks/lead-ins.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const TOUR_RE = phrase`\b(?:tour|show me around|walk me around|lay of the land)\b`
const SETUP_RE = phrase`\b(?:install(?:ing)?|set(?:ting)? ?up|set(?:ting)? \S+ up|configur(?:e|ing)|get(?:ting)? started|start(?:ing)? (?:with|using))\b`
const POLITE_LEAD_RE = phrase`^(?:can|could|would) you (?:please )?(?:just )?`
const RESEARCH = phrase`(?:research|investigate|compare|summari[sz]e|write|draft)\b`
const RESEARCH_RE = phrase`^(?:use\b.*\b)?${RESEARCH}`
/**
 * A closing "for me" hands the work over, as in "export this for me", unless a "how" stands before
 * it.
 */
const COACH_DO_FRAME_RE = phrase`^(?:just do|do (?:it|this|that)|go ahead and|I (?:want|need) you to (?!show|teach|walk|guide|coach))|(?<!how .*) for me$`
const COACH_REPORT_RE = phrase`\b(?:write|give me|make|prepare) (?:me )?an? (?:\w+ )?(?:report|summary|overview)\b`
const COACH_CONCEPT_RE = phrase`\bhow (?:does|do|did) (?!I\b|we\b|you\b).{1,60} work\b|\bwhat(?:'s| is) the difference\b`
const COACH_STRONG_RE = phrase`
  \b(?:(?:walk|guide|talk|take|coach) me through|(?:show|teach) me how|coach me|step[ -]by[ -]step|how (?:do|can|would|should) I|how to)\b`

/**
 * Punctuation ends the clause only before a space or the end, so "node.js" and "10:30" stay whole.
 */
const coachLeadClause = (ask: string) =>
  stripLeadFiller(ask)
    .split(/[,;:.!?](?: |$)/, 1)[0]!
    .trim()

const isDelegatedResearchAsk = (ask: string) =>
  RESEARCH_RE.test(coachLeadClause(ask).replace(POLITE_LEAD_RE, ''))

export const isSetupAsk = (ask: string): boolean => SETUP_RE.test(ask)

/** Whether the user asks to be led through a task. */
export function isCoachAsk(ask: string): boolean {
  // These win over coaching words later in the ask: "compare the two plans, step by step" is
  // research, since its first clause opens with "compare".
  if (TOUR_RE.test(ask) || isDelegatedResearchAsk(ask) || COACH_DO_FRAME_RE.test(coachLeadClause(ask)))
    return false
  return !COACH_REPORT_RE.test(ask) && !COACH_CONCEPT_RE.test(ask) && COACH_STRONG_RE.test(ask)
}

/** An ask such as "where is the export button" needs one step and no route. */
export const coachAskSkipsRoutePlan = (ask: string): boolean => !isCoachAsk(ask) && !isSetupAsk(ask)
