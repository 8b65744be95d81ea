import { once } from 'node:events'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { redactUrl, scrubVerdictString } from '../../../shared/redaction/redact.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { canonicalBrowserApp } from '../focus/browsers.ts'
import { parseWebAddress } from './web-address.ts'
import type { WindowsAppTarget } from './windows-apps.ts'

const URL_MAX = 262_144
const APP_MAX = 120
const OPEN_TIMEOUT_MS = 5000

/** Windows, UNC and macOS paths. Two slashes begin a scheme-relative address instead. */
const LOCAL_PATH = /^(?:[a-z]:[\\/]|\\|(?:~[\w.-]*|\.{1,2})[\\/]|\/(?!\/[^/])|file:)/i
/** What follows the colon of "localhost:8080" is a port. */
const OTHER_SCHEME = /^(?!https?:\/\/)[a-z][a-z\d+-]*:(?!\d)/i

type OpenUrlResult =
  /** `app` is the browser that was asked to open it, if any. */
  { ok: true; app?: string } | { ok: false; error: string }

interface UrlOpenerDeps {
  os: Pick<OperatingSystem, 'name' | 'run' | 'spawn' | 'openAddress'>
  /** The browser that the user is in, or has open; empty when there is none. */
  resolveOpenBrowser(): Promise<string>
  resolveWindowsApp(name: string): Promise<WindowsAppTarget | null>
  /** On a Mac, the system's tool by its full path; null for a browser that can't be asked for a window. */
  newWindowOpenCommand(browser: string, url: string): { file: string; args: string[] } | null
}

const log = (line: string) => console.log(`[jarn-desktop] openUrl${line}`)

/** Opens links in the user's browser. */
export function createUrlOpener(deps: UrlOpenerDeps) {
  const { os, resolveOpenBrowser, resolveWindowsApp, newWindowOpenCommand } = deps

  /** Starts the browser detached. Rejects when it can't start. */
  async function startBrowser(program: string, address: string) {
    const child = os.spawn(program, [address], { detached: true, stdio: 'ignore', windowsHide: false })
    await once(child, 'spawn')
    child.unref()
  }

  async function openOnWindows(address: string, browser: string, how: string): Promise<OpenUrlResult> {
    const shown = redactUrl(address)
    const target = browser ? await resolveWindowsApp(browser) : null
    // Other programs may run the address as a command, as PowerShell does.
    const takesAddress =
      target?.kind === 'path' && /\.exe$/i.test(target.value) && canonicalBrowserApp(browser)
    if (takesAddress) {
      try {
        await startBrowser(target.value, address)
        log(` "${shown}" via "${browser}" → ${target.value} (${how}, ${target.via}) → ok`)
        return { ok: true, app: browser }
      } catch (error) {
        const message = scrubVerdictString(messageOf(error))
        log(` browser launch failed, falling back to the default browser: ${message}`)
      }
    } else if (browser) {
      const why = target ? 'cannot take a URL argument' : 'is not installed on this machine'
      log(`: "${browser}" ${why} — using the default browser instead`)
    }
    try {
      await os.openAddress(address)
      log(` "${shown}" (default browser) → ok`)
      return { ok: true }
    } catch (error) {
      log(` "${shown}" → FAILED: ${scrubVerdictString(messageOf(error))}`)
      return { ok: false, error: messageOf(error) }
    }
  }

  async function openOnMac(
    address: string,
    browser: string,
    how: string,
    newWindow: boolean,
  ): Promise<OpenUrlResult> {
    const inWindow = newWindow && browser ? newWindowOpenCommand(browser, address) : null
    const { file, args } = inWindow ?? {
      file: '/usr/bin/open',
      args: browser ? ['-a', browser, address] : [address],
    }
    const error = await os
      .run(file, args, { timeoutMs: OPEN_TIMEOUT_MS })
      .then(({ code, stderr }) => (code === 0 ? '' : stderr.trim() || `open ended with ${code}`), messageOf)
    const via = browser ? `via ${browser} (${how})${inWindow ? ' (new window)' : ''}` : '(default browser)'
    log(` ${redactUrl(address)} ${via} → ${error ? `FAILED: ${scrubVerdictString(error)}` : 'ok'}`)
    if (error) return { ok: false, error }
    return { ok: true, ...(browser && { app: browser }) }
  }

  /** Takes a web address, also one without its scheme, and the browser that was asked for. */
  return async function openExternalUrl(
    url: string,
    appName = '',
    { newWindow = false } = {},
  ): Promise<OpenUrlResult> {
    const text = url.trim().slice(0, URL_MAX)
    if (!text) return { ok: false, error: 'empty' }
    if (LOCAL_PATH.test(text))
      return { ok: false, error: 'local-path: this is a file path, not a URL; open it as a file' }
    if (OTHER_SCHEME.test(text)) return { ok: false, error: 'bad-protocol' }
    const address = parseWebAddress(text)?.href
    if (!address) return { ok: false, error: 'invalid-url' }

    const named = appName.trim().slice(0, APP_MAX)
    const browser = named || (await resolveOpenBrowser().catch(() => ''))
    const how = named ? 'named' : 'already-open browser'
    return os.name === 'win32'
      ? openOnWindows(address, browser, how)
      : openOnMac(address, browser, how, newWindow)
  }
}
