/*
 * Reduces the address of a page on a known service to a stable dashboard link, and finds the
 * repository's own spelling of a project name. `dashboardOf` picks the service by host and gives
 * the path segments to that service's rule, which keeps some of them or rejects the page.
 * `canonicalProjectName` puts the addresses in memory through the same function and uses just the
 * GitHub and GitLab results.
 */
import type { MemoryItem } from '../../../shared/memory/item.ts'
import { okName, slug } from './names.ts'

export interface DashboardLink {
  service: string
  url: string
  /** Only some services name the project in the address. */
  project?: string
}

/** Says how many path segments make the dashboard's address. Null when the page is no dashboard. */
type Rule = (path: string[]) => { keep: string[]; project?: string; service?: string } | null

/** Pages of the services' own, where an owner's name would be. */
const NOT_AN_OWNER = new Set(
  `about apps blog changelog codespaces collections customers enterprise events groups guides integrations partners
  pricing resources search security solutions sponsors stars templates trending`.split(/\s+/),
)
/**
 * `okName` comes first because it also rules out undefined, which `toLowerCase` could not take.
 */
const isOwner = (name: string | undefined) => okName(name) && !NOT_AN_OWNER.has(name.toLowerCase())

/**
 * An empty path keeps nothing, which leaves the bare host as the dashboard.
 */
const firstSegment: Rule = (path) => ({ keep: path.slice(0, 1) })
/**
 * Deeper pages fall away: "/acme/shop/issues/4" keeps "acme" and "shop", with "shop" as the
 * project.
 */
const ownerAndProject: Rule = ([owner, project]) =>
  isOwner(owner) && okName(project) ? { keep: [owner!, project], project } : null
/** Groups can hold groups. What follows "-" is a page of the project. */
const gitlab: Rule = (path) => {
  // For "/group/sub/app/-/issues" this keeps "group", "sub" and "app", and the last one is the
  // project.
  const keep = path.includes('-') ? path.slice(0, path.indexOf('-')) : path
  const project = keep.at(-1)
  return keep.length > 1 && isOwner(keep[0]) && okName(project) ? { keep, project } : null
}

const vercel: Rule = (path) => {
  const found = ownerAndProject(path)
  const isAnalytics = found && path[2]?.toLowerCase() === 'analytics'
  // The analytics page is a dashboard of its own, so it keeps a third segment and brings its own
  // service name.
  return isAnalytics ? { ...found, keep: [...found.keep, 'analytics'], service: 'Vercel Analytics' } : found
}
const netlify: Rule = (path) => {
  // The name follows the marker wherever that stands: "/teams/acme/sites/shop/deploys" keeps
  // "sites" and "shop".
  const at = path.findIndex((segment) => segment === 'sites' || segment === 'projects')
  return at >= 0 && okName(path[at + 1]) ? { keep: path.slice(at, at + 2), project: path[at + 1] } : null
}
const supabase: Rule = (path) => {
  // Without a "project" segment, `indexOf` gives -1 and this reads the first segment. That is
  // harmless, since "dashboard" has nine letters and the pattern wants at least 16.
  const ref = path[path.indexOf('project') + 1] ?? ''
  return path[0] === 'dashboard' && /^[a-z\d]{16,24}$/.test(ref)
    ? { keep: ['dashboard', 'project', ref] }
    : null
}
const lovable: Rule = ([first, id]) => (first === 'projects' && id ? { keep: [first, id] } : null)
/**
 * "/project/123/insights" keeps "project" and "123". Without a number after "project", the first
 * segment is enough.
 */
const numberedProject: Rule = (path) => {
  const at = path.indexOf('project')
  return at >= 0 && path[at + 1] ? { keep: path.slice(0, at + 2) } : firstSegment(path)
}

/**
 * The patterns are anchored at both ends, so another subdomain, such as "gist.github.com", matches
 * no service.
 */
const SERVICES: [service: string, host: RegExp, rule: Rule][] = [
  ['GitHub', /^github\.com$/, ownerAndProject],
  ['GitLab', /^gitlab\.com$/, gitlab],
  ['Vercel', /^vercel\.com$/, vercel],
  ['Netlify', /^app\.netlify\.com$/, netlify],
  ['Supabase', /^supabase\.com$/, supabase],
  ['Lovable', /^lovable\.dev$/, lovable],
  ['PostHog', /^(?:app|us|eu)\.posthog\.com$/, numberedProject],
  ['Mixpanel', /^(?:eu\.)?mixpanel\.com$/, numberedProject],
  ['Stripe', /^dashboard\.stripe\.com$/, firstSegment],
  ['Cloudflare', /^dash\.cloudflare\.com$/, firstSegment],
  ['Amplitude', /^app\.amplitude\.com$/, firstSegment],
]

export function dashboardOf(address = ''): DashboardLink | null {
  const url = URL.parse(address)
  if (!url || !/^https?:$/.test(url.protocol)) return null
  const [service, , rule] = SERVICES.find(([, host]) => host.test(url.hostname.replace(/^www\./, ''))) ?? []
  const found = rule?.(url.pathname.split('/').filter(Boolean))
  if (!service || !found) return null
  const { keep, ...named } = found
  // `named` is spread last so that a rule's own `service` replaces the one from the table. The
  // link is rebuilt from the host name and the kept segments, which drops the query, the fragment
  // and any port.
  return { service, url: [`https://${url.hostname}`, ...keep].join('/'), ...named }
}

/** The repository that memory knows under this name, or under the longest start of it ("web" for "web-2"). */
export function canonicalProjectName(name: string, items: readonly MemoryItem[]): string {
  const repositories = new Map<string, string>()
  for (const { entities } of items) {
    const { service, project } = dashboardOf(entities.url) ?? {}
    if (project && (service === 'GitHub' || service === 'GitLab')) repositories.set(slug(project), project)
  }
  // The hyphen added to both sides makes only whole parts match: "web" fits "web-2" but not
  // "website". Without a match, the name is returned as it came.
  const [longest = ''] = [...repositories.keys()]
    .filter((key) => `${slug(name)}-`.startsWith(`${key}-`))
    .sort((a, b) => b.length - a.length)
  return repositories.get(longest) ?? name
}
