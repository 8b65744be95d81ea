import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { ReadHelper } from '../accessibility/helper-reads.ts'
import { browserFamily, canonicalBrowserApp } from '../focus/browsers.ts'
import { nameKey } from '../focus/same-app.ts'

/** A person may open another page at any time. */
const BROWSER_URL_CACHE_TTL_MS = 1500
const SCRIPT_TIMEOUT_MS = 1500
const HELPER_TIMEOUT_MS = 2500

/** Matches browsers that aren't listed by name. For other apps the helper would only find their embedded pages. */
const BROWSER_LIKE = /browser|chrom|firefox|librewolf|waterfox/i

/** The script that asks a browser for its address, without launching it. */
export const browserAddressScript = (browser: string, tab: 'active' | 'current'): string =>
  `if application "${browser}" is running then tell application "${browser}" to get URL of ${tab} tab of front window`

/** Returns the text if it is a web address, else an empty string. */
export function validHttpUrl(value: unknown): string {
  const text = typeof value === 'string' ? value.trim() : ''
  return ['http:', 'https:'].includes(URL.parse(text)?.protocol ?? '') ? text : ''
}

interface BrowserUrlDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  readHelper: ReadHelper
  axControlAllowed(): boolean
  /** False while a script for the app would make the system ask the user. */
  isAutomationDecided(app: string): Promise<boolean>
  now?(): number
}

/** Reads which page a browser shows. */
export function createBrowserUrls({
  os,
  readHelper,
  axControlAllowed,
  isAutomationDecided,
  now = Date.now,
}: BrowserUrlDeps) {
  /** Keyed by browser, including reads in progress. */
  const reads = new Map<string, { url: Promise<string>; readAt?: number }>()

  async function appleScriptBrowserUrl(browser: string): Promise<string> {
    const family = os.name === 'darwin' ? browserFamily(browser) : undefined
    if (!family || !(await isAutomationDecided(browser))) return ''
    const args = ['-e', browserAddressScript(browser, family === 'safari' ? 'current' : 'active')]
    return validHttpUrl(await toolOutput(os, '/usr/bin/osascript', args, { timeoutMs: SCRIPT_TIMEOUT_MS }))
  }

  async function axBrowserUrl(): Promise<string> {
    const printed = await readHelper(['url'], { timeout: HELPER_TIMEOUT_MS }).catch(() => '')
    const reply = asObject(parseJson(printed))
    return reply?.ok === true ? validHttpUrl(reply.url) : ''
  }

  async function read(browser: string): Promise<string> {
    const scripted = await appleScriptBrowserUrl(browser)
    const url = scripted || (await axBrowserUrl())
    // The path is not logged, because it may reveal what the user reads.
    if (url) console.log(`[jarn-desktop] browser url${scripted ? '' : ' (AX)'} → ${new URL(url).origin}`)
    return url
  }

  return {
    /** The address that the app in front shows, read without a script: the user is never asked to allow it. */
    axBrowserUrl,

    /** The address that the browser's front tab shows; empty when there is none. */
    async frontmostBrowserUrl(app: string, { fresh = false } = {}): Promise<string> {
      const browser = canonicalBrowserApp(app)
      if (os.name === 'linux' || !axControlAllowed() || !(browser || BROWSER_LIKE.test(app))) return ''
      const key = nameKey(app)
      const known = fresh ? undefined : reads.get(key)
      if (known && (known.readAt === undefined || now() - known.readAt < BROWSER_URL_CACHE_TTL_MS))
        return known.url

      const entry: { url: Promise<string>; readAt?: number } = { url: read(browser) }
      reads.set(key, entry)
      const url = await entry.url
      entry.readAt = now()
      if (!url && reads.get(key) === entry) reads.delete(key)
      return url
    },

    /** Call after changing a browser's tabs. Without a name, all browsers' entries are dropped. */
    invalidateBrowserUrlCache(app = ''): void {
      if (app) reads.delete(nameKey(app))
      else reads.clear()
    },
  }
}
