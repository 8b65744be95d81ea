import type { CoarseLocation } from '../../../../shared/backend/protocol/lookups.ts'
import {
  emptyInterpretation,
  type WirePlan,
  wirePlan,
  wireStep,
} from '../../../../shared/loop/plan/wire-plan.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { asksLocalWeather, parseInstantWebFact } from '../../situation/web-asks/facts.ts'
import { buildPublicWebSearchQuery, matchPublicWebResearchAsk } from '../../situation/web-asks/research.ts'

export interface WebSearchDeps {
  now(): number
  /** The place that "the weather" means. */
  weatherPlace?(): Promise<CoarseLocation | null>
}

function searchPlan(id: string, query: string, kind: string, why: string): WirePlan {
  return wirePlan({
    reading: `${kind}: ${query}`,
    why,
    interpretation: emptyInterpretation('research', 'answer'),
    steps: [wireStep({ id, tool: 'service', target: 'web_search', input: JSON.stringify({ query }) })],
    next: 'continue',
    // biome-ignore lint/suspicious/noThenProperty: the wire format names this member
    then: ['answer'],
  })
}

const RESEARCH = 'ws1'
/** Whether the plan searches for more than a rate, a price or the weather. Its query has the user's own words. */
export const isResearch = (plan?: WirePlan): boolean => plan?.steps[0]?.id === RESEARCH

/** The plan that searches the web before any model is asked; nothing for an ask that needs more than a search. */
export async function instantWebPlan(
  situation: Situation,
  deps: WebSearchDeps,
): Promise<WirePlan | undefined> {
  if (!situation.tools.includes('service')) return undefined
  const { said } = situation.ask
  const fact = parseInstantWebFact(said, asksLocalWeather(said) ? await deps.weatherPlace?.() : null)
  if (fact)
    return searchPlan(
      's1',
      fact,
      'instant web fact',
      'instant web_fact: live public lookup, no turn-0 planner',
    )
  if (!matchPublicWebResearchAsk(said, { sit: situation })) return undefined
  return searchPlan(
    RESEARCH,
    buildPublicWebSearchQuery(said, deps.now()),
    'fast web research',
    'fast lane public web research: direct web_search + quick_answer, no turn-0 planner',
  )
}
