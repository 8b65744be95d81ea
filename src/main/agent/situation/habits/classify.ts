/*
 * Judges addresses, paths, hosts and visit times by patterns and counts alone, without reading
 * anything. The model takes its modes, categories and page shapes from here, and `fairCut` then
 * uses the modes to keep one kind of site from crowding out the others.
 */
import { urlDecoded } from '../../../../shared/util/url-decoded.ts'
import { capitalised } from '../../../../shared/util/words.ts'
import { pathHoldsSecret, SIGN_IN_PATH } from '../../../world/history/addresses.ts'
import { isSearchEngine, siteIdentity } from '../../../world/history/hosts.ts'

export type Mode = 'work' | 'school' | 'personal' | 'mixed'

const SHARED_INBOX = new Set('admin billing contact hello help info office sales support team'.split(' '))
/**
 * Matches "mit.edu", "ox.ac.uk" and hosts with ".k12." in them.
 */
const SCHOOL_DOMAIN = /\.edu$|\.(?:edu|ac)\.[a-z]{2}$|\.k12\./
const FREE_MAIL =
  /^(?:gmail|googlemail|outlook|hotmail|live|yahoo|icloud|me|aol|proton(?:mail)?|gmx|fastmail|hey)\.[a-z.]{2,6}$/
const ERROR_PATH = /\/(?:errors?|404|500)(?:\/|$)/i
const EMAIL_IN_SEGMENT = /[^/@]@[^/@]+\.[a-z]{2}/i
/**
 * With fewer visits than this, the hours say nothing about a site.
 */
const TIMES_MIN = 12

/** The first row whose pattern matches the host holds. */
const SITES: [host: RegExp, category: string, mode?: Mode, name?: string][] = [
  [/^(?:mail\.google\.com|outlook\.[a-z\d.]+|mail\.proton\.me)$/, 'mail'],
  [/^calendar\.google\.com$|\b(?:calendly|cal)\.com$/, 'calendar'],
  [/^(?:docs|drive)\.google\.com$|\b(?:notion\.(?:so|com)|dropbox\.com)$/, 'docs'],
  [/^meet\.google\.com$|\bzoom\.us$/, 'meetings'],
  [/\bslack\.com$|^teams\.microsoft\.com$/, 'chat', 'work'],
  [/\b(?:discord|whatsapp)\.com$|\btelegram\.org$/, 'chat'],
  [/\bgithub\.com$/, 'code', 'work', 'GitHub'],
  [/\b(?:gitlab\.com|bitbucket\.org|stackoverflow\.com|npmjs\.com)$/, 'code', 'work'],
  [/\b(?:linear\.app|atlassian\.net|asana\.com|trello\.com)$/, 'tracker', 'work'],
  [
    /\b(?:(?:vercel|netlify|supabase|cloudflare|aws\.amazon|cloud\.google)\.com|sentry\.io)$/,
    'infra',
    'work',
  ],
  [/\b(?:figma|canva|miro)\.com$/, 'design'],
  [/\b(?:claude\.ai|chatgpt\.com|perplexity\.ai)$|^gemini\.google\.com$/, 'ai'],
  [
    /\b(?:instructure|blackboard|gradescope|piazza|overleaf)\.com$|^(?:canvas|moodle|classroom)\./,
    'classes',
    'school',
  ],
  [/\bnews\.ycombinator\.com$|\b(?:(?:nytimes|theguardian|cnn|bbc|substack)\.com|bbc\.co\.uk)$/, 'news'],
  [/\byoutube\.com$/, 'video', 'personal', 'YouTube'],
  [/\b(?:netflix\.com|twitch\.tv|spotify\.com)$/, 'video', 'personal'],
  [/(?:^|\.)(?:x|twitter|reddit|instagram|facebook|tiktok|linkedin)\.com$/, 'social'],
  [/\b(?:amazon|ebay|etsy)\.[a-z.]{2,6}$/, 'shopping', 'personal'],
]

/** `role` is the name of a shared inbox. */
export function addressMode(address: string): { mode: Mode; role?: string } {
  // Without an "@" the domain is empty, which matches neither pattern, so the mode is "work".
  const [local = '', domain = ''] = address.toLowerCase().split('@')
  const role = SHARED_INBOX.has(local) ? { role: local } : {}
  if (SCHOOL_DOMAIN.test(domain)) return { mode: 'school', ...role }
  return { mode: FREE_MAIL.test(domain) ? 'personal' : 'work', ...role }
}

/** Pages that differ only in their ids have one `shape`. Returns null for a page that must not be shown. */
export function pathOf({ pathname }: URL): { shape: string; path: string } | null {
  if (SIGN_IN_PATH.test(pathname) || ERROR_PATH.test(pathname) || pathHoldsSecret(pathname)) return null
  // Splitting comes before decoding, so an encoded slash stays inside its segment. Segments after
  // the fourth are left out of both results.
  const segments = pathname.split('/').filter(Boolean).slice(0, 4).map(urlDecoded)
  // This has to look at the decoded segments, since an address is often written with "%40" in a
  // path.
  if (segments.some((segment) => EMAIL_IN_SEGMENT.test(segment))) return null
  // An id is two or more digits, or at least twelve word characters or hyphens with a digit among
  // them. "12345" becomes ":id", while "v2" and "getting-started" stay.
  const shapes = segments.map((segment) => (/^\d{2,}$|^(?=.*\d)[\w-]{12,}$/.test(segment) ? ':id' : segment))
  return { shape: `/${shapes.join('/')}`, path: `/${segments.join('/')}` }
}

export function siteKind(host: string): { category: string; name: string; mode?: Mode } {
  if (host === 'localhost') return { category: 'dev-local', name: host, mode: 'work' }
  const site = siteIdentity(host)
  const label = site?.name ?? capitalised(site?.key ?? host)
  // When no row matches, the empty list leaves `category` undefined and `name` falls back to the
  // label. A row's own name wins over the label, as "GitHub" does.
  const [, category, mode, name = label] = SITES.find(([pattern]) => pattern.test(host)) ?? []
  if (category) return { category, name, ...(mode && { mode }) }
  if (isSearchEngine(host)) return { category: 'search', name }
  return SCHOOL_DOMAIN.test(host)
    ? { category: 'school-admin', name, mode: 'school' }
    : { category: 'other', name }
}

export function whenOf(times: readonly number[]): 'workdays' | 'evenings & weekends' | undefined {
  if (times.length < TIMES_MIN) return undefined
  const inOfficeHours = times
    .map((ms) => new Date(ms))
    .filter((date) => date.getDay() % 6 !== 0 && date.getHours() >= 8 && date.getHours() < 18)
  const share = inOfficeHours.length / times.length
  // Of 12 visits, 9 in office hours give 0.75 and so "workdays"; 4 give 0.33 and so "evenings &
  // weekends"; 5 give 0.42, which is too mixed to name.
  if (share >= 0.75) return 'workdays'
  return share <= 0.35 ? 'evenings & weekends' : undefined
}

/**
 * Team sites get a bucket of their own, whatever their mode.
 */
export const bucketOf = ({ team, mode }: { team?: boolean; mode: Mode }): Mode | 'team' =>
  team ? 'team' : mode

/** The best `n` items in their order, after each bucket has had a fifth of the places. */
export function fairCut<Item extends { team?: boolean; mode: Mode }>(
  ranked: readonly Item[],
  n: number,
): Item[] {
  const buckets = [...Map.groupBy(ranked, bucketOf).values()]
  // There are at most five buckets, the four modes and "team", so the reserved places can't exceed
  // `n`. With `n` below 5 nothing is reserved and the cut goes by rank alone.
  const kept = new Set(buckets.flatMap((items) => items.slice(0, Math.floor(n / 5))))
  for (const item of ranked) if (kept.size < n) kept.add(item)
  // The set holds the reserved items first, so filtering `ranked` is what brings back the order.
  return ranked.filter((item) => kept.has(item))
}
