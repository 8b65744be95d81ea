const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']

let warned = false
function warnOnce(why: string): null {
  if (!warned) console.warn(`[jarn-window] JARN_RENDERER_URL is ignored: ${why}`)
  warned = true
  return null
}

function isLoopbackRendererUrl(value: string): boolean {
  const url = URL.parse(value.trim())
  return (
    url !== null &&
    ['http:', 'https:'].includes(url.protocol) &&
    url.username === '' &&
    url.password === '' &&
    LOOPBACK_HOSTS.includes(url.hostname)
  )
}

/** Where a development build's pages come from; null when they are the application's own files. */
export function devRendererUrl(
  environment: Record<string, string | undefined>,
  packaged: boolean,
): string | null {
  const address = environment.JARN_RENDERER_URL
  if (!address) return null
  if (packaged) return warnOnce('a packaged build always loads its own pages')
  if (!isLoopbackRendererUrl(address)) return warnOnce('it is not a loopback web address')
  return address.trim().replace(/\/+$/, '')
}
