import type { AtlasKnowledgePack } from '../../../../shared/atlas/document.ts'
import { TOOL_KEY_PREFIX } from '../../../../shared/atlas/select.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { pause } from '../../../../shared/util/pause.ts'
import type { KnowledgeTool } from '../../for-ask/tools/knowledge-tool.ts'
import { createDocsRecords } from './docs-records.ts'
import type { DocsSearchHit } from './docs-search.ts'
import {
  FLY_BUDGET_MS,
  FLY_MAX_PAGES,
  FLY_MAX_QUEUE,
  FLY_PER_HOST_DELAY_MS,
  FLY_SEARCH_EVERY_MS,
  FLY_TRIGGER_EVERY_MS,
} from './limits.ts'
import { hostOf } from './page-fetcher.ts'
import { type DocsRequest, readDocs } from './read-docs.ts'

export interface DocsFlyDeps {
  /** Holds the packs between starts. */
  folder: string
  /** Only the hosts of their documentation are read. */
  tools: readonly KnowledgeTool[]
  /** Whether the keys for Windows are wanted, not those for a Mac. */
  isForWindows: boolean
  /** Must check each address and not follow redirects by itself. */
  fetch: typeof fetch
  search(name: string): Promise<DocsSearchHit[]>
  /** A search goes out in the user's name. */
  searchAllowed(): boolean | Promise<boolean>
  upload(pack: AtlasKnowledgePack, details: { candidateCount: number }): unknown
  onPacks(packs: readonly AtlasKnowledgePack[]): void
  resolveBundleId(name: string): Promise<string | undefined>
  isOnline(): boolean
  now?(): number
  log?(line: string): void
  budgetMs?: number
  perHostDelayMs?: number
}

const keyOf = ({ name, bundleId, origin, toolId }: DocsRequest): string =>
  bundleId || (toolId && TOOL_KEY_PREFIX + toolId) || origin || `name:${name.trim().toLowerCase()}`

const hostsOf = (tools: readonly KnowledgeTool[]): ReadonlySet<string> =>
  new Set(
    tools
      .flatMap(({ docs }) => Object.values(docs ?? {}))
      .filter((address) => address.startsWith('https://'))
      .map(hostOf),
  )

/** Reads the official documentation of the tools that the user asks about, one after another, in the background. */
export function createDocsFly(deps: DocsFlyDeps) {
  const { folder, tools, onPacks, searchAllowed, upload, now = Date.now, log = console.log } = deps
  const { budgetMs = FLY_BUDGET_MS, perHostDelayMs = FLY_PER_HOST_DELAY_MS } = deps
  const records = createDocsRecords({ folder, onPacks, now })
  const allowHosts = hostsOf(tools)
  const stopped = new AbortController()
  const queue = new Map<string, DocsRequest>()
  let loaded: Promise<void> | undefined
  let run: Promise<void> | undefined

  async function search(key: string, name: string): Promise<DocsSearchHit[]> {
    if (records.since('searches', key) < FLY_SEARCH_EVERY_MS || !(await searchAllowed())) return []
    await records.note('searches', key)
    return deps.search(name)
  }

  async function read(key: string, request: DocsRequest): Promise<void> {
    await records.note('triggers', key)
    const found = await readDocs(request, {
      tools,
      allowHosts,
      now,
      perHostDelayMs,
      maxPages: FLY_MAX_PAGES,
      isForWindows: deps.isForWindows,
      fetch: deps.fetch,
      resolveBundleId: deps.resolveBundleId,
      search: (name) => search(key, name),
      signal: AbortSignal.any([stopped.signal, AbortSignal.timeout(budgetMs)]),
    })
    if (stopped.signal.aborted) return
    const { pack, candidates, droppedSuspect, docsHosts, empty } = found
    const candidateCount = candidates.length
    await records.remember({
      key,
      name: request.name,
      fetchedAt: now(),
      docsHosts,
      candidateCount,
      ...(pack ? { pack } : { empty }),
    })
    const read = pack ? `${pack.topics.length} topics, ${droppedSuspect} suspect texts dropped` : empty
    log(`[jarn-atlas] docs on the fly for ${request.name}: ${read}`)
    if (pack) await upload(pack, { candidateCount })
  }

  const isDone = (key: string) =>
    records.hasFresh(key) || records.since('triggers', key) < FLY_TRIGGER_EVERY_MS

  async function work(): Promise<void> {
    await loaded
    for (let [next] = queue; next && !stopped.signal.aborted; [next] = queue) {
      const [key, request] = next
      queue.delete(key)
      if (isDone(key)) continue
      await read(key, request).catch((error) =>
        log(`[jarn-atlas] docs on the fly failed for ${request.name}: ${messageOf(error)}`),
      )
    }
    run = undefined
  }

  return {
    /** Loads what earlier runs have read. */
    start(): Promise<void> {
      loaded = records.load()
      return loaded
    },
    /** Has a tool's documentation read, unless that was done lately. Returns at once. */
    request(tool: DocsRequest): void {
      const key = keyOf(tool)
      // Without a connection the job would find nothing, and that would be remembered for a day.
      if (!tool.name.trim() || isDone(key) || !deps.isOnline()) return
      queue.delete(key)
      queue.set(key, tool)
      const [oldest] = queue.keys()
      if (queue.size > FLY_MAX_QUEUE) queue.delete(oldest!)
      run ??= pause(0).then(work)
    },
    forgetAsked(): Promise<void> {
      queue.clear()
      return records.forgetAsked()
    },
    /** Settles when no request is left. */
    idle: async (): Promise<void> => run,
    stop: () => stopped.abort(),
  }
}
