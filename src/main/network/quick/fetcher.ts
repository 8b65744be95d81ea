/*
 * Answers requests for small JSON documents from a memory cache or the network. A request is
 * checked first, then looked up in the cache, and only then sent, with failures returned as values
 * with a reason. Answers with a lifetime of at least an hour are also written to a file, if a path
 * is given, and the constructor loads them again. The order of the cache's entries carries
 * meaning: it decides what is dropped, in memory and on loading.
 */
import { readFileSync, rmSync } from 'node:fs'
import { z } from 'zod'
import type { QuickFetchFailure, QuickFetchResult } from '../../../shared/ipc/web-reads.ts'
import { readCapped } from '../../../shared/page-text/read-capped.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { asObject, numberOr, textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import { writeFileAtomicSync } from '../../storage/atomic-files.ts'
import { QUICK_USER_AGENT, quickUrlAllowed } from './hosts.ts'

const URL_MAX = 2000
const BODY_MAX_BYTES = 256 * 1024
const QUICK_MAX_TTL_MS = 30 * 24 * 3_600_000
const QUICK_MIN_TIMEOUT_MS = 500
const QUICK_DEFAULT_TIMEOUT_MS = 4000
const QUICK_MAX_TIMEOUT_MS = 10_000
export const MAX_ENTRIES = 200
export const PERSIST_MIN_TTL_MS = 3_600_000

/**
 * Arrays pass as well as objects. A bare null, number or string is refused as a document.
 */
const isDocument = (value: unknown): value is object => typeof value === 'object' && value !== null

/**
 * The host is checked again on loading, so an entry for a host that has left the list is not
 * served from the file.
 */
const StoredPair = z.tuple([
  z.string().refine(quickUrlAllowed),
  z.object({ at: z.number(), ttl: z.number(), json: z.custom<object>(isDocument) }),
])
type QuickCacheEntry = z.infer<typeof StoredPair>[1]

interface QuickFetcherDeps {
  fetch: typeof fetch
  now?(): number
  cachePath?: string
}

/** Fetches small JSON documents from the listed hosts, and keeps them for as long as the caller asks. */
export class QuickFetcher {
  /** Least recently used first. */
  readonly #cache = new Map<string, QuickCacheEntry>()
  readonly #deps: QuickFetcherDeps
  readonly #now: () => number

  constructor(deps: QuickFetcherDeps) {
    this.#deps = deps
    this.#now = deps.now ?? Date.now
    this.#load()
  }

  get isEmpty(): boolean {
    return this.#cache.size === 0
  }

  /** The addresses name what the user asked about. */
  erase(): void {
    this.#cache.clear()
    if (this.#deps.cachePath) rmSync(this.#deps.cachePath, { force: true })
  }

  /** Never rejects. */
  async fetchJson(request: unknown): Promise<QuickFetchResult> {
    const startedAt = this.#now()
    const ms = () => this.#now() - startedAt
    const failed = (reason: QuickFetchFailure, detail?: string): QuickFetchResult => ({
      ok: false,
      reason,
      ...(detail && { detail }),
      ms: ms(),
    })
    const given = asObject(request) ?? {}
    const url = textOr(given.url, '')
    // The input is untyped, and textOr gives an empty string for a missing address, which ends
    // here too.
    if (!url || url.length > URL_MAX) return failed('bad-request', 'no url')
    if (!quickUrlAllowed(url)) return failed('host-not-allowed', url.slice(0, 80))

    const ttl = clamp(numberOr(given.ttlMs, 0), 0, QUICK_MAX_TTL_MS)
    // A lifetime of 0, which is also the default, neither reads the cache nor writes to it.
    const kept = ttl > 0 && this.#cache.get(url)
    // The shorter lifetime wins. An answer stored for 10 minutes and now 5 minutes old serves a
    // caller who accepts 6 minutes, but not one who accepts 3.
    if (kept && startedAt - kept.at <= Math.min(kept.ttl, ttl)) {
      // A hit moves the entry to the newest end, so that entries in use are dropped last.
      setNewest(this.#cache, url, kept, MAX_ENTRIES)
      return { ok: true, json: kept.json, ms: ms(), cached: true }
    }

    // Zero, or a value that rounds to it, means the default of 4000 ms. Other values are clamped,
    // so 100 becomes 500.
    const askedMs = Math.round(numberOr(given.timeoutMs, 0)) || QUICK_DEFAULT_TIMEOUT_MS
    const timeoutMs = clamp(askedMs, QUICK_MIN_TIMEOUT_MS, QUICK_MAX_TIMEOUT_MS)
    const signal = AbortSignal.timeout(timeoutMs)
    try {
      const headers = { accept: 'application/json', 'user-agent': QUICK_USER_AGENT }
      // A redirect could lead off the list of hosts.
      const response = await this.#deps.fetch(url, { headers, redirect: 'error', signal })
      const body = await readCapped(response, response.ok ? BODY_MAX_BYTES : 0)
      if (!response.ok) return failed('http', String(response.status))
      const json: unknown = JSON.parse(body)
      if (!isDocument(json)) return failed('bad-response')
      if (ttl > 0) this.#put(url, { at: this.#now(), ttl, json })
      return { ok: true, json, ms: ms(), cached: false }
    } catch (error) {
      // The signal tells a timeout from other errors. A body that is not valid JSON also lands
      // here and is reported as network.
      return signal.aborted ? failed('timeout', `${timeoutMs}ms`) : failed('network', messageOf(error))
    }
  }

  #put(url: string, entry: QuickCacheEntry): void {
    setNewest(this.#cache, url, entry, MAX_ENTRIES)
    const { cachePath } = this.#deps
    if (!cachePath || entry.ttl < PERSIST_MIN_TTL_MS) return
    // The file is replaced as a whole, so it gets all long-lived entries and not just the new one,
    // still in order of use.
    const lasting = [...this.#cache].filter(([, { ttl }]) => ttl >= PERSIST_MIN_TTL_MS)
    try {
      writeFileAtomicSync(cachePath, JSON.stringify(lasting), { flush: false })
    } catch {
      // The next long-lived answer writes the whole file again.
    }
  }

  #load(): void {
    if (!this.#deps.cachePath) return
    try {
      const stored = z.array(z.unknown()).parse(JSON.parse(readFileSync(this.#deps.cachePath, 'utf8')))
      // The newest entries are at the end, so a longer file loses its oldest ones.
      for (const item of stored.slice(-MAX_ENTRIES)) {
        const pair = StoredPair.safeParse(item).data
        // Each item is judged alone, so one damaged or expired entry does not cost the others.
        if (pair && this.#now() - pair[1].at <= pair[1].ttl) this.#cache.set(...pair)
      }
    } catch {
      // A missing or damaged cache starts empty.
    }
  }
}
