import type { ProjectContribution } from '../ipc/registry.ts'
import { siteHost } from '../util/site-host.ts'

/** A page of one of the services that a project uses, or its live site. */
export interface ServiceLink {
  service: string
  url: string
}

type LinkClaims = Pick<ProjectContribution, 'repo' | 'host' | 'db' | 'domains' | 'analytics' | 'originTool'>

const VERCEL_ANALYTICS = 'Vercel Analytics'

/** The page of a Vercel project that counts its visitors. */
function analyticsOf(url: string): string | undefined {
  const [team, project] = URL.parse(url)?.pathname.split('/').filter(Boolean) ?? []
  return project && `https://vercel.com/${team}/${project}/analytics`
}

/** What links claim about the project that they belong to. Of two repositories the first counts. */
export function linkClaims(links: readonly ServiceLink[]): LinkClaims {
  const claims: LinkClaims = {}
  const counted = (dashboardUrl?: string) => {
    if (dashboardUrl) claims.analytics = [{ provider: VERCEL_ANALYTICS, dashboardUrl }]
  }
  for (const { service, url } of links) {
    if (!/^https?:\/\//i.test(url)) continue
    const path = URL.parse(url)?.pathname.split('/').filter(Boolean) ?? []
    switch (service) {
      case 'GitHub':
      case 'GitLab':
        claims.repo ??= { service, url }
        break
      case 'Vercel':
        claims.host = { provider: 'vercel', ...(path[0] && { team: path[0] }), liveUrl: url }
        counted(analyticsOf(url))
        break
      case VERCEL_ANALYTICS:
        claims.host ??= { provider: 'vercel' }
        counted(url)
        break
      case 'Netlify':
        claims.host = { provider: 'netlify', liveUrl: url }
        break
      case 'Supabase':
        claims.db = { provider: 'supabase', ...(path.length > 0 && { ref: path.at(-1)! }), url }
        break
      case 'Lovable':
        claims.originTool = 'lovable'
        break
      case 'Live site':
      case 'Domain':
        claims.domains = [...(claims.domains ?? []), siteHost(url)]
    }
  }
  return claims
}
