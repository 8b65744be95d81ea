/*
 * Turns history rows into a ranked model of accounts, organisations and sites. Rows become pages,
 * or are refused; the Gmail titles among them give the accounts, and the accounts' addresses give
 * the organisations. Both must be known before the sites are made, since a site's mode depends on
 * them. Sites are ranked by visits and age, and then cut fairly between the modes.
 */
import { oneLine } from '../../../../shared/util/one-line.ts'
import { isWebPage } from '../../../world/history/addresses.ts'
import { isExcludedHost, siteLabel } from '../../../world/history/hosts.ts'
import { HISTORY_WINDOW_DAYS } from '../../../world/history/queries.ts'
import { type HistoryRow, mapRows, type VisitRow } from '../../../world/history/rows.ts'
import { heaviest } from '../../../world/history/sites.ts'
import { addressMode, fairCut, type Mode, pathOf, siteKind, whenOf } from './classify.ts'

/**
 * Applies to the visits of a whole site, not of one page. The renderer uses it too, for accounts
 * whose address is unknown.
 */
export const MIN_VISITS = 5
const SITES_MAX = 40
/**
 * A longer path is left out, not shortened, since a shortened one would lead elsewhere.
 */
const PATH_MAX = 60
const HALF_LIFE_MS = 21 * 86_400_000
/** Gmail's title ends with the account's address and the product's name; the subject before them may hold others. */
const ADDRESS_IN_TITLE = / - ([\w.+-]+@[a-z\d.-]+\.[a-z]{2,}) - [^@]*mail$/i
const MODE_BY_TIME = { workdays: 'work', 'evenings & weekends': 'personal' } as const

interface GoogleAccount {
  /** The N of "/u/N" in Google's addresses. */
  index: number
  email?: string
  visits: number
  mode: Mode
  role?: string
}

interface Org {
  org: string
  mode: Mode
  addresses: string[]
}

export interface HabitSite {
  name: string
  host: string
  /** The most visited first. */
  pages: { path: string }[]
  account?: number
  when?: string
  category: string
  mode: Mode
  team?: boolean
  own?: boolean
}

export interface HabitsModel {
  days: number
  orgs: Org[]
  accounts: GoogleAccount[]
  /** The most important first. */
  sites: HabitSite[]
}

/**
 * Gives null for a row that must not count at all. A page whose path can't be shown is kept with a
 * null `place`, so its visits still count for its site.
 */
function pageOf(row: HistoryRow) {
  const url = URL.parse(row.url)
  if (!url || !isWebPage(url) || isExcludedHost(url.hostname)) return null
  const host = url.hostname
  if (host !== 'localhost' && !siteLabel(host)) return null
  // Other hosts may use "/u/1" for something else, so the number is read on Google's subdomains
  // alone.
  const index = host.endsWith('.google.com') ? /\/u\/(\d)(?:\/|$)/.exec(url.pathname)?.[1] : undefined
  // Account 0 is a real account, so the test is for undefined and not for a falsy value.
  return { ...row, host, place: pathOf(url), account: index === undefined ? undefined : Number(index) }
}

type Page = NonNullable<ReturnType<typeof pageOf>>

const visitsOf = (pages: readonly Page[]) => pages.reduce((sum, { visits }) => sum + visits, 0)
const mostVisited = <Value>(pages: readonly Page[], pick: (page: Page) => Value | undefined) =>
  heaviest(pages, pick, ({ visits }) => visits)

function googleAccounts(pages: readonly Page[]): GoogleAccount[] {
  // Lower case lets the same address, written in two ways, count as one.
  const addressOf = ({ host, title }: Page) =>
    host === 'mail.google.com' ? ADDRESS_IN_TITLE.exec(title ?? '')?.[1]?.toLowerCase() : undefined
  return [...Map.groupBy(pages, ({ account }) => account)]
    .flatMap(([index, own]) => {
      // Pages without a "/u/N" form a group of their own, which belongs to no account.
      if (index === undefined) return []
      // Without a readable address the account is still listed, as "mixed", but `siteOf` then
      // takes no mode from it.
      const email = mostVisited(own, addressOf)
      return {
        index,
        visits: visitsOf(own),
        ...(email ? { email, ...addressMode(email) } : { mode: 'mixed' as const }),
      }
    })
    .sort((a, b) => a.index - b.index)
}

/** The companies and schools at which the user has an address. */
function orgsOf(addresses: readonly string[]): Org[] {
  // The user's own address may also be that of a Google account, so duplicates go first. Free mail
  // says nothing about an employer.
  const own = [...new Set(addresses)].filter((address) => addressMode(address).mode !== 'personal')
  return [...Map.groupBy(own, (address) => siteLabel(address.split('@')[1] ?? ''))]
    .filter(([org]) => org)
    .map(([org, atOrg]) => ({ org, mode: addressMode(atOrg[0]!).mode, addresses: atOrg }))
}

/** The most visited page of each of the most visited kinds of page. */
function topPages(pages: readonly Page[]): HabitSite['pages'] {
  const shown = pages.filter(({ place }) => place && place.path.length <= PATH_MAX)
  // "/orders/12345" and "/orders/67890" share the shape "/orders/:id", so their visits add up. The
  // path that is shown is still a real one from the group.
  return [...Map.groupBy(shown, ({ place }) => place!.shape).values()]
    .sort((a, b) => visitsOf(b) - visitsOf(a))
    .slice(0, 3)
    .map((alike) => ({ path: oneLine(mostVisited(alike, ({ place }) => place!.path)!) }))
}

function siteOf(
  pages: Page[],
  times: number[],
  { orgs, accounts }: Omit<HabitsModel, 'sites' | 'days'>,
): HabitSite {
  const { host } = pages[0]!
  const kind = siteKind(host)
  const top = topPages(pages)
  const account = mostVisited(pages, (page) => page.account)
  const when = whenOf(times)
  // A team's space on a service has the company's name as a subdomain or as the start of the path.
  const names = [...host.split('.'), top[0]?.path.split('/')[1]?.toLowerCase()]
  const org = orgs.find((each) => names.includes(each.org))
  // The company's own site takes the company's mode but isn't a team site on a service.
  const own = !!org && siteLabel(host) === org.org
  const accountMode = accounts.find(({ index, email }) => index === account && email)?.mode
  // The surest sign comes first: the organisation, then the account, then the table of known
  // sites, then the hours. A chess site visited in the evenings matches none of the first three
  // and becomes "personal".
  const mode = org?.mode ?? accountMode ?? kind.mode ?? (when ? MODE_BY_TIME[when] : 'mixed')
  // `mode` must come after the spread of `kind`, which may carry a mode of its own.
  return { ...kind, host, pages: top, account, when, mode, own, team: org?.mode === 'work' && !own }
}

/** Finds the user's Google accounts, organisations and regular sites in one browser's history. */
export async function buildHabits(
  rows: readonly HistoryRow[],
  visits: readonly VisitRow[],
  now: number,
  selfEmail?: string,
): Promise<HabitsModel> {
  const pages = await mapRows(rows, pageOf)
  // Visits are kept by host alone, so two accounts on one host share the same times.
  const timed = await mapRows(visits, ({ url, at }) => ({ host: URL.parse(url)?.hostname, at }))
  const timesByHost = Map.groupBy(timed, ({ host }) => host)
  const accounts = googleAccounts(pages)
  const orgs = orgsOf(
    [selfEmail?.toLowerCase(), ...accounts.map(({ email }) => email)].flatMap((each) => each ?? []),
  )
  // The account is part of the key, so the mail of u/0 and that of u/1 are two sites, each with
  // its own mode.
  const regular = [...Map.groupBy(pages, ({ host, account }) => `${host} ${account}`).values()].filter(
    (own) => visitsOf(own) >= MIN_VISITS,
  )
  const ranked = await mapRows(regular, (own) => {
    const times = timesByHost.get(own[0]!.host)?.map(({ at }) => at) ?? []
    // A last visit later than `now` counts as just now and can't raise the rank.
    const idleMs = Math.max(0, now - Math.max(...own.map(({ last }) => last)))
    // The logarithm keeps one very busy site from dwarfing the rest. 127 visits give 7 if the last
    // was just now, and 3.5 if it was 21 days ago.
    const rank = Math.log2(1 + visitsOf(own)) * 0.5 ** (idleMs / HALF_LIFE_MS)
    return { rank, site: siteOf(own, times, { orgs, accounts }) }
  })
  const sites = ranked.sort((a, b) => b.rank - a.rank).map(({ site }) => site)
  // `fairCut` takes the first of each bucket, so the sites must be sorted by now.
  return { days: HISTORY_WINDOW_DAYS, orgs, accounts, sites: fairCut(sites, SITES_MAX) }
}
