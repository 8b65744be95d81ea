import { isWebLink } from '../../../../shared/loop/plan/ids.ts'
import { redactUrl } from '../../../../shared/redaction/redact.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { navigateScript, noteJarnUrl, type StayState, stayInTab } from '../../../browsers/tabs/stay-in-tab.ts'
import { canonicalBrowserApp } from '../../../desktop/focus/browsers.ts'
import { isFirefox } from '../../loop/checks/firefox-title.ts'
import { urlKey } from '../../names/url-key.ts'
import type { OpenResult, OpenUrlOptions } from '../../tools/open/deps.ts'
import { readLandedUrl, redirectsAtOnce } from '../../tools/open/landed-url.ts'
import type { OpenerDeps, OpeningAsk } from './deps.ts'
import { reachFailure } from './reach-failure.ts'

const NAVIGATE_TIMEOUT_MS = 5000
const LANDING_READS = 16
const LANDING_POLL_MS = 250
/** The probe began before the page was opened. */
const REACH_WAIT_MS = 800
const PRE_OPEN_URLS_KEPT = 8
const MEETING_HOST =
  /(?:^|\.)(?:meet\.google\.com|meet\.new|zoom\.us|teams\.(?:microsoft|live)\.com|webex\.com|whereby\.com)$/
const CANCELLED: OpenResult = { ok: false, error: 'cancelled' }

const hostOf = (url: string): string => urlKey(url)?.host ?? ''

/** Opens web pages, in the front tab when the ask may replace its page and otherwise in a new one. */
export function createPageOpener(deps: OpenerDeps) {
  const { loopOs, network, apps, input, userFront, pressIdle, sleep } = deps
  const stay: StayState = { loaded: new Map() }
  const lastPreOpenUrl = new Map<string, string>()
  const freshUrl = (app: string) => apps.frontmostBrowserUrl(app, { fresh: true }).catch(() => '')
  const frontName = async () => (await apps.getFrontmostAppInfo({ quiet: true })).name

  /**
   * Each key is sent only after the one before it worked: otherwise the address would go into the page. The user may
   * switch apps meanwhile, and the Return would send what they have written there.
   */
  async function typeAddress(app: string, url: string): Promise<boolean> {
    const isInFront = async () => (await frontName()) === app
    if (!(await input.pressKeyComboOpen('cmd+l')).ok) return false
    await sleep(80)
    if (!(await isInFront()) || !(await input.pasteText(url)).ok) return false
    await sleep(60)
    return (await isInFront()) && (await input.pressKeyComboOpen('return')).ok
  }

  async function navigate(app: string, url: string, current: string): Promise<boolean> {
    const script = navigateScript(app)
    if (script) return (await loopOs.osa(script, [url, current], NAVIGATE_TIMEOUT_MS))?.trim() === 'OK'
    return isFirefox(app) && typeAddress(app, url).catch(() => false)
  }

  /** Returns null when the tab kept showing the old page. */
  async function awaitLanding(app: string, url: string, current: string, signal?: AbortSignal) {
    let sawOldPage = false
    for (let read = 0; read < LANDING_READS && !signal?.aborted; read++) {
      if (read > 0) await sleep(LANDING_POLL_MS)
      const seen = await freshUrl(app)
      if (seen && seen !== current) return seen
      sawOldPage ||= seen !== ''
    }
    return sawOldPage ? null : url
  }

  async function loadInFrontTab({ askId, footprint }: OpeningAsk, url: string, options: OpenUrlOptions) {
    const { newTab, followed, browser, signal } = options
    if (newTab || loopOs.platform !== 'darwin' || !isWebLink(url)) return null
    const app = await frontName()
    if (browser && canonicalBrowserApp(browser) !== canonicalBrowserApp(app)) return null
    const current = await apps.frontmostBrowserUrl(app).catch(() => '')
    // The user may have gone to another page since, perhaps to write in it.
    const follow = options.follow && (!followed || redactUrl(current) === followed)
    const isShown = URL.parse(url)?.href === current
    // When nothing tells the last press, it may have been just now.
    const pressIdleMs = isShown ? Infinity : ((await pressIdle()) ?? 0)
    const ask = {
      id: askId,
      // A page that nothing has looked at was opened for the user.
      writtenAt: footprint.mayLoadPage ? Infinity : footprint.writtenAt,
      pressedAt: Date.now() - pressIdleMs,
    }
    if (signal?.aborted || !stayInTab({ app, url: current }, stay, Date.now(), { follow, ask })) return null
    if (isShown) return { app, landed: current }
    if (!(await navigate(app, url, current))) return null
    const landed = await awaitLanding(app, url, current, signal)
    if (signal?.aborted) return null
    console.log(
      landed
        ? `[jarn-loop] link loaded in the current ${app} tab (${hostOf(current)} → ${hostOf(url)})`
        : `[jarn-loop] the current ${app} tab did not move off ${hostOf(current)}; opening a new tab instead`,
    )
    return landed ? { app, landed, loadedAt: Date.now() } : null
  }

  /** `loadedAt` is undefined for a page that was in front already. */
  function noteOpened({ askId, footprint }: OpeningAsk, app: string, url: string, loadedAt?: number): void {
    if (loadedAt !== undefined) noteJarnUrl(stay, app, url, loadedAt, askId)
    footprint.openedMeetingHost ||= MEETING_HOST.test(hostOf(url))
  }

  /** The address that the browser shows in which a page is about to open. */
  async function pageBefore(browser: string): Promise<string> {
    const app = canonicalBrowserApp(browser) || browser || (await apps.resolveOpenBrowser().catch(() => ''))
    return app ? freshUrl(app) : ''
  }

  async function showPage(ask: OpeningAsk, url: string, options: OpenUrlOptions): Promise<OpenResult> {
    const { browser = '', signal } = options
    const before = redirectsAtOnce(url) && (await userFront())?.url
    if (before) setNewest(lastPreOpenUrl, url, before, PRE_OPEN_URLS_KEPT)
    const stayed = await loadInFrontTab(ask, url, options)
    if (stayed) {
      for (const page of [url, stayed.landed]) noteOpened(ask, stayed.app, page, stayed.loadedAt)
      return { ok: true, app: stayed.app }
    }

    const [usersPage] = await Promise.all([pageBefore(browser), ask.beforeOpen()])
    if (signal?.aborted) return CANCELLED
    const opened = await apps.openExternalUrl(url, canonicalBrowserApp(browser) || browser)
    if (!opened.ok) return { ok: false, error: 'open_failed' }
    // The default browser may still be starting, with another app in front.
    const app = opened.app ?? canonicalBrowserApp(await frontName())
    const loadedAt = Date.now()
    noteOpened(ask, app, url, loadedAt)
    if (!app) return { ok: true }
    ask.footprint.openedApps.add(app)
    const shown = await freshUrl(app)
    // The browser may still report the user's own page, which a later open must not replace.
    if (shown && shown !== usersPage && hostOf(shown) === hostOf(url)) noteOpened(ask, app, shown, loadedAt)
    return { ok: true, app }
  }

  async function openUrl(ask: OpeningAsk, url: string, options: OpenUrlOptions = {}): Promise<OpenResult> {
    const reaching = reachFailure(network, url)
    const opened = await showPage(ask, url, options)
    const error = opened.ok ? await settledWithin(reaching, REACH_WAIT_MS, undefined) : undefined
    return error ? { ...opened, ok: false, error } : opened
  }

  function landedUrl(app: string, asked: string): Promise<string | null> {
    const beforeUrl = lastPreOpenUrl.get(asked)
    lastPreOpenUrl.delete(asked)
    return readLandedUrl(() => freshUrl(app), asked, sleep, { beforeUrl })
  }

  return { openUrl, landedUrl }
}
