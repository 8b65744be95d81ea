/*
 * Turns an assessed roadmap into facts about code, hosting, live site, database and analytics,
 * each with a value, a state and where it comes from. Most facts end in one of two builders:
 * `named` when a tool is known and `missing` when it is not. Whether the project is still an idea
 * without a folder runs through all of this, since it turns "detected" into "planned" and changes
 * the wording.
 */
import type { ProjectRoadmap } from '../../../../../shared/roadmap/roadmap.ts'
import { siteHost } from '../../../../../shared/util/site-host.ts'
import { ownLine } from '../../../../shared/platform-wording.ts'
import { shortRepoName } from '../../../../shared/projects/roadmap/project-status.ts'
import type { LogoRef, ProjectFact, Provenance } from './records.ts'
import { isRecommendation, normalizeTool } from './tool-logos.ts'
import { toolRefFrom } from './tools.ts'

type Assessed = Pick<ProjectRoadmap, 'repo' | 'stack' | 'stage' | 'live_url' | 'live_url_ok'>

const PLANNED = 'Planned · not verified'
/**
 * Matches keys such as "local:shop", which stand for projects without a repository address. Other
 * keys are shown as the name of a hosted repository.
 */
const NO_CODE_HOST = /^(?:local|idea):/

/** The tools of a role, as parts of a dependency's name. */
const ROLE_TOOLS = {
  database:
    /supabase|firebase|neon|planetscale|convex|postgres|mongodb|mysql|sqlite|core data|prisma|drizzle/,
  analytics: /posthog|plausible|mixpanel|ga4|analytics|amplitude/,
}

/** Whether the project was drawn from an idea and has no folder yet. */
export function isUnlinkedIdea({ repo, stage }: Pick<Assessed, 'repo' | 'stage'>): boolean {
  const { full_name: key, project_path: folder } = repo
  // A linked folder always makes this false. Without one, "idea:shop" is true at any stage, and
  // "local:shop" is true only while its stage is "idea".
  return !folder && (key.startsWith('idea:') || (key.startsWith('local:') && stage === 'idea'))
}

/**
 * The last argument holds two sentences, the first for a project that is still an idea and the
 * second for one that was looked at. Swapping them would compile and show the wrong text.
 */
function missing(
  key: ProjectFact['key'],
  label: string,
  isIdea: boolean,
  [planned, detected]: readonly [planned: string, detected: string],
): ProjectFact {
  return {
    key,
    label,
    tool: null,
    value: isIdea ? 'Not set' : 'Not found',
    detail: isIdea ? planned : detected,
    state: 'missing',
    provenance: isIdea ? 'planned' : 'detected',
    link: { label: 'Connect' },
  }
}

function named(key: 'host' | 'database' | 'analytics', label: string, name: string, isIdea: boolean) {
  // A name worded as a recommendation counts as planned even in a project with code. Planned tools
  // get the state "unknown" rather than "ok", so that a plan is not presented as something found.
  const isPlanned = isIdea || isRecommendation(name)
  const provenance: Provenance = isPlanned ? 'planned' : 'detected'
  return {
    key,
    label,
    tool: toolRefFrom(name, key, provenance),
    value: name,
    detail: isPlanned ? PLANNED : '',
    state: isPlanned ? 'unknown' : 'ok',
    provenance,
  } satisfies ProjectFact
}

function codeProvider(address: string | null): LogoRef & { kind: 'provider' } {
  const host = siteHost(address ?? '')
  // Looks for the provider's name anywhere in the host. A missing address, or a host with neither
  // name in it, gives "github".
  const id = ['gitlab', 'bitbucket'].find((name) => host.includes(name)) ?? 'github'
  return { kind: 'provider', id }
}

export function codeFact(roadmap: Assessed): ProjectFact {
  const { full_name: key, project_path: folder, project_url: address, default_branch: branch } = roadmap.repo
  const fact = { key: 'code', label: 'Code', state: 'ok', provenance: 'detected' } as const
  const tool = { role: 'code', provenance: 'detected' } as const
  // Checked before the folder, so a project with both a repository key and a folder is shown by
  // its repository. Without an address, the spreads below add nothing and the fact has no link.
  if (!NO_CODE_HOST.test(key)) {
    const logo = codeProvider(address)
    return {
      ...fact,
      tool: { ...tool, id: `code:${logo.id}`, name: logo.id, logo, ...(address && { url: address }) },
      value: key,
      detail: branch && `Branch ${branch}`,
      ...(address && { link: { label: 'Open', href: address } }),
    }
  }
  if (folder) {
    return {
      ...fact,
      tool: { ...tool, id: `code:${folder}`, name: folder, logo: { kind: 'app', name: folder } },
      value: shortRepoName(key) || folder,
      detail: ownLine('On this Mac'),
    }
  }
  // Reached by a "local:" or "idea:" key without a folder. For an idea this is still to come and
  // so "planned"; otherwise the missing folder is "inferred".
  return {
    ...fact,
    tool: null,
    value: 'Not connected',
    detail: 'No project folder linked yet.',
    state: 'missing',
    provenance: isUnlinkedIdea(roadmap) ? 'planned' : 'inferred',
    link: { label: 'Connect' },
  }
}

export function hostFact(roadmap: Assessed): ProjectFact {
  const hosting = roadmap.stack.hosting.trim()
  const isIdea = isUnlinkedIdea(roadmap)
  // Only the exact word counts as no answer, in any case: "Unknown" leads to the missing fact,
  // while a longer text that contains it is shown as the name.
  if (hosting && !/^unknown$/i.test(hosting)) return named('host', 'Hosting', hosting, isIdea)
  return missing('host', 'Hosting', isIdea, ['No hosting chosen yet.', 'No hosting detected yet.'])
}

export function domainFact(roadmap: Assessed): ProjectFact {
  const { live_url: address, live_url_ok: isReached } = roadmap
  const host = siteHost(address ?? '')
  // An address from which no host can be read is treated like no address, because the host is both
  // the value shown and part of the tool's id.
  if (!address || !host) {
    const details = ['No live site linked yet.', 'No live site yet.'] as const
    return missing('domain', 'Live site', isUnlinkedIdea(roadmap), details)
  }
  const provenance: Provenance = isReached ? 'detected' : 'inferred'
  const fact = { key: 'domain', label: 'Live site', value: host, provenance } as const
  const tool = {
    id: `domain:${host}`,
    name: host,
    role: 'domain',
    logo: { kind: 'site', host },
    provenance,
  } as const
  // An address that failed its check is still shown, but asks for attention and gets no link. A
  // check with no result lands here too, since anything falsy counts as not reached.
  if (!isReached)
    return { ...fact, tool, detail: 'On file but not reachable when last checked.', state: 'attention' }
  return {
    ...fact,
    tool: { ...tool, url: address },
    detail: 'Reachable',
    state: 'ok',
    link: { label: 'Open', href: address },
  }
}

export function roleFact(
  key: 'database' | 'analytics',
  label: string,
  dependencies: readonly string[],
  isIdea: boolean,
): ProjectFact {
  // The first matching dependency in the given order wins, and later ones are ignored. The
  // patterns are lower case and match anywhere in the normalized name, so a name that contains
  // "prisma" counts as a database.
  const found = dependencies.find((name) => ROLE_TOOLS[key].test(normalizeTool(name)))
  if (found) return named(key, label, found, isIdea)
  // The label also forms the sentence: "Database" gives "No database chosen yet." for an idea and
  // "No database detected yet." otherwise.
  const what = label.toLowerCase()
  return missing(key, label, isIdea, [`No ${what} chosen yet.`, `No ${what} detected yet.`])
}
