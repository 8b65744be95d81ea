/*
 * Picks the remembered web links that fit an ask and turns them into short rows. The ask is
 * reduced to its telling words, each link is matched against them, and a link stays if enough
 * words match or if the ask refers to the site in front and the link lies on it. Those that stay
 * are scored by fit, depth, recency and visits, then sorted and cut to the limit.
 */
import { wordsOf } from '../../../../shared/ranking/words.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { RecentLink } from '../readers.ts'

export interface LinkRow {
  url: string
  title?: string
  aliases?: string
  visits?: number
  age?: string
  browser?: string
}

const HOUR_MS = 3_600_000
const LINK_QUERY_STOP = new Set(
  `the and for that this with from open show find pull bring back again page site link tab was were what which where
   can you please had have last earlier yesterday today looking http https www com`.split(/\s+/),
)
const LINK_GENERIC_SINGLE = new Set(
  'home docs login search news mail google dashboard settings account index view edit file files'.split(' '),
)
const SAME_HOST_SELF_CUE_RE =
  /\b(?:(?:this|the same) (?:web)?site|on here|my (?:own )?(?:profile|page|account|channel|orders))\b/i
const SAME_HOST_GENERIC_PATH_RE =
  /^\/(?:home|feed|explore|search|index(?:\.\w+)?|log-?in|log-?out|sign-?in|sign-?up|auth)(?:\/|$)/i

const hostOf = (url: URL | null) => url?.hostname.replace(/^www\./, '')

function relativeLinkAge(
  lastMs: number | undefined,
  lastVisit: string | undefined,
  nowMs: number,
): string | undefined {
  // A missing or non-positive time falls back to the plain date. A time in the future counts as
  // age zero and reads "just now".
  if (!lastMs || lastMs <= 0) return lastVisit || undefined
  const hours = Math.max(0, nowMs - lastMs) / HOUR_MS
  const minutes = Math.round(hours * 60)
  if (minutes < 2) return 'just now'
  if (minutes < 60) return `${minutes}m ago`
  // 35 hours reads "35h ago", while 36 hours reads "2d ago", as 1.5 days round up.
  return Math.round(hours) < 36 ? `${Math.round(hours)}h ago` : `${Math.round(hours / 24)}d ago`
}

function matchedWords(link: RecentLink, query: readonly string[]): string[] {
  const words = wordsOf([link.url, link.title, link.aliases, link.name].join(' '))
  // Words of four letters or more match as a prefix, so "dash" finds "dashboard"; three-letter
  // words must match whole, since they begin too many others.
  return query.filter((asked) =>
    words.some((word) => (asked.length >= 4 ? word.startsWith(asked) : word === asked)),
  )
}

/**
 * Two matched words suffice. A single one must have four letters and not be generic, or "login"
 * alone would bring up unrelated sites.
 */
const areEnough = ([first = '', second]: readonly string[]) =>
  !!second || (first.length >= 4 && !LINK_GENERIC_SINGLE.has(first))

/**
 * One point for each limit that the age is within: 3 hours gives 3, 10 hours 2, three days 1,
 * older 0.
 */
const recencyOf = (ageMs: number) => [6, 24, 7 * 24].filter((hours) => ageMs <= hours * HOUR_MS).length

/** The remembered links that the ask is most likely about. */
export function matchingRecentLinks(
  said: string,
  links: readonly RecentLink[],
  nowMs: number,
  limit = 3,
  frontUrl = '',
): LinkRow[] {
  const query = [...new Set(wordsOf(said))].filter((word) => word.length >= 3 && !LINK_QUERY_STOP.has(word))
  // Stays undefined without such a cue or with an address that does not parse, and then no link
  // counts as being on the front site.
  const frontHost = SAME_HOST_SELF_CUE_RE.test(said) ? hostOf(URL.parse(frontUrl)) : undefined
  const found = new Map<string, { score: number; at: number; row: LinkRow }>()
  for (const link of links) {
    const address = link.url.trim()
    const url = URL.parse(address)
    if (!url || !/^https?:$/.test(url.protocol) || found.has(address)) continue
    const isDeep = url.pathname.length > 1
    const matched = matchedWords(link, query)
    const onFrontSite = hostOf(url) === frontHost && isDeep && !SAME_HOST_GENERIC_PATH_RE.test(url.pathname)
    if (!areEnough(matched) && !onFrontSite) continue

    // A date without a time is taken as noon UTC. If that does not parse either, 0 makes the link
    // as old as possible, so it gets no recency points.
    const at = Math.max(0, link.lastMs ?? 0) || Date.parse(`${link.lastVisit}T12:00:00Z`) || 0
    const visits = Math.max(0, Math.round(link.visits ?? 0))
    const fit = areEnough(matched) ? 4 * matched.length : 3
    // Two matched words, a deep path, an age of 3 hours and one visit give 8 + 2.5 + 3 + 0.4 =
    // 13.9. The visits' share stops at 2, reached with 31 visits, so habit cannot outweigh a
    // matched word.
    const score = fit + (isDeep ? 2.5 : 0) + recencyOf(nowMs - at) + Math.min(2, 0.4 * Math.log2(1 + visits))
    const details = presentFields({
      title: trimmedText(link.title, 80),
      aliases: trimmedText(link.aliases, 80),
      visits: visits || undefined,
      age: relativeLinkAge(link.lastMs, link.lastVisit, nowMs),
      browser: trimmedText(link.browser, 30),
    })
    found.set(address, { score, at, row: { url: trimmedText(address, 220), ...details } })
  }
  return [...found.values()]
    .sort((a, b) => b.score - a.score || b.at - a.at || a.row.url.localeCompare(b.row.url))
    .slice(0, limit)
    .map(({ row }) => row)
}
