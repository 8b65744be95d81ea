import { oneLine } from '../../../../shared/util/one-line.ts'
import { capitalised } from '../../../../shared/util/words.ts'
import type { FactDraft } from '../../facts/fact.ts'
import { DAY_MS, type WorldReader } from '../reader.ts'
import type { GhApi } from './accounts.ts'

const REPOS_MAX = 6
const APPS_MAX = 30
const REPO = /^[a-z\d-]+\/[\w.-]+$/i
const APP_SLUG = /^[a-z\d][a-z\d-]{0,59}$/
const GITHUBS_OWN_APP = /^github(?:-|$)/
const CHECK_RUNS = '.check_runs[] | [.app.slug, .app.name] | @tsv'
const BOT_COMMENTS =
  '.[] | select(.user.type == "Bot") | [.user.login, .performed_via_github_app.name // ""] | @tsv'

interface Actor {
  slug: string
  name: string
  repo: string
}

/** One line for each check run and bot comment of a repository: the app's slug, a tab and its name. */
async function ghActors(api: GhApi, repo: string, signal: AbortSignal): Promise<string | null> {
  const parts = await Promise.all([
    api(`repos/${repo}/commits/HEAD/check-runs?per_page=50`, CHECK_RUNS, signal),
    api(`repos/${repo}/issues/comments?per_page=100&sort=updated&direction=desc`, BOT_COMMENTS, signal),
  ])
  return parts.every((part) => part === null) ? null : parts.join('\n')
}

function parseGhActors(text: string, repo: string): Actor[] {
  return text.split('\n').flatMap((line) => {
    const [login = '', title = ''] = line.split('\t')
    const slug = login
      .trim()
      .toLowerCase()
      .replace(/\[bot\]$/, '')
    const name = oneLine(title, 40)
    if (!APP_SLUG.test(slug) || GITHUBS_OWN_APP.test(slug)) return []
    return { slug, repo, name: /[a-z]/i.test(name) ? name : '' }
  })
}

function appFact([slug, sightings]: [string, Actor[]]): FactDraft {
  const short = capitalised(slug.replace(/-(?:apps?|bot)$/, ''))
  const name = sightings.find((actor) => actor.name)?.name ?? short
  const attrs = {
    name,
    short: short.toLowerCase() === name.toLowerCase() ? '' : short,
    service: 'github',
    role: 'github-app',
    url: `https://github.com/apps/${slug}`,
    seen: sightings.length,
    repos: [...new Set(sightings.map(({ repo }) => repo))].join(', '),
  }
  return { id: `app:github:${slug}`, kind: 'app', attrs }
}

/** The GitHub apps that run checks or comment in the user's recent repositories. */
export const ghAppsReader = (api: GhApi): WorldReader => ({
  source: 'gh-apps',
  ttlMs: DAY_MS,
  timeoutMs: 45_000,
  async read(signal) {
    const listing = await api(`user/repos?sort=pushed&per_page=${REPOS_MAX}`, '.[].full_name', signal)
    if (listing === null) return null
    const repos = listing.match(/\S+/g) ?? []
    const answers: Actor[][] = []
    for (const repo of repos.filter((name) => REPO.test(name)).slice(0, REPOS_MAX)) {
      const lines = await ghActors(api, repo, signal)
      if (lines !== null) answers.push(parseGhActors(lines, repo.split('/')[1]!))
    }
    if (repos.length > 0 && answers.length === 0) return null
    return [...Map.groupBy(answers.flat(), ({ slug }) => slug)]
      .sort(([, a], [, b]) => b.length - a.length)
      .slice(0, APPS_MAX)
      .map(appFact)
  },
})
