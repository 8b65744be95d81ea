/*
 * Words the spoken answers about a count of items or a single found item. For a run's results, the
 * total and its completeness go into the count sentence, and the walk is then worked out from that
 * finished sentence, before the offer is added to it. A change to the wording of the count can
 * therefore change the walk.
 */
import {
  CONNECTOR_WALK_OFFER,
  type ConnectorWalk,
  OPEN_ONE_OFFER,
} from '../../../../shared/connectors/asks.ts'
import type { ConnectorResultCard, ResultItem } from '../../../../shared/connectors/result-card.ts'
import { firstPageLine } from '../../ledger/closing-lines.ts'
import type { PagingStats } from '../../paging/page-all.ts'
import { plural, setNounOf } from './set-noun.ts'
import { spokenItem, spokenTitle } from './spoken-item.ts'
import { connectorWalkItems, foundItems } from './walk.ts'

export interface Count {
  /** The service's spoken name. */
  service: string
  ask: string
  total: number
  /** The whole list was counted. */
  complete: boolean
  latest?: ResultItem | undefined
}

export interface SpokenAnswer {
  text: string
  walk?: ConnectorWalk
}

/** "You have 3 open issues in Tracker, the most recent being ENG-42, Login fails." */
export function countLine({ service, ask, total, complete, latest }: Count): string {
  const { state, noun } = setNounOf(ask) ?? { state: '', noun: 'result' }
  // An unfinished count of 1 may stand for more, so it keeps the plural.
  const isOne = total === 1 && complete
  const phrase = `${state} ${isOne ? noun : plural(noun)}`.trim()
  // 'At least 0' would tell nothing, so an unfinished count says instead how far it reached.
  if (total === 0) {
    const none = `You have no ${phrase} in ${service}.`
    return complete ? none : `${none} ${firstPageLine(service)}`
  }
  const count = `You have ${complete ? '' : 'at least '}${total} ${phrase} in ${service}`
  const name = latest && spokenItem(latest)
  if (!name) return `${count}.`
  return isOne ? `${count}: ${name}.` : `${count}, the most recent being ${name}.`
}

/** "I found your pricing page in Notes, under Sales. Want me to open it?" */
export function foundOneLine(service: string, title: string, noun = '', place = ''): string {
  const name = spokenTitle(title)
  // Keeps 'Pricing pages' from becoming 'your Pricing pages page'.
  const endsWithNoun = noun && new RegExp(`\\b${noun}s?$`, 'i').test(name)
  const named = noun ? `your ${name}${endsWithNoun ? '' : ` ${noun}`}` : name
  const under = spokenTitle(place)
  const where = under && under.toLowerCase() !== name.toLowerCase() ? `, under ${under}` : ''
  return `I found ${named} in ${service}${where}. ${OPEN_ONE_OFFER}`
}

export const withWalkOffer = (text: string, walk: ConnectorWalk | undefined): SpokenAnswer =>
  walk ? { text: `${text} ${CONNECTOR_WALK_OFFER}`, walk } : { text }

/** Counts what the reads of a run found. `hasMore` says that they left pages unread. */
export function collectionAnswerText({
  service,
  cards,
  ask,
  paging,
  hasMore = false,
}: {
  service: string
  cards: readonly ConnectorResultCard[]
  ask: string
  paging?: Pick<PagingStats, 'items' | 'complete'> | undefined
  hasMore?: boolean
}): SpokenAnswer | undefined {
  const found = foundItems(cards)
  // Nothing found gives no answer at all, rather than a sentence with 'no'.
  if (!found || found.items.length === 0) return undefined
  // The larger total wins: 5 held and 2 unheld items make 7, but paging that saw 230 makes it 230.
  // `hasMore` matters only without paging figures.
  const text = countLine({
    service,
    ask,
    latest: found.items[0],
    total: Math.max(paging?.items ?? 0, found.items.length + found.unheld),
    complete: paging?.complete ?? !hasMore,
  })
  return withWalkOffer(text, connectorWalkItems(cards, text))
}
