import { readFile } from 'node:fs/promises'
import type { AtlasDocument } from '../../../shared/atlas/document.ts'
import { parseAtlasDocument } from '../../../shared/atlas/validate/document.ts'
import type { AtlasCapabilities } from '../../../shared/backend/protocol/atlas.ts'
import { asObject, type JsonObject, numberOr, parseJson, textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { listOf } from '../../../shared/util/present.ts'
import { discard, type EdgeClientDeps, fetchAuthed } from '../../backend/call-frame.ts'
import { ReplyTooLarge, textPieces } from '../../backend/reply-text.ts'
import { edgeEndpoint } from '../../config/function-address.ts'
import { writeFileAtomic } from '../../storage/atomic-files.ts'
import type { MetApps } from './met-apps.ts'

const CACHE_FILE_VERSION = 1
const MAX_CACHE_BYTES = 8_000_000
const ETAG_MAX_CHARS = 200
const ATLAS_FETCH_TIMEOUT_MS = 15_000
export const ATLAS_MIN_SYNC_INTERVAL_MS = 6 * 60 * 60_000
export const ATLAS_RETRY_AFTER_FAILURE_MS = 10 * 60_000
export const ATLAS_CAPABILITIES_TTL_MS = 24 * 60 * 60_000

const NO_CAPABILITIES: AtlasCapabilities = { docsSearch: false }
const readCapabilities = (value: unknown): AtlasCapabilities => ({
  docsSearch: asObject(value)?.docsSearch === true,
})

export type SyncResult = 'skipped' | 'unchanged' | 'updated' | 'failed'

export interface AtlasSyncDeps {
  access: EdgeClientDeps
  cachePath: string
  met: MetApps
  onDocument(document: AtlasDocument): void
  now(): number
}

/** Keeps the service's document for the user's applications, in memory and in a cache file. */
export function createAtlasSync({ access, cachePath, met, onDocument, now }: AtlasSyncDeps) {
  let document: AtlasDocument | undefined
  let etag = ''
  /** The time of the last good reply; 0 before any. */
  let fetchedAt = 0
  let failedAt = 0
  let synced: readonly string[] = []
  let capabilities = NO_CAPABILITIES
  let capabilitiesAt = 0
  let loading: Promise<void> | undefined
  let running: Promise<SyncResult> | undefined

  const endpoint = () => access.supabaseAnonKey && edgeEndpoint(access.supabaseUrl, 'desktop-atlas')

  async function readCache(): Promise<void> {
    const text = await readFile(cachePath, 'utf8').catch(() => '')
    const cache = text.length <= MAX_CACHE_BYTES ? asObject(parseJson(text)) : null
    if (cache?.v !== CACHE_FILE_VERSION) return
    met.restore(cache.apps)
    synced = listOf(cache.synced).filter((key) => typeof key === 'string')
    document = parseAtlasDocument(cache.document).document
    etag = textOr(cache.etag, '').slice(0, ETAG_MAX_CHARS)
    fetchedAt = numberOr(cache.fetchedAt, 0)
    capabilities = readCapabilities(cache.capabilities)
    capabilitiesAt = numberOr(cache.capabilitiesAt, 0)
    onDocument(document)
  }

  function load(): Promise<void> {
    loading ??= readCache()
    return loading
  }

  async function writeCache(): Promise<void> {
    const head = { v: CACHE_FILE_VERSION, etag, fetchedAt, apps: met.apps(), synced }
    const cache = { ...head, document, capabilities, capabilitiesAt }
    // The next sync writes it again.
    await writeFileAtomic(cachePath, JSON.stringify(cache), { flush: false }).catch(() => {})
  }

  /** Whether a sync would ask the service now. */
  function isDue(): boolean {
    if (!endpoint() || met.keys().length === 0) return false
    if (failedAt && now() - failedAt < ATLAS_RETRY_AFTER_FAILURE_MS) return false
    return now() - fetchedAt >= ATLAS_MIN_SYNC_INTERVAL_MS || met.keys().some((key) => !synced.includes(key))
  }

  function take(reply: JsonObject, newEtag: string): void {
    const { document: parsed, dropped } = parseAtlasDocument(reply)
    document = parsed
    etag = newEtag.length <= ETAG_MAX_CHARS ? newEtag : ''
    capabilities = readCapabilities(reply.capabilities)
    onDocument(document)
    console.log(
      `[jarn-atlas] synced ${parsed.entries.length} entries, ${parsed.packs.length} packs for ${met.apps().length} apps` +
        (dropped.length > 0 ? `, dropped ${dropped.length} malformed` : ''),
    )
  }

  async function ask(address: string): Promise<SyncResult> {
    const wanted = met.keys()
    const signal = AbortSignal.timeout(ATLAS_FETCH_TIMEOUT_MS)
    const headers = etag ? { 'If-None-Match': etag } : undefined
    const response = await fetchAuthed(access, `${address}?${met.query()}`, {
      method: 'GET',
      headers,
      signal,
    })
    const isUnchanged = response.status === 304
    if (!isUnchanged) {
      if (!response.ok) {
        discard(response)
        throw new Error(`status ${response.status}`)
      }
      let text = ''
      for await (const piece of textPieces(response, MAX_CACHE_BYTES)) text += piece
      const reply = asObject(parseJson(text))
      if (!reply) throw new Error('the reply is not JSON')
      take(reply, response.headers.get('etag') ?? '')
    }
    fetchedAt = now()
    capabilitiesAt = now()
    failedAt = 0
    synced = wanted
    await writeCache()
    return isUnchanged ? 'unchanged' : 'updated'
  }

  async function run(force: boolean): Promise<SyncResult> {
    const address = endpoint()
    if (!address || !(force || isDue())) return 'skipped'
    try {
      return await ask(address)
    } catch (error) {
      failedAt = now()
      const message = error instanceof ReplyTooLarge ? 'atlas too large' : messageOf(error)
      console.warn(`[jarn-atlas] sync failed (keeping the cached atlas): ${message}`)
      return 'failed'
    }
  }

  /** A call during a sync joins it; a forced one follows it. */
  async function sync(force = false): Promise<SyncResult> {
    await load()
    while (running !== undefined) {
      const result = await running
      if (!force) return result
    }
    running = run(force)
    try {
      return await running
    } finally {
      running = undefined
    }
  }

  let refreshedAt = Number.NEGATIVE_INFINITY
  return {
    load,
    sync,
    isDue,
    /** Everything is off while the last answer is too old; the service is then asked in the background. */
    capabilities(): AtlasCapabilities {
      if (capabilitiesAt && now() - capabilitiesAt <= ATLAS_CAPABILITIES_TTL_MS) return { ...capabilities }
      if (now() - refreshedAt >= ATLAS_RETRY_AFTER_FAILURE_MS) {
        refreshedAt = now()
        void sync(true)
      }
      return { ...NO_CAPABILITIES }
    },
  }
}
