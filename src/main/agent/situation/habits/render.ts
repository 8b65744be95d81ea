/*
 * Writes the habits model as lines of text and drops sites one at a time until the text fits its
 * limit in bytes. The heading, organisations and accounts are written once; the site lines are
 * written anew after each drop, from the sites that are left. Both the lines and the choice of
 * what to drop go by the same buckets.
 */
import { cutBytes } from '../../loop/fitting/byte-cuts.ts'
import { bucketOf } from './classify.ts'
import { type HabitSite, type HabitsModel, MIN_VISITS } from './model.ts'

const HABITS_MAX_BYTES = 1800
const HIDDEN = ['search', 'dev-local']
const LOW_VALUE = ['video', 'social', 'shopping', 'news', 'other']
/** The part of the shown sites that each bucket should have. */
const SHARE: Record<string, number> = { work: 0.35, team: 0.2, school: 0.2 }
/**
 * For the personal and mixed buckets, which have no entry of their own.
 */
const DEFAULT_SHARE = 0.15
const MODES = ['work', 'school', 'personal', 'mixed'] as const

/**
 * An empty string stands for a line without content, which `renderHabits` filters out.
 */
const line = (label: string, parts: readonly string[]) =>
  parts.length > 0 ? `${label}: ${parts.join(' · ')}` : ''

function siteText({ name, host, pages, account, when }: HabitSite): string {
  // Of up to three pages, the first is shown. A bare "/" adds nothing, so the home page reads
  // "chess.com".
  const path = pages[0]?.path.replace(/^\/$/, '') ?? ''
  const notes = `${account === undefined ? '' : ` [u/${account}]`}${when ? ` (${when})` : ''}`
  return `${name} ${host.replace(/^www\./, '')}${path}${notes}`
}

function headLines({ days, orgs, accounts }: HabitsModel): string[] {
  const orgTexts = orgs.map(
    ({ org, mode, addresses }) => `${org} ${mode}${addresses.length > 0 ? ` (${addresses.join(', ')})` : ''}`,
  )
  const accountTexts = accounts
    .filter(({ email, visits }) => email || visits >= MIN_VISITS)
    .map(({ index, email = 'address unread', mode, role }) =>
      [`u/${index}`, email, mode !== 'mixed' && mode, role && `(${role} inbox)`].filter(Boolean).join(' '),
    )
  return [
    `HABITS (this Mac's browser history, last ${days} days; how the user works, not what is open now):`,
    line('orgs', orgTexts),
    line('google accounts (/u/N in Google URLs)', accountTexts),
  ]
}

function siteLines(sites: readonly HabitSite[]): string[] {
  // Going by bucket and not by mode keeps a team site, whose mode is "work", from being listed
  // twice.
  const inBucket = (bucket: string) => sites.filter((site) => bucketOf(site) === bucket)
  const byCategory = (mode: string) =>
    [...Map.groupBy(inBucket(mode), ({ category }) => category)].map(
      ([category, own]) => `${category} ${own.map(siteText).join(', ')}`,
    )
  return [
    line('team sites', inBucket('team').map(siteText)),
    ...MODES.map((mode) => line(mode === 'mixed' ? 'any mode' : mode, byCategory(mode))),
  ]
}

/** A low-value site, else the last site of the largest category in the bucket that is most over its share. */
function leastNeeded(sites: readonly HabitSite[]): HabitSite | undefined {
  // The sites are in order of rank, so the search from the end finds the least important one.
  // Sites for work, of the team or of the company are spared even in these categories.
  const lowValue = sites.findLast(
    ({ category, team, own, mode }) => LOW_VALUE.includes(category) && !team && !own && mode !== 'work',
  )
  if (lowValue) return lowValue
  // Four work sites give 4 / 0.35, about 11.4, and one school site gives 1 / 0.2, which is 5, so
  // work is the more crowded.
  const excess = ([bucket, own]: [string, HabitSite[]]) => own.length / (SHARE[bucket] ?? DEFAULT_SHARE)
  const [, crowded = []] = [...Map.groupBy(sites, bucketOf)].sort((a, b) => excess(b) - excess(a))[0] ?? []
  const sizeOf = (site: HabitSite) => crowded.filter(({ category }) => category === site.category).length
  // The sort is stable, so the last item is the lowest ranked site of the largest category.
  // Between categories of equal size, the lower ranked site goes.
  return crowded.toSorted((a, b) => sizeOf(a) - sizeOf(b)).at(-1)
}

/** The planner's HABITS block; empty when the history shows none. */
export function renderHabits(model: HabitsModel, maxBytes = HABITS_MAX_BYTES): string {
  // Accounts alone are enough for a block, even without a regular site.
  if (model.sites.length === 0 && model.accounts.length === 0) return ''
  const head = headLines(model)
  // Hidden sites go before the loop, so they don't count towards a bucket's share.
  let shown = model.sites.filter(({ category }) => !HIDDEN.includes(category))
  for (;;) {
    const text = [...head, ...siteLines(shown)].filter(Boolean).join('\n')
    // False when the text fits, and undefined when no site is left. Each round removes a site, so
    // the loop ends, and `cutBytes` then handles a head that is too long by itself.
    const dropped = Buffer.byteLength(text) > maxBytes && leastNeeded(shown)
    if (!dropped) return cutBytes(text, maxBytes)
    shown = shown.filter((site) => site !== dropped)
  }
}
