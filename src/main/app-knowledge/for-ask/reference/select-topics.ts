import type { AtlasTopic } from '../../../../shared/atlas/document.ts'
import { coversAsk } from '../asked.ts'
import { rankReferences } from '../ranking/rank-references.ts'
import type { Rankable } from '../ranking/rankable.ts'
import { firstTopics } from './clean-rows.ts'

/** The topics that answer an ask, best first. */
export const selectKnowledgeTopics = (
  topics: readonly Rankable<AtlasTopic>[],
  ask: string,
  { drop, maxTopics }: { drop: ReadonlySet<string>; maxTopics: number },
): AtlasTopic[] =>
  firstTopics(
    rankReferences(topics, ask, { mode: 'ask', drop }).filter(({ title, summary }) =>
      coversAsk(ask, [title, summary], { drop, isFront: true }),
    ),
    maxTopics,
  )
