import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { ConnectorResultCard } from '../../../../shared/connectors/result-card.ts'
import { listWords, wordSet } from '../../../../shared/util/words.ts'
import { foundOneLine, type SpokenAnswer } from './count-line.ts'
import { SET_NOUN } from './set-noun.ts'
import { spokenTitle, stem, titleWords } from './spoken-item.ts'
import { openOneWalk } from './walk.ts'

const MAX_NAMED = 3
export const COUNTING = /\bhow (?:many|much)\b|\bcount\b|\bnumber of\b|\btotal\b/i

const stems = (words: string) => new Set([...wordSet(words)].map(stem))

/** Words that don't say which item an ask means. */
export const PARTIAL_STOP =
  stems(`able about above after again also another anything around assigned back been before
  being below between both bring call called check come concerning connected could current currently doing down during
  each either else ever every everything fetch find from full getting give goes going have having hello here help into
  just know last latest left like list look looking made make many maybe mean mention mentioning mentions mine more most
  much need named newest next okay once only open other over please pull quick quickly read really recent recently related
  right said same search seems several should show since some something soon still such sure take talk talking tell than
  thank thanks that their them then there these they thing this those through titled today under until used using very
  want wanted week well were what whatever when where whether which while will with within without would yesterday your
  myself ours again overview summary summarize summarise summarised`)
const COUNT_STOP = stems(
  'count counts number total totals amount altogether overall exactly exact entire whole remaining',
)

interface PartialAnswer {
  service: string
  /** Who was slow, if not the service. */
  slowOne?: string
  /** What came back in time. */
  card: ConnectorResultCard
  ask?: string
  /** What else the service is called, and what it is about. Such a word names no item. */
  about?: readonly string[]
  noun?: string
  /** A counting ask may be answered with the titles that match its subject. */
  limitedCount?: boolean
}

/** The subject of an ask, such as "pricing" in "how many issues mention pricing". */
function subjectOf(ask: string, about: readonly string[], isCount: boolean): Set<string> {
  const set = SET_NOUN.exec(ask)
  const ignored = new Set(
    [set?.[0] ?? '', ...about].flatMap((text) => [...titleWords(text), text.toLowerCase()]),
  )
  return new Set(
    titleWords(ask).filter(
      (word) => !PARTIAL_STOP.has(word) && !ignored.has(word) && !(isCount && COUNT_STOP.has(word)),
    ),
  )
}

/** What is said when there was no time for a whole answer. */
export function partialAnswer({
  service,
  slowOne = service,
  card,
  ask = '',
  about = [],
  noun,
  limitedCount = false,
}: PartialAnswer): SpokenAnswer | undefined {
  const isCount = COUNTING.test(ask)
  const subject = subjectOf(ask, [service, ...about], isCount)
  if (isCount && (!limitedCount || subject.size === 0)) return undefined
  const items = card.items
    .map((item) => ({ ...item, title: spokenTitle(item.title) }))
    .filter(
      ({ title }) => title && (subject.size === 0 || titleWords(title).some((word) => subject.has(word))),
    )
  const [first] = items
  if (!first) return undefined
  const more = Math.max(0, items.length - MAX_NAMED) + (subject.size === 0 ? card.more : 0)
  if (!isCount && items.length === 1 && more === 0 && first.url)
    return { text: foundOneLine(service, first.title, noun), walk: openOneWalk(service, first) }
  const titles = listWords(items.slice(0, MAX_NAMED).map(({ title }) => title))
  const lead = isCount
    ? "so I don't have a full count. Some of what came back that matches"
    : 'so this is what came back so far'
  return { text: `${slowOne} was slow to finish, ${lead}: ${titles}${more > 0 ? `, and ${more} more` : ''}.` }
}

/** The words with which people name the service and what it holds. */
export const wordsAbout = ({ keywords = [], topicWords = [] }: ConnectorCatalogEntry): string[] => [
  ...keywords,
  ...topicWords,
]
