/*
 * Turns card data of unknown shape into cards that are ready to draw, each with a button label and
 * the host of its address. It also words the small line below a card's title.
 */
import { normalizeAnswerCards } from '../../../../shared/answers/cards.ts'
import type { ResultCard } from '../../../../shared/answers/records.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { joined } from '../../visuals/labels.ts'

/**
 * Tested against the whole address, so a path such as /order counts as well as the host.
 */
const ORDERING_RE = /doordash|ubereats|grubhub|seamless|toasttab|order|slice|caviar|postmates/i
const BUYING_RE = /checkout|cart|buy/i

export type CleanCard = ResultCard & { actionLabel: string; domain: string }

/**
 * The card's own label wins. Otherwise a product at /cart gets "Buy", and a web page at the same
 * address gets "Open".
 */
function defaultCardActionLabel({ kind, url, actionLabel }: ResultCard): string {
  if (actionLabel) return actionLabel
  if (kind === 'product') return BUYING_RE.test(url) ? 'Buy' : 'View'
  return kind === 'place' && ORDERING_RE.test(url) ? 'Order' : 'Open'
}

export function sanitizeResultCards(cards: unknown): CleanCard[] {
  return normalizeAnswerCards(cards).map((card) => ({
    ...card,
    actionLabel: defaultCardActionLabel(card),
    domain: siteHost(card.url),
  }))
}

export function cardMetaLine({ kind, rating, price, subtitle, domain }: CleanCard): string {
  if (kind === 'product') return subtitle ?? domain
  if (kind === 'web') return joined(domain, subtitle)
  // A star is added only if missing, so "4.5" and "★ 4.5" look the same.
  return joined(rating && (rating.startsWith('★') ? rating : `★ ${rating}`), price, subtitle)
}
