import type { AtlasKnowledgePack } from '../../../../shared/atlas/document.ts'
import { definedFields } from '../../../../shared/util/present.ts'
import { knowledgeTerms } from '../../for-ask/ranking/terms.ts'
import type { KnowledgeTool } from '../../for-ask/tools/knowledge-tool.ts'
import { type BuiltPack, buildPack } from '../pack/build-pack.ts'
import { createLinkChoice } from './choose-links.ts'
import type { DocsSearchHit } from './docs-search.ts'
import { FLY_TEXT_MAX } from './limits.ts'
import { createPageFetcher, type FetchedPage, type FetcherOptions, hostOf } from './page-fetcher.ts'

/** A tool whose documentation is wanted. */
export interface DocsRequest {
  name: string
  bundleId?: string
  origin?: string
  /** Present when other tools have the same origin. */
  toolId?: string
  /** What the user wants to know. It only decides which pages are read first. */
  about?: string
}

interface ReadDocsDeps extends Omit<FetcherOptions, 'hosts'> {
  tools: readonly KnowledgeTool[]
  isForWindows: boolean
  /** The hosts that may be read at all. */
  allowHosts: ReadonlySet<string>
  /** Finds documentation pages by a web search, when that is allowed now. */
  search(name: string): Promise<DocsSearchHit[]>
  resolveBundleId(name: string): Promise<string | undefined>
}

interface DocsFinding extends BuiltPack {
  docsHosts: string[]
  /** Why there is no pack. */
  empty?: string
}

const toolOf = ({ name, bundleId, origin }: DocsRequest, tools: readonly KnowledgeTool[]) =>
  tools.find((tool) =>
    bundleId
      ? tool.bundleId === bundleId || tool.bundleIds?.includes(bundleId)
      : tool.names.includes(name.toLowerCase()) && (!origin || tool.origin === origin),
  )

/** What the atlas finds the tool's pack by. Undefined for a name that belongs to no known or installed application. */
async function appOf(
  { name, bundleId, origin, toolId }: DocsRequest,
  known: KnowledgeTool | undefined,
  { resolveBundleId }: ReadDocsDeps,
): Promise<AtlasKnowledgePack['app'] | undefined> {
  if (bundleId || origin) return definedFields({ bundleId, origin, toolId })
  const installed = await resolveBundleId(name)
  return installed || known ? definedFields({ bundleId: installed, toolId: known?.id }) : undefined
}

/** Of tools with one origin, as Google's editors, the help lies in one folder. A page is about the tool that it names most. */
function subjectOf(tool: KnowledgeTool | undefined, tools: readonly KnowledgeTool[]) {
  const others = tools.filter(({ id, origin }) => tool?.origin && id !== tool.id && origin === tool.origin)
  const timesNamed = (text: string, { name }: KnowledgeTool) => text.split(name).length - 1
  const isOthers = (text: string) => others.some((other) => timesNamed(text, other) > timesNamed(text, tool!))
  return {
    isOthers,
    isTools: (text: string) => others.length === 0 || (timesNamed(text, tool!) > 0 && !isOthers(text)),
  }
}

/** Reads a tool's official documentation and puts together what it says. */
export async function readDocs(request: DocsRequest, deps: ReadDocsDeps): Promise<DocsFinding> {
  const { tools, allowHosts, signal } = deps
  const nothing = (empty: string, docsHosts: string[] = []): DocsFinding => ({
    candidates: [],
    droppedSuspect: 0,
    docsHosts,
    empty,
  })
  const known = toolOf(request, tools)
  const app = await appOf(request, known, deps)
  if (!app) return nothing('unknown-app')
  const isAllowed = (address: string) => allowHosts.has(hostOf(address))
  let starts = Object.values(known?.docs ?? {}).filter(isAllowed)
  if (starts.length === 0) starts = (await deps.search(request.name)).map(({ url }) => url).filter(isAllowed)
  if (starts.length === 0) return nothing('no-docs')

  const docsHosts = [...new Set(starts.map(hostOf))]
  const fetcher = createPageFetcher({ ...deps, hosts: new Set(docsHosts) })
  const choice = createLinkChoice(starts, [...knowledgeTerms(request.about ?? '')])
  const subject = subjectOf(known, tools)
  const addLinks = (page: FetchedPage | undefined) =>
    choice.add((page?.links ?? []).filter(({ label }) => !subject.isOthers(label)))
  const indexes = docsHosts.map((host) => `https://${host}/llms.txt`)
  for (const address of [...starts, ...indexes]) addLinks(await fetcher.fetchPage(address))
  let length = fetcher.pages.reduce((sum, { text }) => sum + text.length, 0)
  for (let link = choice.next(); link && fetcher.isOpen() && length < FLY_TEXT_MAX; link = choice.next()) {
    const page = await fetcher.fetchPage(link.url, link.title)
    addLinks(page)
    length += page?.text.length ?? 0
  }
  if (fetcher.pages.length === 0) return nothing(signal.aborted ? 'out-of-time' : 'unreachable', docsHosts)

  const pages = fetcher.pages.filter(({ text }) => subject.isTools(text))
  const built = buildPack({ name: request.name, app, isForWindows: deps.isForWindows }, pages)
  return built.pack ? { ...built, docsHosts } : nothing('nothing-found', docsHosts)
}
