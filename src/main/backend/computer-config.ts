/*
 * Fetches the server's settings for computer turns, checks them field by field and keeps the last
 * good ones in memory and in the store, if there is one. refresh asks the backend when a fetch is
 * due or forced, freshWithin does so while no answer has arrived yet, and get never waits. They
 * share one running fetch, which begins only after the stored config was read. A failed fetch
 * leaves the settings alone and only sets the time of the next attempt. Capabilities are not
 * stored, so they are unknown after a restart.
 */
import type { ConfigRequest, ServerComputerConfig } from '../../shared/backend/protocol/computer-turn.ts'
import { asObject, type JsonObject } from '../../shared/util/json.ts'
import { settledWithin } from '../../shared/util/settled-within.ts'
import { functionAddress } from '../config/function-address.ts'
import type { SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'
import { type EdgeClientDeps, edgeAuthHeaders } from './call-frame.ts'
import { CLIENT_CAPS, type EdgeCaps, isWithin, noEdgeCaps, parseEdgeCaps } from './computer-caps.ts'
import { readJsonObject } from './reply-text.ts'

const EMPTY_SERVER_COMPUTER_CONFIG: ServerComputerConfig = { executor: null, claude: {} }
const TURNS_RANGE = [1, 200] as const
const COST_RANGE = [0.01, 100] as const

/** Reads an answer of the function, or a config that was stored. */
export function parseServerComputerConfig(raw: unknown): ServerComputerConfig {
  const given = asObject(raw) ?? {}
  // An answer nests the settings under computer, while a stored config is the bare object. Falling
  // back to the object itself lets one parser read both.
  const computer = asObject(given.computer) ?? given
  const { maxTurns, maxCostUsd, fallback } = asObject(computer.claude) ?? {}
  const claude: ServerComputerConfig['claude'] = {}
  // A number out of range is left out, not clamped: 30.9 turns become 30, but 201 turns leave
  // maxTurns unset.
  if (isWithin(maxTurns, TURNS_RANGE)) claude.maxTurns = Math.floor(maxTurns)
  if (isWithin(maxCostUsd, COST_RANGE)) claude.maxCostUsd = maxCostUsd
  if (fallback === 'off') claude.fallback = fallback
  return { executor: computer.executor === 'claude' ? 'claude' : null, claude }
}

const FETCH_TIMEOUT_MS = 8000
const MAX_CONFIG_BYTES = 100_000

interface ServerComputerConfigReply {
  config: ServerComputerConfig
  edgeCaps: EdgeCaps
}

/** Returns null when there is no usable answer. */
async function fetchServerComputerConfigReply(
  deps: EdgeClientDeps,
): Promise<ServerComputerConfigReply | null> {
  const { supabaseUrl, supabaseAnonKey, getAccessToken, fetchImpl = fetch } = deps
  if (!supabaseUrl || !supabaseAnonKey) return null
  try {
    const response = await fetchImpl(functionAddress(supabaseUrl, 'desktop-computer-turn'), {
      method: 'POST',
      headers: {
        ...(await edgeAuthHeaders(supabaseAnonKey, getAccessToken)),
        'Content-Type': 'application/json',
      },
      body: JSON.stringify({ config: true, caps: CLIENT_CAPS } satisfies ConfigRequest),
      signal: AbortSignal.timeout(FETCH_TIMEOUT_MS),
    })
    const reply: JsonObject = (await readJsonObject(response, MAX_CONFIG_BYTES)) ?? {}
    // Without this check the parser would fall back to the reply itself, and an answer without
    // settings could replace a good config with an empty one.
    if (!response.ok || !asObject(reply.computer)) return null
    return { config: parseServerComputerConfig(reply), edgeCaps: parseEdgeCaps(reply) }
  } catch {
    return null
  }
}

const COMPUTER_CONFIG_STORE_KEY = 'jarn_computer_config'
const CONFIG_REFRESH_MS = 15 * 60_000
const RETRY_AFTER_FAILURE_MS = 60_000
/** For this long after a failure, callers don't wait for the config. */
const FRESH_RETRY_AFTER_FAILURE_MS = 10_000

interface ComputerConfigDeps extends EdgeClientDeps {
  store?: Pick<SealedKeyValueStore, 'get' | 'set'>
}

/** Caches the last config, also across restarts. */
export function createComputerConfigCache(deps: ComputerConfigDeps) {
  const { store, now = Date.now } = deps
  let config = EMPTY_SERVER_COMPUTER_CONFIG
  let edgeCaps: EdgeCaps | undefined
  // Minus infinity makes the first refresh due at once, whatever the clock says. In failedAt it
  // means that no failure is recent.
  let refreshDueAt = Number.NEGATIVE_INFINITY
  let failedAt = Number.NEGATIVE_INFINITY
  let running: Promise<void> | undefined

  const ready = (async () => {
    // A store that fails to read counts as empty. If ready rejected instead, fetchConfig would
    // stop before asking the backend.
    const stored = await store?.get(COMPUTER_CONFIG_STORE_KEY).catch(() => undefined)
    if (stored) config = parseServerComputerConfig(stored)
  })()

  async function fetchConfig(): Promise<void> {
    // The stored config is applied first, because it is older than any answer.
    await ready
    const reply = await fetchServerComputerConfigReply(deps)
    if (!reply) {
      // The two times serve different callers: failedAt keeps freshWithin from waiting for 10
      // seconds, and refreshDueAt holds back an unforced refresh for 60.
      failedAt = now()
      refreshDueAt = now() + RETRY_AFTER_FAILURE_MS
      return
    }
    config = reply.config
    edgeCaps = reply.edgeCaps
    refreshDueAt = now() + CONFIG_REFRESH_MS
    // Not awaited, so callers don't wait for the store. A failed write costs only the config after
    // the next restart.
    store?.set(COMPUTER_CONFIG_STORE_KEY, config).catch(() => {})
    const { executor, claude } = config
    console.log(
      `[jarn-runtime] server computer config: executor=${executor ?? '(unset)'} claudeCaps=${JSON.stringify(claude)} edgeCaps=${edgeCaps.honoured.join(',') || '(none)'}`,
    )
  }

  async function refresh(force = false): Promise<ServerComputerConfig> {
    if (force || now() >= refreshDueAt) {
      // A caller that comes during a fetch joins it, even with force. Clearing the field at the
      // end, also after an error, lets the next fetch start.
      running ??= fetchConfig().finally(() => {
        running = undefined
      })
      await running
    }
    return config
  }

  return {
    /** Settles once the stored config was read. */
    ready,
    get: () => config,
    /** The config, after a fetch when one is due. */
    refresh,
    /** Returns the backend's current config if it can be fetched within the time. */
    async freshWithin(ms: number): Promise<ServerComputerConfig> {
      // A fetch that is already running is worth joining, even shortly after a failure.
      const justFailed = !running && now() - failedAt < FRESH_RETRY_AFTER_FAILURE_MS
      // Once the backend has answered, the config at hand is returned without a wait. The fetch is
      // forced because an unforced one may not be due: 30 seconds after a failure this asks again,
      // while a plain refresh would hold off for 30 more. When the time runs out, the fetch goes
      // on and still updates the cache.
      if (!edgeCaps && !justFailed) await settledWithin(refresh(true), Math.max(ms, 0), config)
      return config
    },
    /** Whether the backend ever answered. */
    fetched: () => edgeCaps !== undefined,
    // Callers get a copy, so a change to it can't reach the cached capabilities.
    edgeCaps: (): EdgeCaps => structuredClone(edgeCaps ?? noEdgeCaps()),
  }
}
