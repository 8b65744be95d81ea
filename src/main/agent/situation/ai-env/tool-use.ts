import { AI_TOOLS, type AiRole } from './ai-tools.ts'

const PREFERENCES_MAX = 6

export interface AiToolUse {
  key: string
  name: string
  roles: AiRole[]
  app: boolean
  cli: boolean
  /** Visits to the tool's sites. */
  web: number
  /** The time of the latest visit, or 0. */
  last: number
}

export interface VisitedPage {
  url: string
  visits: number
  last: number
}

/** Whether the address is on the domain or a subdomain, and under the site's path when it has one. */
function urlOn({ protocol, hostname, pathname }: URL, site: string): boolean {
  const [domain, ...path] = site.split('/')
  return (
    /^https?:$/.test(protocol) &&
    `.${hostname}`.endsWith(`.${domain}`) &&
    `${pathname}/`.startsWith(['', ...path, ''].join('/'))
  )
}

/** The known AI tools that are installed or were visited. */
export function buildAiEnv(
  apps: readonly string[],
  clis: readonly string[],
  history: readonly VisitedPage[],
): AiToolUse[] {
  const installed = new Set(apps.map((name) => name.toLowerCase()))
  const pages = history.flatMap((page) => {
    const address = URL.parse(page.url)
    return address ? { ...page, address } : []
  })
  return AI_TOOLS.flatMap(({ key, name, roles, ...signs }) => {
    const visited = (signs.hosts ?? []).flatMap((host) => pages.filter(({ address }) => urlOn(address, host)))
    const app = signs.apps?.some((each) => installed.has(each.toLowerCase())) ?? false
    const cli = signs.clis?.some((each) => clis.includes(each)) ?? false
    const web = visited.reduce((sum, { visits }) => sum + Math.max(0, visits), 0)
    const last = visited.reduce((latest, page) => Math.max(latest, page.last), 0)
    return app || cli || web > 0 ? { key, name, roles, app, cli, web, last } : []
  })
}

const spaced = (text: string) =>
  ` ${text
    .toLowerCase()
    .replace(/[^a-z\d]+/g, ' ')
    .trim()} `

const NEEDLES = AI_TOOLS.flatMap(({ key, name, apps = [], clis = [], hosts = [] }) => [
  key,
  name,
  ...apps,
  ...clis,
  ...hosts,
])
  .map(spaced)
  .filter((needle) => needle !== ' code ')

/** The memories that name an AI tool. */
export function aiPreferenceRows(rows: readonly { text: string }[]): string[] {
  const naming = rows
    .map(({ text }) => text.trim())
    .filter((text) => NEEDLES.some((needle) => spaced(text).includes(needle)))
  return [...new Set(naming)].slice(0, PREFERENCES_MAX)
}
