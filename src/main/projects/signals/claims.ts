/*
 * Turns evidence about a project folder into contributions for the registry, either from its links
 * or from the signals read in its files. Both kinds share the same base of name, folder and
 * provenance, in which the feeder tells them apart.
 */
import type { ProjectContribution } from '../../../shared/ipc/registry.ts'
import { linkClaims, type ServiceLink } from '../../../shared/projects/link-claims.ts'
import { siteHost } from '../../../shared/util/site-host.ts'
import { analyticsProvidersFromSignals } from './analytics.ts'
import type { PathRules } from './project-folder.ts'
import type { LocalRepoSignals } from './repository-signals.ts'

/**
 * Entries are prefixes, so "wrangler." covers its TOML and JSON forms. With files for several
 * hosts, the earlier row wins: "vercel.json" beats "fly.toml".
 */
const HOSTS: [file: string, provider: string][] = [
  ['vercel.json', 'vercel'],
  ['netlify.toml', 'netlify'],
  ['wrangler.', 'cloudflare'],
  ['render.yaml', 'render'],
  ['fly.toml', 'fly'],
]

const claimOf = ({ path }: PathRules, folder: string, feeder: string, at: number): ProjectContribution => ({
  names: [path.basename(folder)],
  folder,
  provenance: { source: 'static', at, feeder },
})

/** What a project's links claim about it, of which there is one for each service. Null without links. */
export function contributionFromLinks(
  os: PathRules,
  folder: string,
  links: readonly ServiceLink[],
  at = Date.now(),
): ProjectContribution | null {
  return links.length > 0 ? { ...claimOf(os, folder, 'project-links', at), ...linkClaims(links) } : null
}

/** What a project's files claim about it. */
export function contributionFromSignals(
  os: PathRules,
  folder: string,
  signals: LocalRepoSignals,
  at = Date.now(),
): ProjectContribution {
  const { analytics_signals, hosting_files, backend_signals, auth_signals, live_url } = signals
  // A hosting file without a row, such as "Procfile", gives no provider, and the claim then has no
  // host field.
  const provider = HOSTS.find(([file]) => hosting_files.some((name) => name.startsWith(file)))?.[1]
  const usesSupabase = [...backend_signals, ...auth_signals].some((signal) => signal.includes('supabase'))
  return {
    ...claimOf(os, folder, 'local-repo-signals', at),
    analytics: analyticsProvidersFromSignals(analytics_signals).map((name) => ({ provider: name })),
    ...(provider && { host: { provider } }),
    ...(usesSupabase && { db: { provider: 'supabase' } }),
    ...(live_url && { domains: [siteHost(live_url)] }),
  }
}
