/*
 * Lists the web pages and tab strips of the user's browsers through the helper, and brings a
 * chosen tab to the front. Helper output is untrusted in shape, so it passes through the schemas
 * below, which replace bad fields with defaults or drop the row. A caller takes a strip from
 * `browserWindows`, may look up a remembered tab in it with `currentTabIndex`, and passes the pid
 * and both indexes to `focusBrowserTab`. Nothing is cached here, so indexes can go stale between
 * these calls.
 */
import { z } from 'zod'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { CommandLine } from '../../../shared/desktop/helper/commands.ts'
import type { BrowserStrip, BrowserTab, OpenBrowserTab } from '../../../shared/ipc/desktop.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { validItems } from '../../../shared/util/valid-items.ts'
import type { ReadHelper } from '../accessibility/helper-reads.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { validHttpUrl } from './browser-url.ts'

const URLS_TIMEOUT_MS = 3500
const URLS_MAX_BYTES = 1024 * 1024
const HELPER_TIMEOUT_MS = 4000
const HELPER_MAX_BYTES = 4 * 1024 * 1024
const OPEN_TABS_MAX = 8
const STRIPS_MAX = 40
const APP_MAX = 40
const TITLE_MAX = 200
const URL_MAX = 300

const number = z.number().catch(0)
/**
 * Trims before cutting, so that leading spaces don't use up the length. Anything but a string
 * becomes an empty one.
 */
const upTo = (max: number) =>
  z
    .string()
    .catch('')
    .transform((text) => text.trim().slice(0, max))
/**
 * The address is checked whole and then cut, so a long one may come out incomplete. It can serve
 * to show or compare a page, but not to open it again.
 */
const url = z
  .string()
  .catch('')
  .transform((value) => validHttpUrl(value).slice(0, URL_MAX))
const isTrue = z.boolean().catch(false)

const TabRow = z.object({ index: number, title: upTo(TITLE_MAX), selected: isTrue })
/**
 * Only `app` and `pid` are required: a window without them can't be named or focused, so its row
 * is dropped. The other fields have defaults.
 */
const StripRow = z.object({
  app: upTo(APP_MAX).pipe(z.string().min(1)),
  pid: z.number().positive(),
  window: number,
  x: number,
  y: number,
  w: number,
  h: number,
  url,
  frontmost: isTrue,
  tabs: validItems(TabRow),
})
const Strips = validItems(StripRow)
const OpenTabs = validItems(z.object({ app: upTo(APP_MAX), url }))

interface TabFocusResult {
  ok: boolean
  /** False when only the window came forward. */
  pressed: boolean
  /**
   * Either a refusal from `focusBrowserTab` itself, such as "usage", or the text that the helper
   * replied with.
   */
  error?: string
}

interface BrowserTabsDeps {
  os: Pick<OperatingSystem, 'name'>
  readHelper: ReadHelper
  runHelperOnce: RunHelper
  axControlAllowed(): boolean
  screenCaptureAllowed(): boolean
}

/** Reads the tabs of the user's browsers and brings one to the front. */
export function createBrowserTabs(deps: BrowserTabsDeps) {
  const { os, readHelper, runHelperOnce, axControlAllowed, screenCaptureAllowed } = deps

  // A failed run counts as empty output, so callers get no usable reply instead of an exception.
  async function ask(command: CommandLine): Promise<unknown> {
    const options = { timeout: HELPER_TIMEOUT_MS, maxBuffer: HELPER_MAX_BYTES }
    const run = runHelperOnce(command as string[], options)
    return parseJson(await run.then(({ stdout }) => stdout).catch(() => ''))
  }

  return {
    /** The page that each window of a browser shows. */
    async openBrowserTabs(): Promise<OpenBrowserTab[]> {
      if (os.name === 'linux') return []
      const options = { timeout: URLS_TIMEOUT_MS, maxBuffer: URLS_MAX_BYTES }
      const rows = OpenTabs.parse(parseJson(await readHelper(['browserurls'], options).catch(() => '')))
      const tabs = new Map<string, OpenBrowserTab>()
      for (const { app: browser, url } of rows) {
        if (tabs.size === OPEN_TABS_MAX) break
        // Setting a key that exists doesn't grow the map, so repeated pages don't count towards
        // the limit. Addresses are already cut here: two that differ only after 300 characters
        // count as one.
        if (browser && url) tabs.set(`${browser}\n${url}`, { browser, url })
      }
      const found = [...tabs.values()]
      if (found.length > 0) {
        const browsers = found.map(({ browser }) => browser).join(', ')
        console.log(`[jarn-desktop] open browser tabs → ${browsers}`)
      }
      return found
    },

    async browserWindows(): Promise<BrowserStrip[]> {
      if (os.name !== 'darwin' || !axControlAllowed()) return []
      // Without this permission the tabs stay in the list with blank titles, so they can still be
      // counted and focused by index. With it, untitled tabs are left out, so a tab's place in the
      // array may differ from its `index`.
      const titlesAllowed = screenCaptureAllowed()
      const strips = Strips.parse(await ask(['browsertabs']))
        .slice(0, STRIPS_MAX)
        .map((strip) => ({
          ...strip,
          tabs: titlesAllowed
            ? strip.tabs.filter(({ title }) => title)
            : strip.tabs.map((tab) => ({ ...tab, title: '' })),
        }))
      if (strips.length > 0) {
        const tabs = strips.reduce((count, strip) => count + strip.tabs.length, 0)
        const browsers = new Set(strips.map(({ app }) => app)).size
        console.log(
          `[jarn-tabs] ${strips.length} browser window(s), ${tabs} tab(s) across ${browsers} browser(s)`,
        )
      }
      return strips
    },

    /** The indexes are those from `browserWindows`. */
    async focusBrowserTab(pid: number, windowIndex: number, tabIndex: number): Promise<TabFocusResult> {
      const refused = (error: string) => ({ ok: false, pressed: false, error })
      if (os.name !== 'darwin') return refused('unsupported')
      if (!axControlAllowed()) return refused('privacy-gate')
      // `pid > 0` already rules out NaN for the pid, but not Infinity, and the indexes need the
      // check as well.
      if (!(pid > 0 && [pid, windowIndex, tabIndex].every(Number.isFinite))) return refused('usage')
      // The helper takes its arguments as text, and `as const` keeps the type `${number}` instead
      // of widening it to string.
      const digits = (value: number) => `${Math.round(value)}` as const
      const reply = asObject(await ask(['focustab', digits(pid), digits(windowIndex), digits(tabIndex)]))
      if (!reply) return refused('helper-failed')
      const ok = reply.ok === true
      const pressed = reply.pressed === true
      const error = textOr(reply.error, '')
      const outcome = ok ? (pressed ? 'pressed' : 'raised') : `failed (${error || 'unknown'})`
      console.log(
        `[jarn-tabs] focus pid=${digits(pid)} window=${digits(windowIndex)} tab=${digits(tabIndex)} → ${outcome}`,
      )
      return { ok, pressed, ...(error && { error }) }
    },
  }
}

/** "(3) Inbox" and "Inbox (1,204)" are the same page at different times. */
export const withoutCounters = (title: string) =>
  title
    .replace(/[([]\s*\d[\d.,+]*\s*[)\]]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

/** Returns the current index of the tab that had this index and title, or null when it is gone. */
export function currentTabIndex(
  tabs: readonly Pick<BrowserTab, 'index' | 'title'>[],
  index: number,
  title: string,
): number | null {
  const wanted = title.trim()
  // There is nothing to compare when the title is blank or no tab has one, as without the Screen
  // Recording permission. The old index is then the best answer; an empty list ends here too.
  if (!wanted || index < 0 || tabs.every((tab) => !tab.title.trim())) return index
  // Several tabs may share a title, so the closest to the old index is taken. The sort is stable:
  // with "Inbox" at 0 and 2 and an old index of 1, the result is 0.
  const [nearest] = tabs
    .filter((tab) => tab.title.trim() === wanted)
    .toSorted((one, other) => Math.abs(one.index - index) - Math.abs(other.index - index))
  if (nearest) return nearest.index
  const page = withoutCounters(wanted)
  const alike = tabs.filter((tab) => page !== '' && withoutCounters(tab.title) === page)
  // Without its counter a title is weaker evidence, so the tab must be the only one alike and must
  // not have moved. "Inbox (1,204)" remembered at 1 matches "(3) Inbox" at 1, but remembered at 0
  // it gives null.
  return alike.length === 1 && alike[0]!.index === index ? index : null
}
