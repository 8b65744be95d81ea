import pMap from 'p-map'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson } from '../../../../shared/util/json.ts'
import { listOf, objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { type FactDraft, firstOfEachId } from '../../facts/fact.ts'
import type { Host } from '../app-folders.ts'
import { MINUTE_MS, type WorldReader } from '../reader.ts'
import { githubSlug } from './git-info.ts'
import { type ProjectDeps, projectFact } from './repos.ts'

const RECORDS_MAX = 200
const DOMAINS_MAX = 3
const CONCURRENCY = 8
const DOMAIN = /^[a-z\d.-]+\.[a-z]{2,}$/i

function folderOf(record: JsonObject, os: Host): string {
  const folder = trimmedText(record.folder)
  return os.path.isAbsolute(folder) ? folder : ''
}

const textsOf = (value: unknown) => listOf(value).flatMap((each) => trimmedText(each) || [])

async function recordFacts(
  record: JsonObject,
  { os, isBlocked, describe }: ProjectDeps,
): Promise<FactDraft[]> {
  const path = folderOf(record, os)
  if (path && isBlocked(path)) return []
  const name = trimmedText(record.brand) || textsOf(record.names)[0]
  const slug = githubSlug(trimmedText(asObject(record.repo)?.url))
  const sites = textsOf(record.domains).flatMap((domain) => (DOMAIN.test(domain) ? `https://${domain}` : []))
  const links = sites.slice(0, DOMAINS_MAX).map((url) => ({
    id: `link:${url}`,
    kind: 'link',
    attrs: { url, for: name ? `${name} live site` : 'live site' },
  }))
  if (!slug && !path) return links
  const description = path ? await describe(path) : {}
  return [projectFact(os, { name, path, slug }, description, presentFields({ site: sites[0] })), ...links]
}

/** `readRegistry` resolves to null when there is no registry file. */
export const registryReader = (
  readRegistry: () => Promise<string | null>,
  deps: ProjectDeps,
): WorldReader => ({
  source: 'project-registry',
  ttlMs: 10 * MINUTE_MS,
  async read() {
    const records = parseJson((await readRegistry()) ?? '[]')
    if (!Array.isArray(records)) return null
    const latest = objectsOf(records).slice(-RECORDS_MAX)
    const facts = await pMap(latest, (record) => recordFacts(record, deps), { concurrency: CONCURRENCY })
    return firstOfEachId(facts.flat())
  },
})

export function registryFolders(registry: string | null, os: Host): string[] {
  return objectsOf(parseJson(registry ?? '')).flatMap((record) => folderOf(record, os) || [])
}
