/*
 * Decides whether an install can reach its package registry by resolving a host name and then
 * opening a TCP connection, which is dropped straight away. A configured proxy replaces the
 * registry as the probed host, and the message for the worker consults the same proxy lookup to
 * word the likely cause. Failures come back as a result with a detail text instead of a rejection.
 */
import { lookup } from 'node:dns/promises'
import { connect } from 'node:net'
import { attempt } from '../../../../shared/util/attempt.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import type { Variables } from '../login-path.ts'

const NPM_REGISTRY = 'https://registry.npmjs.org/'
const TIMEOUT_MS = 4000
/**
 * A unique symbol can't be mistaken for a result of the work, not even for the undefined of a
 * successful connection.
 */
const TIMED_OUT = Symbol('timed out')

/** `detail` names the host and what failed. */
export type RegistryProbeResult = { ok: true } | { ok: false; detail: string }

/**
 * The first non-empty variable wins, so npm's own settings go before the general ones.
 */
const proxyFrom = (env: Variables): string | undefined =>
  [
    'npm_config_https_proxy',
    'npm_config_proxy',
    'HTTPS_PROXY',
    'https_proxy',
    'HTTP_PROXY',
    'http_proxy',
    'ALL_PROXY',
    'all_proxy',
  ]
    .map((name) => env[name])
    .find(Boolean)

/** Resolves to `TIMED_OUT` when the work takes too long. */
async function within<Result>(work: Promise<Result>, timeoutMs: number): Promise<Result | typeof TIMED_OUT> {
  let timer: NodeJS.Timeout | undefined
  const timeout = new Promise<typeof TIMED_OUT>((resolve) => {
    timer = setTimeout(resolve, timeoutMs, TIMED_OUT)
    unrefTimer(timer)
  })
  // Losing the race does not cancel the work; the caller has to release what it holds. Clearing
  // the timer matters when the work finishes first.
  return Promise.race([work, timeout]).finally(() => clearTimeout(timer))
}

/** Whether the package registry, or the proxy in front of it, accepts connections. Sends nothing. */
export async function registryReachable({
  env,
  registry = env.npm_config_registry || NPM_REGISTRY,
  timeoutMs = TIMEOUT_MS,
}: {
  env: Variables
  registry?: string
  timeoutMs?: number
}): Promise<RegistryProbeResult> {
  const urlOf = (text = '') => attempt(() => new URL(text))
  const registryUrl = urlOf(registry)
  // A registry that is no URL counts as reachable, and nothing is probed even if a proxy is set.
  if (!registryUrl) return { ok: true }
  const { hostname, port: given, protocol } = urlOf(proxyFrom(env)) ?? registryUrl
  // URL keeps the brackets of an IPv6 address, but lookup and connect need it bare: "[::1]"
  // becomes "::1".
  const host = hostname.replace(/^\[(.*)\]$/, '$1')
  const port = Number(given) || (protocol === 'http:' ? 80 : 443)

  try {
    // The lookup and the connection each get the full time, so a probe can take about twice
    // timeoutMs: 8 seconds by default.
    if ((await within(lookup(host), timeoutMs)) === TIMED_OUT)
      return { ok: false, detail: `looking up ${host} timed out` }
  } catch (error) {
    return { ok: false, detail: `${host} could not be found (${errorCode(error) ?? 'lookup failed'})` }
  }

  const socket = connect({ host, port }).unref()
  // The error listener stays attached after the promise settles, because a socket error without a
  // listener would be thrown.
  const connected = new Promise<void>((resolve, reject) =>
    socket.once('connect', resolve).on('error', reject),
  )
  try {
    if ((await within(connected, timeoutMs)) !== TIMED_OUT) return { ok: true }
    const seconds = Math.round(timeoutMs / 1000)
    return { ok: false, detail: `${host}:${port} did not answer within ${seconds} seconds` }
  } catch (error) {
    const code = errorCode(error) ?? 'connection failed'
    return { ok: false, detail: `${host}:${port} refused the connection (${code})` }
  } finally {
    // Also ends an attempt that is still pending after a timeout.
    socket.destroy()
  }
}

/** Tells a worker that its install was not started. */
export function unreachableLine(detail: string, env: Variables): string {
  const cause = proxyFrom(env)
    ? 'A proxy is configured; it may be blocking the registry or need a sign-in. '
    : 'It looks like there is no network connection, or a network or VPN that blocks it. '
  return `The install was not started: this Mac cannot reach the package registry right now${detail && ` (${detail})`}. ${cause}Tell the user that, and continue with whatever does not need new packages.`
}
