import { type Environment, supabaseEnvOf, supabaseRefOf } from './configuration.ts'

const LOOP_PATH = /^(?:desktop-loop|desktop-intent-next)\/(loop|learn)$/
const LOCAL_HOSTS = ['127.0.0.1', 'localhost', '[::1]']

/** Returns the function to call. A setting chooses which one serves the loop's two paths. */
export function resolveEdgeFn(fn: string, environment: Environment = process.env): string {
  const path = LOOP_PATH.exec(fn)?.[1]
  if (!path) return fn
  const next = environment.JARN_LOOP_FN?.trim() === 'desktop-intent-next'
  return `${next ? 'desktop-intent-next' : 'desktop-loop'}/${path}`
}

/** Whether the host is the build's backend or a project of the hosting service. */
function isAllowedHostedSupabaseHost(hostname: string): boolean {
  const url = `https://${hostname}`
  return supabaseEnvOf(url) === 'production' || supabaseRefOf(url) !== ''
}

/** Returns null unless the backend's address may receive a user's token. */
export function edgeEndpoint(supabaseUrl: string, fn: string): string | null {
  const url = URL.parse(supabaseUrl)
  if (!url) return null
  const { protocol, hostname, port, username, password, search, hash, pathname, origin } = url
  const local = protocol === 'http:' && LOCAL_HOSTS.includes(hostname)
  const hosted = protocol === 'https:' && !port && isAllowedHostedSupabaseHost(hostname)
  if ((!local && !hosted) || username || password || search || hash || pathname !== '/') return null
  return functionAddress(origin, resolveEdgeFn(fn))
}

export function functionAddress(supabaseUrl: string, path: string): string {
  return `${supabaseUrl.replace(/\/$/, '')}/functions/v1/${path}`
}
