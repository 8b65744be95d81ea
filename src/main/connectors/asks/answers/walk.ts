import type { ConnectorWalk } from '../../../../shared/connectors/asks.ts'
import type { ConnectorResultCard, ResultItem } from '../../../../shared/connectors/result-card.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { distinctItems } from '../../results/items.ts'
import { MAX_WALK_ITEMS } from '../../results/limits.ts'

const SPOKEN_NUMBER = /(?<![\p{L}\p{N}_-])\d{1,5}(?![\p{L}\p{N}_-])/u
/** What an answer says that does not cover the whole list. */
const NOT_ALL = /\bat least\b|covers only the first page/i
/** The last part of an address that shows a list. */
const LIST_PAGE =
  /\/(?:issues|tickets|tasks|pulls|merge_requests|projects|invoices|customers|orders|payments|subscriptions|products|deals|contacts|companies|deployments|builds|incidents|alerts|documents|files|events|messages)$/

/** Offers to open one item. */
export const openOneWalk = (service: string, item: ResultItem): ConnectorWalk => ({ service, items: [item] })

/** The address of the page that lists the items, when theirs lie below it. */
export function walkListUrl(items: readonly ResultItem[]): string | undefined {
  const parents = items.map(({ url }) => url?.replace(/[?#].*$/, '').replace(/\/[^/]+\/?$/, ''))
  const [parent] = parents
  return parent && LIST_PAGE.test(parent) && parents.every((each) => each === parent) ? parent : undefined
}

export function walkOf(
  service: string,
  items: readonly ResultItem[],
  more: number,
): ConnectorWalk | undefined {
  if (items.length < 2) return undefined
  return {
    service,
    items: [...items],
    ...(more > 0 && { more, ...presentFields({ listUrl: walkListUrl(items) }) }),
  }
}

/** What the found cards hold together. Only those of the service that was read last count. */
export function foundItems(cards: readonly ConnectorResultCard[]) {
  const found = cards.filter(({ kind }) => kind === 'found')
  const service = found.at(-1)?.service
  if (service === undefined) return undefined
  const own = found.filter((card) => card.service === service)
  const items = distinctItems(own.flatMap(({ items, rest = [] }) => [...items, ...rest]))
  const unheld = own.reduce((sum, { more, rest = [] }) => sum + Math.max(0, more - rest.length), 0)
  return { service, items, unheld }
}

/** The walk that goes with a line about the cards. */
export function connectorWalkItems(
  cards: readonly ConnectorResultCard[],
  line = '',
): ConnectorWalk | undefined {
  const found = foundItems(cards)
  if (!found) return undefined
  const held = found.items.slice(0, MAX_WALK_ITEMS)
  const unheld = found.unheld + found.items.length - held.length
  const spoken = Number(SPOKEN_NUMBER.exec(line)?.[0] ?? 0)
  const more = Math.max(unheld, spoken - held.length, 0) || (NOT_ALL.test(line) ? 1 : 0)
  return walkOf(found.service, held, more)
}
