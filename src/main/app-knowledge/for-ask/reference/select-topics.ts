/*
 * Picks the topics of an application's reference that fit an ask, up to a maximum. All topics are
 * ranked first, then those are kept whose title starts with a matching term or whose title and
 * summary cover the ask. The filter keeps the ranked order, and cutting comes last so that topics
 * which don't fit take no place from those that do.
 */
import type { AtlasTopic } from '../../../../shared/atlas/document.ts'
import { coversAsk } from '../asked.ts'
import { rankReferences } from '../ranking/rank-references.ts'
import type { Rankable } from '../ranking/rankable.ts'
import { isWeakTerm, knowledgeTerms } from '../ranking/terms.ts'
import { wordMatch } from '../ranking/word-match.ts'
import { firstTopics } from './clean-rows.ts'

/**
 * Takes the first term that isn't weak, in the order in which `knowledgeTerms` yields them. The
 * result is undefined when the text has weak terms only, or none.
 */
const firstTerm = (text: string, drop?: ReadonlySet<string>): string | undefined =>
  [...knowledgeTerms(text, drop)].find((term) => !isWeakTerm(term))

/** The topics that answer an ask, best first. */
export function selectKnowledgeTopics(
  topics: readonly Rankable<AtlasTopic>[],
  ask: string,
  { drop, maxTopics }: { drop: ReadonlySet<string>; maxTopics: number },
): AtlasTopic[] {
  // `drop` applies to the ask but not to the titles in `beginsAlike`. Without a usable first term
  // here, no title can begin alike, and `coversAsk` alone decides.
  const wanted = firstTerm(ask, drop)
  /** "Crop a photo" answers "crop this to a square", but not "make the photo brighter". */
  function beginsAlike(title: string): boolean {
    const first = firstTerm(title)
    return !!wanted && !!first && wordMatch(wanted, first, 'ask') > 0
  }
  const ranked = rankReferences(topics, ask, { mode: 'ask', drop })
  const fitting = ranked.filter(
    ({ title, summary }) => beginsAlike(title) || coversAsk(ask, [title, summary], { drop }),
  )
  return firstTopics(fitting, maxTopics)
}
