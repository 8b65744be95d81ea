/*
 * Lets a worker read and operate web pages by running scripts in its tabs through a driver. A tool
 * call is parsed, matched to a handler and tied to one page by its id. Opening or inspecting a
 * page stores the identity of what the tab shows, and later actions run under a guard on that
 * identity. An action takes two scripts: a probe describes the control, the answer is checked for
 * danger, and only then does the second script act. Row numbers come from the last inspect and are
 * lost when the page is opened anew.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import type { JsonObject } from '../../../shared/util/json.ts'
import { parseJson } from '../../../shared/util/json.ts'
import type { BridgeGate } from '../bridge/contract.ts'
import type { ControlAct, ControlQuery, ProbeReply, WorkerPageRow } from '../page-scripts/contract.ts'
import { identityGuardJs } from '../page-scripts/tab-scripts.ts'
import {
  actOnControlJs,
  guarded,
  identifyJs,
  PAGE_DIALOGS_JS,
  probeControlJs,
  readPageJs,
} from '../page-scripts/worker-scripts.ts'
import {
  BrowserRefusal,
  type BrowserToolOutput,
  type TabDriver,
  type UserBrowserSession,
  type WorkerSurface,
  type WorkerTab,
} from './contract.ts'
import { userBrowserActionDanger } from './danger/action-danger.ts'
import * as lines from './lines.ts'
import { pictureOutput } from './picture-output.ts'
import { type BrowserToolInput, isAtPoint, keyToPress, parseToolInput, textToType } from './tool-input.ts'

const PAGES_MAX = 10
const ROWS_MAX = 300
const TEXT_MAX = 20_000
const READ_TIMEOUT_MS = 5000
const IDENTIFY_TIMEOUT_MS = 2500
const PROBE_TIMEOUT_MS = 3000
const ACT_TIMEOUT_MS = 4000
const DIALOGS_TIMEOUT_MS = 2000
const SHOWN_LABEL_MAX = 80
const DIALOG_NOTE =
  'Page dialogs are answered in the page: alert closes, confirm says Cancel, prompt says nothing.'

interface Page<Tab> {
  tab: Tab
  /** It shows nothing that the worker has opened. */
  isBlank: boolean
  /** Those of the last inspect, by their numbers. */
  rows: Map<number, WorkerPageRow>
}

const identitySchema = z.object({ url: z.string(), title: z.string(), nonce: z.string() })
/**
 * A malformed list of dialogs becomes an empty one, so it cannot fail the read that contains it.
 */
const dialogsSchema = z
  .array(z.object({ kind: z.enum(['alert', 'confirm', 'prompt']), message: z.string() }))
  .catch([])
/**
 * Stricter than the dialogs inside it: one malformed row fails the whole read, and inspect then
 * refuses.
 */
const readSchema = identitySchema.extend({
  rows: z.array(
    z.object({
      nodeId: z.string(),
      role: z.string(),
      label: z.string(),
      inViewport: z.boolean(),
      value: z.string().optional(),
      checked: z.boolean().optional(),
      href: z.string().optional(),
      disabled: z.literal(true).optional(),
    }),
  ),
  text: z.string(),
  dialogs: dialogsSchema,
})
const failedSchema = z.object({
  ok: z.literal(false),
  error: z.string().optional(),
  count: z.number().optional(),
})
/**
 * A failure without a code gets "failed", so a parsed failure always names an error.
 */
const probeSchema: z.ZodType<ProbeReply> = z.union([
  z.object({
    ok: z.literal(true),
    label: z.string(),
    role: z.string(),
    tag: z.string(),
    type: z.string().optional(),
    hint: z.string().optional(),
    context: z.string(),
    leadsTo: z.string().optional(),
    form: z
      .object({ submit: z.string().optional(), takesCard: z.boolean(), isSearch: z.boolean() })
      .optional(),
    isFilled: z.boolean().optional(),
    isPassword: z.boolean(),
  }),
  failedSchema.transform(({ error = 'failed', ...reply }) => ({ ...reply, error })),
])
/**
 * By the time this reply arrives the action has been done, so an unusable readback becomes an
 * empty object and is not reported as a failure.
 */
const actSchema = z.union([
  z.object({
    ok: z.literal(true),
    readback: z
      .object({ value: z.string(), checked: z.boolean(), moved: z.boolean(), url: z.string() })
      .partial()
      .catch({}),
  }),
  failedSchema,
])

const answer = (fields: object): string => JSON.stringify(fields)
const quoted = (label: string) => `"${label.slice(0, SHOWN_LABEL_MAX)}"`

/**
 * Only scrolling may come without a label: act passes an empty one for a scroll by pixels, which
 * reads as plain "scrolled".
 */
function resultOf({ action, key }: ControlAct, label: string): string {
  if (action === 'scroll') return label ? `scrolled to ${quoted(label)}` : 'scrolled'
  if (action === 'press') return `pressed ${key} on ${quoted(label)}`
  return `${action === 'fill' ? 'filled' : 'pressed'} ${quoted(label)}`
}

export interface PageSessionDeps {
  surface: WorkerSurface
  /** False while the user has switched off actions in pages. */
  pageActsEnabled(): boolean
  validateNavigationUrl: BridgeGate['validateNavigationUrl']
}

/** A worker's window whose pages are read and operated by page scripts. */
export function createPageSession<Tab extends WorkerTab>(
  driver: TabDriver<Tab>,
  { surface, pageActsEnabled, validateNavigationUrl }: PageSessionDeps,
): UserBrowserSession {
  const { window } = driver
  const isOwnWindow = !window.inUserWindow
  // One value for the whole session. It goes into the scripts that identify and read a page, and
  // comes back as part of the page's identity.
  const nonce = randomUUID()
  let pagesMade = 0
  let picturesMade = 0
  let closing: Promise<void> | undefined
  const pages = new Map<string, Page<Tab>>()

  // The counter only grows, so the id of a closed page never comes to mean a later one.
  function addPage(tab: Tab): [string, Page<Tab>] {
    const page: Page<Tab> = { tab, isBlank: true, rows: new Map() }
    const id = `tab-${++pagesMade}`
    pages.set(id, page)
    return [id, page]
  }
  addPage(driver.firstTab)

  // Without a pageId there must be exactly one page. With tab-1 and tab-2 both open, the call is
  // refused because either could be meant.
  function choose(pageId: string): [string, Page<Tab>] {
    const [only] = pages
    const page = pageId ? pages.get(pageId) : pages.size === 1 && only?.[1]
    if (!page) {
      throw new BrowserRefusal('Choose a pageId from browser list; this worker acts only in its own window.')
    }
    return [pageId || only![0], page]
  }

  /** Runs the script only while the tab still shows the page that was last read there. */
  async function runInPage(
    { tab }: Page<Tab>,
    script: string,
    timeoutMs: number,
    asUser?: boolean,
  ): Promise<unknown> {
    // A tab with an identity is guarded inside the script itself. One without has nothing to
    // compare, so the driver's own check, if it has one, runs first.
    if (!tab.identity) await driver.checkTab?.(tab)
    const js = tab.identity ? identityGuardJs(tab.identity, guarded(script)) : guarded(script)
    return parseJson(await driver.evaluate(tab, js, timeoutMs, asUser))
  }

  async function identify({ tab }: Page<Tab>): Promise<void> {
    const read = driver.evaluate(tab, guarded(identifyJs(nonce)), IDENTIFY_TIMEOUT_MS)
    // A failed evaluation does not reject here. Without a valid identity, open answers with the
    // requested address and an empty title.
    tab.identity = identitySchema.safeParse(parseJson(await read.catch(() => ''))).data
  }

  /** Later calls take another blank page, even before this one has loaded. */
  function take(entry: [string, Page<Tab>]): [string, Page<Tab>] {
    entry[1].isBlank = false
    return entry
  }

  // Tries the named page, then a blank one, then in the user's window the newest, and only then a
  // new tab. A first open therefore uses the tab that the driver started with, and a second one in
  // the worker's own window creates another.
  async function pageToOpen({ pageId, newPage }: BrowserToolInput): Promise<[string, Page<Tab>]> {
    if (pageId) return take(choose(pageId))
    const blank = [...pages].find(([, { isBlank }]) => isBlank)
    if (blank) return take(blank)
    const newest = [...pages].at(-1)
    // The user's own window gets no more tabs than the worker needs.
    if (newest && !isOwnWindow && !newPage) return newest
    if (pages.size >= PAGES_MAX) throw new BrowserRefusal('Close a page before opening another.')
    return take(addPage(await driver.createTab()))
  }

  async function open(input: BrowserToolInput): Promise<string> {
    const checked = validateNavigationUrl(input.url)
    if (!checked.ok) throw new BrowserRefusal(checked.error)
    const [pageId, page] = await pageToOpen(input)
    await driver.checkTab?.(page.tab)
    // Emptied before the navigation, so no row of the old page can be used while the new one
    // loads.
    page.rows.clear()
    await driver.navigate(page.tab, checked.href)
    // Must follow the navigation: the old identity would make the guard refuse the page just
    // opened.
    await identify(page)
    const { url = checked.href, title = '' } = page.tab.identity ?? {}
    return answer({ pageId, url, title, next: lines.NEXT_INSPECT })
  }

  async function list(): Promise<string> {
    const open = await driver.listTabs()
    // Forgets pages whose tabs are gone; a Map allows deletion while it is being walked. If none
    // is left, the next open creates a tab.
    for (const [id, { tab }] of pages) if (!open.has(tab)) pages.delete(id)
    return answer({
      window: isOwnWindow
        ? `${window.app} window opened for this worker`
        : `your own tab(s) in the user's ${window.app} window (the other tabs are theirs: never touch them)`,
      pages: [...pages].map(([pageId, { tab }]) => {
        // The live title comes first, and the last identified one fills in when the driver gives
        // none.
        const { url = '', title = tab.identity?.title ?? '' } = open.get(tab) ?? {}
        return { pageId, url, title }
      }),
    })
  }

  async function inspect(input: BrowserToolInput): Promise<string> {
    const [pageId, page] = choose(input.pageId)
    await driver.checkTab?.(page.tab)
    const script = readPageJs({ nonce, maxRows: ROWS_MAX, maxText: TEXT_MAX })
    // Does not go through runInPage, whose guard would refuse a changed page: inspecting is how
    // the worker gets to know the new one.
    const reply = parseJson(await driver.evaluate(page.tab, guarded(script), READ_TIMEOUT_MS))
    const { data: read } = readSchema.safeParse(reply)
    if (!read) throw new BrowserRefusal('The page could not be read.')
    const { url, title, text, dialogs } = read
    // Identity and rows are replaced from the same read, so the guard protects exactly the page
    // that the row numbers describe.
    page.tab.identity = { url, title, nonce: read.nonce }
    page.rows = new Map(read.rows.map((row, index) => [index + 1, row]))
    // nodeId is taken out of the answer and stays in page.rows, where queryOf finds it by number.
    // The role is shown under the name tag.
    return answer({
      pageId,
      url,
      title,
      rows: [...page.rows].map(([row, { nodeId: _, role: tag, label, ...rest }]) => ({
        row,
        label,
        tag,
        ...rest,
      })),
      text,
      ...(dialogs.length > 0 && { dialogs, dialogNote: DIALOG_NOTE }),
      next: 'click, type or key by row (from this list) or by one CSS selector. Coordinates are not used in this window.',
    })
  }

  async function screenshot(input: BrowserToolInput): Promise<BrowserToolOutput> {
    const [pageId, page] = choose(input.pageId)
    if (!isOwnWindow) {
      throw new BrowserRefusal(
        "This page is a tab in the user's own browser window, so it is not captured as a picture. Use browser inspect to read the page.",
      )
    }
    const folder = join(surface.artifactDir, 'screens')
    await mkdir(folder, { recursive: true, mode: 0o700 })
    const extension = driver.pictureType === 'png' ? 'png' : 'jpg'
    // Window 2 of the chromium family gives chromium-2-1.png for its first picture; a window id of
    // 0 is replaced by "page".
    const file = join(folder, `${window.family}-${window.windowId || 'page'}-${++picturesMade}.${extension}`)
    await driver.capture(page.tab, file)
    return pictureOutput(pageId, file, driver.pictureType, await readFile(file))
  }

  /** The control that the input names: a row of the last inspect, one selector, or the focused element. */
  function queryOf({ rows }: Page<Tab>, { row, selector }: BrowserToolInput): [ControlQuery, string?] {
    // A row wins over a selector. Only a row returns a label seen earlier, so act's comparison of
    // labels does not apply to selectors or the focused element.
    if (row === undefined) return [selector ? { selector } : {}]
    const seen = rows.get(row)
    if (!seen) throw new BrowserRefusal(lines.STALE_ROW)
    return [{ nodeId: seen.nodeId }, seen.label]
  }

  // Shared by click, type, key and scroll. The settings switch is asked before any script runs, so
  // even scrolling is refused while page actions are off.
  async function act(
    input: BrowserToolInput,
    wish: Pick<ControlAct, 'action' | 'text' | 'key' | 'pixels'>,
  ): Promise<string> {
    const [pageId, page] = choose(input.pageId)
    const [query, seenLabel] = queryOf(page, input)
    if (!pageActsEnabled()) throw new BrowserRefusal(lines.PAGE_ACTS_OFF)
    const probe = probeSchema.safeParse(await runInPage(page, probeControlJs(query), PROBE_TIMEOUT_MS)).data
    // A reply that does not fit the schema leaves both arguments undefined, and pageRefusal then
    // uses its defaults, "failed" and 0.
    if (!probe?.ok) throw lines.pageRefusal(probe?.error, probe?.count)
    // The control may have changed since the inspect: if row 4 was listed as "Save" and now reads
    // "Delete", the call stops here.
    if (seenLabel !== undefined && probe.label !== seenLabel) throw lines.pageRefusal('stale-target')
    // Judged by the fresh probe, not by what inspect saw. This must stay ahead of the second
    // script, which carries out the action.
    const danger = userBrowserActionDanger({ ...wish, ...probe })
    if (danger) throw new BrowserRefusal(lines.dangerLine(danger))
    // Rests on the probed control, so a password field reached by selector is refused as well.
    if (wish.action === 'fill' && probe.isPassword) throw new BrowserRefusal(lines.PASSWORD_LINE)

    const { label } = probe
    const script = actOnControlJs({ ...query, ...wish, label })
    // The last argument, asUser, is true for everything but scrolling.
    const reply = actSchema.safeParse(
      await runInPage(page, script, ACT_TIMEOUT_MS, wish.action !== 'scroll'),
    ).data
    if (!reply?.ok) throw lines.pageRefusal(reply?.error, reply?.count)
    const shownLabel = wish.pixels === undefined ? label : ''
    return answer({
      pageId,
      result: resultOf(wish, shownLabel),
      readback: reply.readback,
      next: lines.NEXT_CHECK,
    })
  }

  async function click(input: BrowserToolInput): Promise<string> {
    // A target is required here because act would take an empty query to mean the focused element
    // and press that.
    if (input.row !== undefined || input.selector) return act(input, { action: 'click' })
    throw new BrowserRefusal(
      isAtPoint(input)
        ? lines.notMouseFreeLine(lines.POINT_REFUSED)
        : 'Click by row (from inspect) or by one CSS selector.',
    )
  }

  async function scroll(input: BrowserToolInput): Promise<string> {
    if (input.row !== undefined || input.selector) return act(input, { action: 'scroll' })
    // A row or selector goes first. The type test, not truthiness, decides on y, so 0 is accepted
    // while NaN and Infinity are refused.
    if (typeof input.y === 'number' && Number.isFinite(input.y))
      return act(input, { action: 'scroll', pixels: input.y })
    throw new BrowserRefusal('Scroll by pixel y, or to one CSS selector.')
  }

  async function dialog({ pageId: wanted, accept }: BrowserToolInput): Promise<string> {
    const [pageId, { tab }] = choose(wanted)
    if (accept) throw new BrowserRefusal(lines.notMouseFreeLine(lines.DIALOG_REFUSED))
    await driver.checkTab?.(tab)
    const reply = await driver.evaluate(tab, guarded(PAGE_DIALOGS_JS), DIALOGS_TIMEOUT_MS)
    const dialogs = dialogsSchema.parse(parseJson(reply))
    return dialogs.length > 0 ? answer({ pageId, dialogs, note: DIALOG_NOTE }) : 'No pending dialog.'
  }

  async function closePage(input: BrowserToolInput): Promise<string> {
    const [pageId, page] = choose(input.pageId)
    await driver.checkTab?.(page.tab)
    // Closing the last tab could take the window with it, so the last page is blanked instead.
    // Marking it blank lets the next open reuse it, and dropping the identity keeps the former
    // page out of currentUrl and the guard.
    if (pages.size > 1) {
      await driver.closeTab(page.tab)
      pages.delete(pageId)
    } else {
      // The window stays while the session lives.
      await driver.navigate(page.tab, 'about:blank')
      page.tab.identity = undefined
      page.isBlank = true
      page.rows.clear()
    }
    return 'Page closed.'
  }

  const actions: Readonly<Record<string, (input: BrowserToolInput) => Promise<BrowserToolOutput>>> = {
    open,
    list,
    inspect,
    screenshot,
    click,
    // The text or key is checked while the arguments are built, so a bad one is refused before act
    // chooses a page.
    type: async (input) => act(input, { action: 'fill', text: textToType(input) }),
    key: async (input) => act(input, { action: 'press', key: keyToPress(input) }),
    scroll,
    dialog,
    close: closePage,
  }

  // Forgetting the pages after the driver has closed leaves currentUrl with nothing to report.
  async function closeAll(): Promise<void> {
    const { workerId } = surface.link
    surface.watch?.noteAction({ workerId, tool: 'browser', action: 'close-window' })
    await driver.close()
    pages.clear()
  }

  return {
    window,

    async tool(input: JsonObject) {
      // Checked ahead of ownership and parsing, so a closed session gives the closed line whatever
      // the input is.
      if (closing !== undefined) throw new BrowserRefusal(lines.closedLine(window.inUserWindow))
      driver.checkOwned?.()
      const parsed = parseToolInput(input)
      // Looks at own keys only, so a name like "constructor" is refused as unknown.
      if (!Object.hasOwn(actions, parsed.action)) throw new BrowserRefusal(lines.UNKNOWN_ACTION)
      return actions[parsed.action]!(parsed)
    },

    // Pages keep the order in which they were added, so this gives the newest one with a web
    // address and skips blank ones.
    currentUrl: () =>
      [...pages.values()].map(({ tab }) => tab.identity?.url ?? '').findLast((url) => /^https?:/i.test(url)),

    // Gives no id for a window of the user's, in line with the refusal in screenshot.
    captureWindowId: async () =>
      closing !== undefined || !isOwnWindow ? undefined : driver.captureWindowId(),

    close() {
      // The promise is kept, so a second close waits for the first and the driver is closed only
      // once.
      closing ??= closeAll()
      return closing
    },

    // Ends the session through the driver's leave instead of its close. The resolved promise makes
    // later tool calls refuse and a later close do nothing.
    leave() {
      if (closing !== undefined) return
      closing = Promise.resolve()
      driver.leave()
    },
  }
}
