/*
 * Collects possible debugging endpoints from the caller, the environment, a discovery file and
 * local ports. Once the opt-in is settled, discoverEndpoints gathers raw records in order of
 * preference, asking HTTP addresses for their WebSocket address on the way. Sources may add
 * incomplete records, because every candidate passes through sanitizeLoopbackEndpoint at the end.
 * The order of the steps is the order of the result, and of two equal endpoints the earlier one
 * stays.
 */
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { clamp } from '../../../shared/util/clamp.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import type { BridgeEndpoint } from './contract.ts'
import {
  fetchJsonWithTimeout,
  HTTP_SCHEMES,
  isLoopbackUrl,
  sanitizeLoopbackEndpoint,
  WS_SCHEMES,
} from './loopback.ts'

const DEFAULT_DISCOVERY_TIMEOUT_MS = 750

export interface DiscoveryOptions {
  /** Decides the opt-in outright. */
  enabled?: boolean
  endpoint?: BridgeEndpoint
  endpoints?: readonly BridgeEndpoint[]
  env?: NodeJS.ProcessEnv
  fetchImpl?: typeof fetch
  /**
   * The limit for each HTTP request, not for the whole discovery.
   */
  timeoutMs?: number
  discoveryFile?: string
  /**
   * Tried before the ports that the environment names, and not enough to opt in.
   */
  ports?: readonly number[]
}

export function isBridgeOptedIn({
  enabled,
  endpoint,
  endpoints,
  env = process.env,
}: DiscoveryOptions): boolean {
  if (enabled !== undefined) return enabled
  // An endpoint passed in by the caller counts as consent, even when the environment says "0".
  if (endpoint || endpoints?.length) return true
  const word = trimmedText(env.JARN_BROWSER_BRIDGE).toLowerCase()
  if (word === '0' || word === 'false') return false
  if (word === '1' || word === 'true') return true
  // With no word, or one that is not recognised, only an address variable opts in. A discovery
  // file or a port list does not.
  return !!(trimmedText(env.JARN_BROWSER_CDP_URL) || trimmedText(env.JARN_BROWSER_BIDI_URL))
}

function normalizeHttpBase(wsUrl: string): string {
  const { protocol, host } = new URL(wsUrl)
  return `${protocol.replace('ws', 'http')}//${host}`
}

/** The tab is not taken from the file, which outlives the browser's tabs. */
async function readDiscoveryDescriptor(path: string): Promise<object[]> {
  // A file that cannot be read counts as empty text, so a missing file does not make discovery
  // reject.
  const file = path ? asObject(parseJson(await readFile(path, 'utf8').catch(() => ''))) : null
  // The file may hold a list under `endpoints` or be a single endpoint itself.
  return objectsOf(Array.isArray(file?.endpoints) ? file.endpoints : [file]).map(
    ({ tabId, ...entry }) => entry,
  )
}

/** Prefers a page's own endpoint to the browser-wide one. */
async function resolveCdpHttpEndpoint(base: string, fetchJson: (address: string) => Promise<unknown>) {
  const version = asObject(await fetchJson(`${base}/json/version`))
  // An entry that states no type is taken for a page.
  const pages = objectsOf(await fetchJson(`${base}/json/list`)).filter(
    ({ type = 'page', webSocketDebuggerUrl }) => type === 'page' && typeof webSocketDebuggerUrl === 'string',
  )
  // A DevTools window is chosen only when there is no other page.
  const page = pages.find(({ url }) => url && !String(url).startsWith('devtools://')) ?? pages[0]
  // The page's address is tried first, then the browser's, and one that is not on loopback is
  // skipped. If neither fits, wsUrl stays undefined and the record is dropped later.
  const wsUrl = [page, version]
    .map((source) => textOr(source?.webSocketDebuggerUrl, ''))
    .find((address) => isLoopbackUrl(address, WS_SCHEMES))
  return {
    transport: 'cdp',
    wsUrl,
    httpUrl: base,
    browser: textOr(version?.Browser, 'Chromium'),
    tabId: page?.id,
  }
}

/** The endpoints to try, in order. Reads nothing unless the user has opted in, and never rejects. */
export async function discoverEndpoints(options: DiscoveryOptions): Promise<BridgeEndpoint[]> {
  if (!isBridgeOptedIn(options)) return []
  const { env = process.env, fetchImpl = fetch, endpoints = [], ports = [] } = options
  // Kept between 50 and 5000 ms: 10 becomes 50 and 60000 becomes 5000.
  const timeoutMs = clamp(options.timeoutMs ?? DEFAULT_DISCOVERY_TIMEOUT_MS, 50, 5000)
  const resolve = (base: string) =>
    resolveCdpHttpEndpoint(base, (address) => fetchJsonWithTimeout(address, fetchImpl, timeoutMs))
  const candidates: unknown[] = [options.endpoint, ...endpoints]

  const cdpUrl = trimmedText(env.JARN_BROWSER_CDP_URL)
  // A WebSocket address is used as it stands, without a request. An HTTP one must be asked, and
  // loses its trailing slashes because the paths added to it begin with one.
  if (isLoopbackUrl(cdpUrl, WS_SCHEMES))
    candidates.push({ transport: 'cdp', wsUrl: cdpUrl, httpUrl: normalizeHttpBase(cdpUrl) })
  else if (isLoopbackUrl(cdpUrl, HTTP_SCHEMES)) candidates.push(await resolve(cdpUrl.replace(/\/+$/, '')))
  // Added even when the variable is unset; without a valid address it is filtered out below.
  candidates.push({ transport: 'bidi', wsUrl: env.JARN_BROWSER_BIDI_URL, browser: 'Firefox' })

  const defaultFile = join(homedir(), '.jarn', 'browser-bridge.json')
  // The option goes before the variable, and the variable before the default. An empty path is not
  // replaced by the default and means that no file is read.
  candidates.push(
    ...(await readDiscoveryDescriptor(
      options.discoveryFile ?? env.JARN_BROWSER_BRIDGE_DISCOVERY_FILE ?? defaultFile,
    )),
  )
  // Number ignores spaces, so "9222, 9222" is one port. An unset variable yields 0, which the
  // range check drops. Ports are asked one after another, so silent ones add up their timeouts.
  for (const port of new Set([...ports, ...(env.JARN_BROWSER_BRIDGE_PORTS ?? '').split(',').map(Number)])) {
    if (Number.isInteger(port) && port >= 1024 && port <= 65535)
      candidates.push(await resolve(`http://127.0.0.1:${port}`))
  }

  const found = candidates.flatMap((candidate) => sanitizeLoopbackEndpoint(candidate) ?? [])
  // groupBy keeps groups in the order of first appearance, and the first of each group comes from
  // the earliest source.
  return [...Map.groupBy(found, ({ transport, wsUrl }) => `${transport}:${wsUrl}`).values()].map(
    ([first]) => first!,
  )
}
