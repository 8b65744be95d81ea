/*
 * Scores candidates against the spoken words and settles on one thing to open, or on a reason not
 * to decide. `rank` gathers candidates into groups, `decideInstantDestination` weighs the top
 * group's score and its lead over the next, and `actOf` picks the candidate to act on. The order
 * matters: the decision relies on the descending sort, and `actOf` on a group never being empty.
 * The `home` mark set while ranking steers both later steps.
 */
import { isWebLink } from '../../../../shared/loop/plan/ids.ts'
import { placeKey } from '../../names/url-key.ts'
import { type InstantCandidate, SOURCES, siteDomain, siteWord } from './candidates.ts'
import { INSTANT_FLOOR, INSTANT_MARGIN, nameScore, TOLERANCE } from './name-score.ts'

const EXACT = 0.999
const EXACT_MARGIN = 0.04
/**
 * A session that matches exactly scores 0.9, which passes the 0.86 floor but loses to an exact app
 * or site at 1. Asking for the kind `terminal` lifts the handicap.
 */
const SESSION_FACTOR = 0.9
const WEB_SOURCES = ['link', 'place', 'site', 'tab']

export interface InstantGroup {
  group: string
  /** The best score among the candidates. */
  score: number
  cands: (InstantCandidate & { score: number })[]
  /** The ask named the site itself. */
  home?: true
}

export type InstantDecision =
  | { dest: InstantGroup; margin: number }
  | { why: 'no_match' | 'below_floor' | 'ambiguous'; best?: { label: string; score: number; margin: number } }

export const isExact = ({ score }: { score: number }): boolean => score >= EXACT
const isWebOnly = ({ cands }: InstantGroup) => cands.every(({ source }) => WEB_SOURCES.includes(source))
const isApp = ({ group }: InstantGroup) => group.startsWith('app:')
const reaches = (value: number, limit: number) => value >= limit - TOLERANCE
const rounded = (value: number) => Number(value.toFixed(3))

/** Groups the candidates that the words name, best first. */
export function rank(
  candidates: readonly InstantCandidate[],
  targetWords: readonly string[],
  kinds: readonly string[],
): InstantGroup[] {
  const groups = new Map<string, InstantGroup>()
  const siteScores = new Map<string, number>()
  for (const candidate of candidates) {
    if (kinds.length > 0 && !candidate.kind.some((kind) => kinds.includes(kind))) continue
    const factor = candidate.source === 'session' && !kinds.includes('terminal') ? SESSION_FACTOR : 1
    const own = factor * Math.max(...candidate.names.map((name) => nameScore(targetWords, name)))
    const domain = siteDomain(candidate.host ?? '')
    const site = siteScores.get(domain) ?? nameScore(targetWords, siteWord(domain))
    siteScores.set(domain, site)
    // When the words name the site at least as well as the page, the candidate joins the shared
    // `site:` group, so pages of one domain stop competing with each other for the margin.
    const isHome = site >= EXACT && reaches(site, own)
    const [key, score] = isHome ? [`site:${domain}`, site] : [candidate.group, own]
    if (score <= 0) continue
    const group = groups.get(key) ?? { group: key, score, cands: [] }
    group.cands.push({ ...candidate, score })
    groups.set(key, { ...group, score: Math.max(group.score, score), ...(isHome && { home: true }) })
  }
  return [...groups.values()].sort((a, b) => b.score - a.score)
}

export function decideInstantDestination(all: readonly InstantGroup[]): InstantDecision {
  const homes = all.filter((group) => group.home && isExact(group))
  // The site that the ask names beats pages that only share its name.
  const groups =
    homes.length === 1
      ? all.filter((group) => group === homes[0] || !(isExact(group) && isWebOnly(group)))
      : all
  const [top, second, third] = groups
  if (!top) return { why: 'no_match' }
  const margin = top.score - (second?.score ?? 0)
  const best = { label: top.cands[0]?.label ?? top.group, score: rounded(top.score), margin: rounded(margin) }
  if (!reaches(top.score, INSTANT_FLOOR)) return { why: 'below_floor', best }
  // An exact top needs a lead of just 0.04 over an inexact second: 1 against 0.95 wins, while 0.95
  // against 0.88 fails, since 0.07 is below 0.1.
  if (!second || reaches(margin, isExact(top) && !isExact(second) ? EXACT_MARGIN : INSTANT_MARGIN))
    return { dest: top, margin }

  // An app beats the site of the same name.
  const app = [top, second].find(isApp)
  // The list is sorted, so an exact second means an exact top as well. The third group must still
  // trail the top by 0.1.
  const isAppAndSite = isExact(second) && [top, second].some(isWebOnly)
  if (app && isAppAndSite && reaches(top.score - (third?.score ?? 0), INSTANT_MARGIN))
    return { dest: app, margin: 0 }
  return { why: 'ambiguous', best }
}

/** The one candidate of a group to act on. */
export function actOf({ group, cands, home }: InstantGroup): InstantCandidate {
  const ordered = cands.toSorted(
    (a, b) => SOURCES.indexOf(a.source) - SOURCES.indexOf(b.source) || b.score - a.score,
  )
  const first = ordered[0]!
  if (!home && !group.startsWith('site:')) return first
  const tabs = ordered.filter(({ source }) => source === 'tab')
  const saved = ordered.filter(({ source }) => source === 'link' || source === 'place')
  // Several saved entries count as one when they lead to the same place. With two different places
  // neither is preferred, and this stays undefined.
  const onlySaved = new Set(saved.map(({ act }) => placeKey(act.target))).size === 1 ? saved[0] : undefined
  if (!home)
    return (
      (ordered.some(({ source }) => source === 'tab' || source === 'site') ? undefined : onlySaved) ?? first
    )

  const isRootPage = ({ root, act }: InstantCandidate) => root && isWebLink(act.target)
  // An open tab wins over a saved link, and among tabs the site's root page comes before the
  // active one.
  const found =
    tabs.find(({ root }) => root) ??
    tabs.find(({ active }) => active) ??
    tabs[0] ??
    saved.find(isRootPage) ??
    onlySaved ??
    ordered.find(isRootPage)
  if (found) return found
  // The shortest host is the closest to the site itself: `acme.test` is taken before
  // `docs.acme.test`.
  const [host] = ordered.flatMap((each) => each.host ?? []).sort((a, b) => a.length - b.length)
  return {
    ...first,
    source: 'site',
    label: `site ${host}`,
    act: { kind: 'open', target: `https://${host}/` },
  }
}
