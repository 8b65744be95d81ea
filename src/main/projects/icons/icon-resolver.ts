/*
 * Answers icon requests from a cache, from an equal lookup already under way, or by a new lookup.
 * The JSON text of the checked and trimmed request is the key of both maps. A lookup tries the
 * site first and then, unless a tool is named, the project's files. A time limit turns a slow
 * lookup into a miss, and misses are cached too, for 30 seconds instead of 10 minutes.
 */
import { isAbsolute } from 'node:path'
import type { ProjectIcon } from '../../../shared/ipc/project-knowledge.ts'
import { asObject } from '../../../shared/util/json.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { FetchResource } from './fetch-resource.ts'
import { iconLinks } from './icon-links.ts'
import { IMAGE_MAX_BYTES, normalizeProjectIcon } from './normal-icon.ts'
import { repositoryIcon } from './repository-icon.ts'
import { siteAddress, toolSiteFromMetadata } from './tool-site.ts'

const PAGE_MAX_BYTES = 512_000
const TIMEOUT_MS = 6500
const FIELD_MAX = 2048
const CACHED_MAX = 128
const RUNNING_MAX = 32
const FOUND_TTL_MS = 10 * 60_000
const MISSED_TTL_MS = 30_000
const PAGE_ICONS_MAX = 2

interface ResolverDeps {
  fetchResource: FetchResource
  /** Whether files of the folder may be read. */
  isReadable(folder: string): Promise<boolean>
  timeoutMs?: number
  now?(): number
}

const FIELDS = ['projectPath', 'liveUrl', 'repoFullName', 'toolName'] as const
type Request = Record<(typeof FIELDS)[number], string>

function requestOf(sent: unknown): Request | null {
  const fields = asObject(sent)
  // An absent field counts as an empty string, so requests that differ only in that share one key.
  const values = FIELDS.map((name) => fields?.[name] ?? '')
  const isValid = values.every((value) => typeof value === 'string' && value.length <= FIELD_MAX)
  return fields && isValid
    ? (Object.fromEntries(FIELDS.map((name, at) => [name, String(values[at]).trim()])) as Request)
    : null
}

/** Finds the icon of a project or of a tool that it uses: on its site, else among the project's files. Never rejects. */
export function createProjectIconResolver(
  deps: ResolverDeps,
): (request: unknown) => Promise<ProjectIcon | null> {
  const { fetchResource, isReadable, timeoutMs = TIMEOUT_MS, now = Date.now } = deps
  const answers = new Map<string, { icon: ProjectIcon | null; until: number }>()
  const running = new Map<string, Promise<ProjectIcon | null>>()

  async function siteIcon(site: string, signal: AbortSignal): Promise<ProjectIcon | null> {
    const page = await fetchResource(site, signal, PAGE_MAX_BYTES).catch(() => null)
    const links = page && /html/i.test(page.contentType) ? iconLinks(page.bytes.toString()) : []
    // Tries two links of the page at most, then the usual address. That last try also happens when
    // the page could not be fetched or is not HTML.
    for (const link of [...links.slice(0, PAGE_ICONS_MAX), '/favicon.ico']) {
      const url = URL.parse(link, page?.url ?? site)?.href
      if (!url || signal.aborted) continue
      const image = await fetchResource(url, signal, IMAGE_MAX_BYTES).catch(() => null)
      const src = image && (await normalizeProjectIcon(image.bytes))
      if (src) return { src, source: 'site', location: image.url }
    }
    return null
  }

  async function look({ projectPath, liveUrl, toolName }: Request, signal: AbortSignal) {
    const folder = isAbsolute(projectPath) && (await isReadable(projectPath)) ? projectPath : ''
    const ofTool = () => (liveUrl ? siteAddress(liveUrl) : folder && toolSiteFromMetadata(folder, toolName))
    const site = toolName ? await ofTool() : liveUrl
    const icon = site ? await siteIcon(site, signal) : null
    // A tool gets no icon from the folder, because those files would show the project and not the
    // tool.
    return icon ?? (folder && !toolName ? repositoryIcon(folder, normalizeProjectIcon, signal) : null)
  }

  async function resolve(key: string, request: Request): Promise<ProjectIcon | null> {
    const stop = new AbortController()
    const lookup = look(request, stop.signal).catch(() => null)
    const icon = await settledWithin(lookup, timeoutMs, null)
    // After a timeout the lookup is still going; this makes its fetches and loops stop.
    stop.abort()
    running.delete(key)
    // Deleting first moves a renewed key to the end of the map, so the first key is the one stored
    // longest ago and goes when 128 are held.
    answers.delete(key)
    if (answers.size >= CACHED_MAX) answers.delete(answers.keys().next().value!)
    answers.set(key, { icon, until: now() + (icon ? FOUND_TTL_MS : MISSED_TTL_MS) })
    return icon
  }

  return async (sent) => {
    const request = requestOf(sent)
    if (!request || !(request.projectPath || request.liveUrl)) return null
    const key = JSON.stringify(request)
    const known = answers.get(key)
    if (known && now() < known.until) return known.icon
    // With 32 lookups running, a new key gets null without a cache entry, so a later call can try
    // again. An equal request still joins its running lookup.
    const lookup = running.get(key) ?? (running.size < RUNNING_MAX ? resolve(key, request) : null)
    // Runs before the delete in resolve, which comes only after an await.
    if (lookup) running.set(key, lookup)
    return lookup
  }
}
