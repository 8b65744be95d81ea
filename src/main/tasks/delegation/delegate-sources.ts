import { fileURLToPath } from 'node:url'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { isWebLink } from '../../../shared/loop/plan/ids.ts'
import type { Situation } from '../../../shared/loop/situation.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { expandHome } from '../../../shared/util/expand-home.ts'
import { siteHost } from '../../../shared/util/site-host.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { urlDecoded } from '../../../shared/util/url-decoded.ts'

const SOURCES_MAX = 12
const SECTION_CHARS = 120
/** Beside line breaks, models separate sources by commas. A path may contain one too. */
const SEPARATOR = /\s*\n\s*|\s*,\s*(?=(?:\/|~|[a-z]:\\|file:|https?:))/i

/** Something that delegated work reads. */
export interface DelegateSource {
  kind: 'path' | 'url'
  /** An absolute path, or a web address. */
  ref: string
  /** The part of the document that the user had open. */
  section?: string
  /** The title of the browser tab that it comes from. */
  label?: string
  /** A page of a connected service, whose own tools read it better than a browser. */
  ofService?: true
}

type PathRules = Pick<OperatingSystem, 'path' | 'homeFolder' | 'name'>
type Surroundings = Pick<Situation, 'tabs' | 'services'>

function fileUrlPath(link: string, { path, name }: PathRules): DelegateSource | undefined {
  const url = URL.parse(link)
  if (url?.protocol !== 'file:' || (url.hostname && url.hostname !== 'localhost')) return undefined
  const section = urlDecoded(url.hash.slice(1)).trim().slice(0, SECTION_CHARS)
  const ref = attempt(() => fileURLToPath(`file://${url.pathname}`, { windows: name === 'win32' }))
  return ref && path.isAbsolute(ref) ? { kind: 'path', ref, ...(section && { section }) } : undefined
}

/** One reference of a plan as a source. Undefined for what is neither a file nor a page. */
function sourceOf(given: string, { tabs }: Surroundings, os: PathRules): DelegateSource | undefined {
  const text = given.trim().replace(/^project:/, '')
  const tab = tabs.find(({ id }) => id === text)
  if (tab) return tab.url ? { kind: 'url', ref: tab.url, label: tab.title } : undefined
  if (/^file:/i.test(text)) return fileUrlPath(text, os)
  if (isWebLink(text)) return { kind: 'url', ref: text }
  const path = expandHome(text, os.homeFolder)
  const isPath = os.path.isAbsolute(path) && !/\s{2}|[\r\n]/.test(path) && !path.split(/[\\/]/).includes('..')
  return isPath ? { kind: 'path', ref: trimEndChars(path, '/\\') || path } : undefined
}

function isServicePage(address: string, services: Surroundings['services']): boolean {
  const labels = siteHost(address).split('.')
  return services.some(({ id }) => labels.includes(id.toLowerCase().split('_')[0]!))
}

/** What the references name, each once. */
export function delegateSources(
  references: readonly unknown[],
  surroundings: Surroundings,
  os: PathRules,
): DelegateSource[] {
  const sources: DelegateSource[] = []
  const texts = references.flat().filter((each) => typeof each === 'string')
  for (const text of texts.flatMap((each) => each.split(SEPARATOR))) {
    const source = sourceOf(text, surroundings, os)
    if (!source) continue
    if (source.kind === 'url' && isServicePage(source.ref, surroundings.services)) source.ofService = true
    const listed = sources.find(({ ref }) => ref === source.ref)
    if (!listed) sources.push(source)
    else if (source.section) listed.section ??= source.section
  }
  return sources.slice(0, SOURCES_MAX)
}
