/**
 * Recognises addresses that serve data to programs and, for some known services, builds the
 * address of the matching page for people. The two exported functions work apart: an address can
 * count as machine-made and still have no such page.
 */
const MACHINE_API_EXT_RE = /\.(?:json|jsonl|xml|rss|atom|csv)$/i
const GITHUB_RAW_HOST = 'raw.githubusercontent.com'
const HACKER_NEWS = 'https://news.ycombinator.com/'
const STORY_PAGES: Record<string, string> = {
  top: '',
  new: 'newest',
  best: 'best',
  ask: 'ask',
  show: 'show',
  job: 'jobs',
}

type HumanPage = [host: RegExp, path: RegExp, page: (...groups: string[]) => string]

/**
 * A row applies when its host and its path both match, and the captured groups feed its builder in
 * order. So "/repos/a/b/pulls/7" ends in "/pull/7", while the bare list keeps "/pulls".
 */
const HUMAN_PAGES: HumanPage[] = [
  [/^hacker-news\.firebaseio\.com$/, /^\/v0\/item\/(\d+)\.json$/i, (id) => `${HACKER_NEWS}item?id=${id}`],
  [
    /^hacker-news\.firebaseio\.com$/,
    /^\/v0\/(top|new|best|ask|show|job)stories\.json$/i,
    (feed) => HACKER_NEWS + STORY_PAGES[feed.toLowerCase()],
  ],
  [
    /^api\.github\.com$/,
    /^\/repos\/([^/]+\/[^/]+)(?:(\/(?:issues|pulls|releases|commits))(\/\d+)?)?\/?$/i,
    (repository, section = '', number = '') =>
      `https://github.com/${repository}${(section + number).toLowerCase().replace('/pulls/', '/pull/')}`,
  ],
  [
    /^raw\.githubusercontent\.com$/,
    /^\/([^/]+\/[^/]+)\/([^/]+\/.+)$/,
    (repository, file) => `https://github.com/${repository}/blob/${file}`,
  ],
  [/^(?:www\.|old\.)?reddit\.com$/, /^(.*)\.json$/i, (path) => `https://www.reddit.com${path}`],
]

/** The page that a person would open for the address of a known API. */
export function humanUrlForApiUrl({ protocol, hostname, pathname }: URL): string | null {
  for (const [host, path, page] of protocol === 'https:' ? HUMAN_PAGES : []) {
    const match = host.test(hostname) && path.exec(pathname)
    // Drops the full match and passes the groups. One that took no part is undefined, so the
    // builder's default '' steps in.
    if (match) return page(...match.slice(1))
  }
  return null
}

export const isMachineApiUrl = ({ hostname, pathname }: URL): boolean =>
  hostname.endsWith('.firebaseio.com') ||
  hostname === GITHUB_RAW_HOST ||
  hostname.startsWith('api.') ||
  MACHINE_API_EXT_RE.test(pathname) ||
  /^(?:\/api)?\/v\d+(?:\/|$)/i.test(pathname)
