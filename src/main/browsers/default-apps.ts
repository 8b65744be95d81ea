/*
 * Looks up which applications macOS opens for web links and for mail, and reduces them to plain
 * names. The browser's name is kept for a minute, while mail is looked up on each call.
 */
import type { OperatingSystem } from '../../platform/operating-system.ts'
import { presentFields } from '../../shared/util/present.ts'
import { canonicalBrowserApp } from '../desktop/focus/browsers.ts'

const CACHE_MS = 60_000

/** The applications that the user has chosen for links and mail. Known on macOS only. */
export function createDefaultApps(os: Pick<OperatingSystem, 'name' | 'applicationFor'>) {
  let browser: { name: string; at: number } | undefined

  function appFor(scheme: string): string {
    try {
      const name = os.name === 'darwin' ? os.applicationFor(scheme).replace(/\.app$/i, '') : ''
      return canonicalBrowserApp(name) || name.trim()
    } catch {
      return ''
    }
  }

  return {
    defaultBrowser(): string {
      // An empty name is cached too, so after a failed lookup the next attempt comes a minute
      // later.
      if (!browser || Date.now() - browser.at >= CACHE_MS) browser = { name: appFor('https'), at: Date.now() }
      return browser.name
    },
    defaultApps: (): { mail?: string } => presentFields({ mail: appFor('mailto') }),
  }
}
