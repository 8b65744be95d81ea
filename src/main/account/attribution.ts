import { ATTRIBUTION_KEYS, WEB_DISTINCT_ID_RE } from '../../shared/analytics/attribution.ts'
import type { InstallLookup } from '../../shared/backend/protocol/attribution.ts'
import { asObject, textOr } from '../../shared/util/json.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import type { SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'
import { postFunction } from './edge-post.ts'
import { readJson } from './session.ts'

const ATTRIBUTION_MAX_CHARS = 200
const ATTRIBUTION_ID_RE = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

const LOOKUP_DONE_KEY = 'jarn_install_attribution_done'
const ATTRIBUTION_ID_KEY = 'jarn_install_attribution_id'
const LOOKUP_TIMEOUT_MS = 10_000

/** The campaign that led to this install, by link parameter. */
export type InstallAttribution = Partial<Record<(typeof ATTRIBUTION_KEYS)[number], string>>

export function sanitizeAttribution(input: unknown): InstallAttribution | undefined {
  const fields = asObject(input) ?? {}
  const kept: InstallAttribution = {}
  for (const key of ATTRIBUTION_KEYS) {
    const value = fields[key]
    const text = typeof value === 'string' ? value.trim() : ''
    if (!text || (key === 'ph_did' && !WEB_DISTINCT_ID_RE.test(text))) continue
    kept[key] = text.slice(0, ATTRIBUTION_MAX_CHARS)
  }
  return Object.keys(kept).length > 0 ? kept : undefined
}

type Storage = Pick<SealedKeyValueStore, 'get' | 'set'>

export async function storedAttributionId(storage: Storage): Promise<string | undefined> {
  const id = await storage.get(ATTRIBUTION_ID_KEY)
  return textOr(id, undefined)
}

interface InstallLookupDeps {
  config: DesktopConfig
  storage: Storage
  signedIn(): Promise<boolean>
  setAttribution(attribution: InstallAttribution): void
  setWebDistinctId(id: string): void
}

/** Asks once per install, before anyone signs in, which visit of the web site it came from. */
export async function lookupInstallAttribution({
  config,
  storage,
  signedIn,
  setAttribution,
  setWebDistinctId,
}: InstallLookupDeps): Promise<'failed' | 'already_done' | 'signed_in' | 'none' | 'found'> {
  if (!config.supabaseUrl || !config.supabaseAnonKey) return 'failed'
  const keep = (key: string, value: unknown) => storage.set(key, value).catch(() => {})
  try {
    if ((await storage.get(LOOKUP_DONE_KEY)) === true) return 'already_done'
    if (await signedIn().catch(() => true)) {
      await keep(LOOKUP_DONE_KEY, true)
      return 'signed_in'
    }
    const response = await postFunction(
      config,
      'desktop-install-attribution',
      { action: 'lookup' } satisfies InstallLookup,
      { timeoutMs: LOOKUP_TIMEOUT_MS },
    )
    const reply = await readJson(response)
    if (!response.ok || reply?.ok !== true) return 'failed'
    await keep(LOOKUP_DONE_KEY, true)

    const { aid, attribution, ph_did } = reply
    if (typeof aid !== 'string' || !ATTRIBUTION_ID_RE.test(aid)) return 'none'
    await keep(ATTRIBUTION_ID_KEY, aid.toLowerCase())
    const visit = sanitizeAttribution(attribution)
    if (visit) setAttribution(visit)
    const visitor = sanitizeAttribution({ ph_did })?.ph_did
    if (visitor) setWebDistinctId(visitor)
    return 'found'
  } catch {
    return 'failed'
  }
}
