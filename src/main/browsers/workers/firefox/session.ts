/*
 * Serves a worker's browser tool calls on one Firefox window by sending commands to a native
 * helper and turning its replies into JSON text. A call enters through tool, which refuses a
 * closed or lost window, parses the input and picks the handler; handlers reach the helper through
 * ask, which first checks that the browser process is still the same. inspect has to come before
 * an action on a row, because it stores the rows and the page text that later calls look up and
 * judge. A change of address empties those rows. Closing, leaving or losing the window sets one
 * shared promise that ends the session.
 */
import { mkdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { validItems } from '../../../../shared/util/valid-items.ts'
import { createSameBrowserCheck, type RunningApps } from '../apple-events/same-browser.ts'
import { captureWindow } from '../capture-window.ts'
import {
  BrowserRefusal,
  type BrowserToolOutput,
  type BrowserWindow,
  type UserBrowserSession,
  type WorkerSurface,
} from '../contract.ts'
import { userBrowserActionDanger } from '../danger/action-danger.ts'
import { pressedKey } from '../danger/pressed-key.ts'
import * as lines from '../lines.ts'
import type { PageSessionDeps } from '../page-session.ts'
import { pictureOutput } from '../picture-output.ts'
import { type BrowserToolInput, isAtPoint, keyToPress, parseToolInput, textToType } from '../tool-input.ts'
import {
  errorOf,
  type FirefoxAx,
  type FirefoxCommand,
  type FirefoxReply,
  firefoxRefusal,
  isWindowGone,
} from './helper.ts'
import { logFocus } from './log-focus.ts'
import { controlOfRole, isTextRole } from './roles.ts'

const PAGE_ID = 'page'
const ROWS_MAX = 300
const TEXT_MAX = 20_000
const LABEL_MAX = 120
const SHOWN_LABEL_MAX = 80
const ACT_TIMEOUT_MS = 6000
const READ_TIMEOUT_MS = 8000
/**
 * capMs goes to the helper inside the command, timeoutMs to the ax call around it, with 4 seconds
 * between the two limits.
 */
const NAVIGATE = { capMs: 10_000, timeoutMs: 14_000 }
/**
 * Both patterns are anchored, so only a whole key name as pressedKey returns it counts.
 */
const ACTIVATES = /^(?:enter|space)$/
const DELETES = /^(?:delete|backspace|#)$/

/**
 * A missing or mistyped field becomes an empty string, so one bad field does not fail the whole
 * read.
 */
const text = z.string().catch('')
/**
 * path and sig stay unknown because the session never looks inside them; refOf hands them back to
 * the helper. partial, busy and secure accept only true and turn anything else into undefined.
 */
const readSchema = z.object({
  url: text,
  title: text,
  text,
  partial: z.literal(true).optional().catch(undefined),
  busy: z.literal(true).optional().catch(undefined),
  rows: validItems(
    z.object({
      path: z.unknown(),
      sig: z.unknown(),
      role: text,
      label: text.transform((label) => label.slice(0, LABEL_MAX)),
      url: z.string().optional().catch(undefined),
      value: z.string().optional().catch(undefined),
      secure: z.literal(true).optional().catch(undefined),
      enabled: z.boolean().optional().catch(undefined),
    }),
  ),
})
type Row = z.infer<typeof readSchema>['rows'][number]

/** The window that the session holds now. */
export interface FirefoxPlace {
  window: BrowserWindow
  isHeld(): boolean
  /** Records the address by which a later start tells the window from one that the user has taken over. */
  recordUrl(url: string): void
  release(): void
}

interface FirefoxSessionDeps extends Pick<PageSessionDeps, 'pageActsEnabled' | 'validateNavigationUrl'> {
  surface: WorkerSurface
  place: FirefoxPlace
  ax: FirefoxAx
  os: Pick<OperatingSystem, 'run'>
  runningApps: RunningApps
  /** Opens another window on the address, in place of this one, which takes none. Rejects when that fails too. */
  renew(url: string): Promise<{ place: FirefoxPlace; reply: FirefoxReply }>
}

const answer = (fields: object): string => JSON.stringify(fields)
const quoted = (label: string) => `"${label.slice(0, SHOWN_LABEL_MAX)}"`
const log = (line: string) => console.log(`[jarn-user-browser] ${line}`)

/**
 * A worker's window in a Firefox that the user runs. Firefox takes no page scripts, so the native helper reads and presses
 * its accessibility elements. Keys are sent only while they can't land in a window of the user's.
 */
export function createFirefoxSession(deps: FirefoxSessionDeps): UserBrowserSession {
  const { surface, ax, os, runningApps, pageActsEnabled, validateNavigationUrl, renew } = deps
  const { workerId } = surface.link
  const { app } = deps.place.window
  const isSameBrowser = createSameBrowserCheck(deps.place.window, runningApps)
  let place = deps.place
  // Undefined while the session is open. Any promise here, even a resolved one, marks it as ended:
  // tool refuses, and close returns this promise and does no more work.
  let closing: Promise<void> | undefined
  let isRenewed = false
  // The rows of the last inspect, in the order in which they were numbered for the worker.
  let rows: readonly Row[] = []
  // The last address that the helper reported. Stored rows belong to it, since rememberUrl empties
  // them when it changes.
  let url = ''
  let pageText = ''
  let picturesMade = 0

  // Ends the session without sending the helper a close command. Because closing is set, a later
  // close() resolves at once and never runs closeWindow.
  function drop(): void {
    closing = Promise.resolve()
    place.release()
  }

  // The process and window ids mean nothing after a restart, so this runs before they are used.
  // The worker reads the restart line once; later calls find the session closed.
  async function checkBrowser(): Promise<void> {
    if (await isSameBrowser()) return
    log(
      `${app} is not the process that opened ${workerId}'s window any more; the window is dropped, never touched`,
    )
    drop()
    throw new BrowserRefusal(lines.restartedLine(app))
  }

  // Reads place only after the check, so the ids are those of the window held at that moment. A
  // reply that the window is gone ends the session before the refusal is thrown; other failures
  // leave it open for another try.
  async function ask(op: FirefoxCommand, payload: object = {}, timeoutMs = ACT_TIMEOUT_MS) {
    await checkBrowser()
    const { pid, windowId } = place.window
    const reply = await ax(op, { pid, windowId, ...payload }, timeoutMs)
    logFocus(workerId, op, reply, place.window)
    if (reply.ok) return reply
    if (isWindowGone(reply)) drop()
    throw firefoxRefusal(errorOf(reply), app)
  }

  // Takes a raw value from a reply, hence the type check. The same address keeps the rows usable.
  // A new one empties them, so a click on row 3 after a page change is refused as stale until the
  // next inspect.
  function rememberUrl(reached: unknown): void {
    if (typeof reached !== 'string' || !reached || reached === url) return
    url = reached
    rows = []
    place.recordUrl(url)
  }

  async function read(maxRows: number, maxText: number) {
    const page = readSchema.parse(await ask('snapshot', { maxRows, maxText }, READ_TIMEOUT_MS))
    // This may empty the rows, so inspect must store its new ones after read has returned. read(0,
    // 0) asks for no rows or text, just the address and title.
    rememberUrl(page.url)
    return page
  }

  // A call without a pageId means the one page there is.
  function checkPage({ pageId }: BrowserToolInput): void {
    if (pageId && pageId !== PAGE_ID) {
      throw new BrowserRefusal(
        `This Firefox window holds one page, ${PAGE_ID}; this worker acts only in its own window.`,
      )
    }
  }

  function rowAt(number: number): Row {
    // Rows count from 1, so row 3 reads index 2. Row 0, a number past the end and any number after
    // the list was emptied find nothing and are refused.
    const row = rows[number - 1]
    if (!row) throw new BrowserRefusal(lines.STALE_ROW)
    return row
  }

  function rowFor(input: BrowserToolInput, doing: 'Clicking' | 'Typing'): Row {
    // Comparing with undefined lets row 0 through to rowAt, which calls it stale instead of
    // missing.
    if (input.row !== undefined) return rowAt(input.row)
    throw new BrowserRefusal(
      isAtPoint(input)
        ? lines.notMouseFreeLine(`${doing} at x/y coordinates in the user's browser needs the real cursor`)
        : `${doing} by row (from inspect). Firefox has no JavaScript for this worker, so CSS selectors are not used here.`,
    )
  }

  // Sends the current address along with the row. The two match because rememberUrl empties the
  // rows whenever the address changes.
  const refOf = ({ path, sig }: Row) => ({ path, sig, pageUrl: url })

  // Asked again for each action, so switching page actions off also takes effect in a session that
  // is already open.
  function checkActs(): void {
    if (!pageActsEnabled()) throw new BrowserRefusal(lines.PAGE_ACTS_OFF)
  }

  function checkDanger(action: 'click' | 'press', { role, label, url: leadsTo }: Row, key?: string): void {
    // The helper reads no forms, so any control may belong to one.
    const form = { takesCard: false, isSearch: /search/i.test(role) }
    // controlOfRole puts the control in page terms, so the check shared with page sessions can
    // judge it. The text of the whole page serves as context. Spreading false adds nothing, so
    // only a link carries leadsTo.
    const danger = userBrowserActionDanger({
      ...controlOfRole(role),
      action,
      key,
      label,
      context: pageText,
      form,
      ...(role === 'AXLink' && { leadsTo }),
    })
    if (danger) throw new BrowserRefusal(lines.dangerLine(danger))
  }

  /** Firefox refuses an address while another of its windows has its keys. One fresh window may take it. */
  async function renewed(refusal: unknown, address: string): Promise<FirefoxReply> {
    // Only the keyboard-unproven refusal leads to a fresh window, and only once in a session;
    // anything else goes on to the caller unchanged.
    if (isRenewed || !(refusal instanceof BrowserRefusal && refusal.code === 'keyboard-unproven'))
      throw refusal
    // Set before the wait, so that a failed attempt counts too and overlapping calls cannot both
    // open a window.
    isRenewed = true
    const fresh = await renew(address).catch((error) => {
      log(
        `${workerId}'s fresh Firefox window did not take the address either (${messageOf(error).slice(0, 120)})`,
      )
      // The worker gets the first refusal; why the fresh window failed is only logged.
      throw refusal
    })
    log(
      `${workerId}'s Firefox window ${place.window.windowId} would not take an address; a fresh window ${fresh.place.window.windowId} took it before it was placed, and replaced it`,
    )
    // Rows, address and text described the old window. With url empty, rememberUrl in open sees
    // the address as new and records it with the new place; otherwise an equal address would
    // return early and go unrecorded.
    place = fresh.place
    rows = []
    url = ''
    pageText = ''
    return fresh.reply
  }

  async function open(input: BrowserToolInput): Promise<string> {
    const checked = validateNavigationUrl(input.url)
    if (!checked.ok) throw new BrowserRefusal(checked.error)
    checkPage(input)
    surface.watch?.noteAction({ workerId, tool: 'browser', action: 'navigate' })
    const { capMs, timeoutMs } = NAVIGATE
    const reply = await ask('navigate', { url: checked.href, capMs }, timeoutMs).catch((refusal) =>
      renewed(refusal, checked.href),
    )
    rememberUrl(reply.url)
    // Reopening the same address passes rememberUrl without effect, so the rows are emptied here
    // as well.
    rows = []
    // The navigation has already succeeded, so a failed read costs only the title, and the address
    // then comes from the reply or the request.
    const page = await read(0, 0).catch(() => undefined)
    return answer({
      pageId: PAGE_ID,
      url: page?.url || textOr(reply.url, checked.href),
      title: page?.title ?? '',
      next: `${lines.NEXT_INSPECT} This Firefox window holds one page: open replaces it.`,
    })
  }

  // Asks the helper for the live address, so listing also empties the rows if the page has moved
  // on.
  async function list(): Promise<string> {
    const { url: address, title } = await read(0, 0)
    return answer({
      window: `${app} window opened for this worker`,
      pages: [{ pageId: PAGE_ID, url: address, title }],
    })
  }

  async function inspect(input: BrowserToolInput): Promise<string> {
    checkPage(input)
    const page = await read(ROWS_MAX, TEXT_MAX)
    // The numbers given out below are index + 1 in this very array, and rowAt reverses that. The
    // page text is replaced with it, so a row is judged by the text of the same read.
    rows = page.rows
    pageText = page.text
    // JSON.stringify drops undefined members, so a row without a link or value shows neither. A
    // secure row says password: true in place of its value.
    return answer({
      pageId: PAGE_ID,
      url: page.url,
      title: page.title,
      rows: rows.map(({ role, label, url: href, value, secure, enabled }, index) => ({
        row: index + 1,
        label,
        tag: controlOfRole(role).tag,
        // A query may hold the key to an account.
        ...(!href?.includes('?') && { href }),
        ...(secure ? { password: true } : { value }),
        ...(enabled === false && { disabled: true }),
      })),
      text: page.text,
      ...(page.partial && { partial: 'The page is long; not every row or line was read.' }),
      ...(page.busy && { loading: true }),
      next: 'click, type or key by row (from this list). Firefox is driven through Accessibility: CSS selectors and coordinates are not used in this window.',
    })
  }

  async function screenshot(input: BrowserToolInput): Promise<BrowserToolOutput> {
    checkPage(input)
    // The capture does not pass through ask, so the process check is made here, before the window
    // id is used.
    await checkBrowser()
    const folder = join(surface.artifactDir, 'screens')
    await mkdir(folder, { recursive: true, mode: 0o700 })
    const { windowId } = place.window
    // The counter keeps names apart within a session: window 42 gives browser-42-1.jpg, then
    // browser-42-2.jpg.
    const file = join(folder, `browser-${windowId}-${++picturesMade}.jpg`)
    await captureWindow(os, windowId, file)
    return pictureOutput(PAGE_ID, file, 'jpeg', await readFile(file))
  }

  // The row, the settings switch and the danger check all come before the helper is asked, so a
  // refused click never reaches Firefox.
  async function click(input: BrowserToolInput): Promise<string> {
    checkPage(input)
    const row = rowFor(input, 'Clicking')
    checkActs()
    checkDanger('click', row)
    const reply = await ask('press', refOf(row))
    // A press may lead to another page. This updates the url shown in the answer and empties the
    // rows of the page left behind.
    rememberUrl(reply.url)
    return answer({ pageId: PAGE_ID, result: `pressed ${quoted(row.label)}`, url, next: lines.NEXT_CHECK })
  }

  async function type(input: BrowserToolInput): Promise<string> {
    checkPage(input)
    const typed = textToType(input)
    const row = rowFor(input, 'Typing')
    checkActs()
    // Decided from the stored row, so the text for a password field is never sent to the helper.
    if (row.secure) throw firefoxRefusal('password-field', app)
    if (!isTextRole(row.role)) throw firefoxRefusal('not-a-text-target', app)
    // Only an explicit false adds the note; a reply that says nothing about verification counts as
    // plain success.
    const { verified } = await ask('setvalue', { ...refOf(row), text: typed })
    return answer({
      pageId: PAGE_ID,
      result: `filled ${quoted(row.label)}`,
      ...(verified === false && {
        note: 'The field did not read back the text; inspect before going on.',
      }),
      next: lines.NEXT_CHECK,
    })
  }

  async function key(input: BrowserToolInput): Promise<string> {
    checkPage(input)
    const pressed = keyToPress(input)
    if (input.selector) {
      throw new BrowserRefusal(
        'Press a key on a row (from inspect). Firefox has no JavaScript for this worker, so CSS selectors are not used here.',
      )
    }
    const row = input.row === undefined ? undefined : rowAt(input.row)
    checkActs()
    // Enter and Space can press a control, so they need a row and the same danger check as a
    // click. Keys outside both patterns, such as Escape or Tab, may go without a row.
    if (ACTIVATES.test(pressedKey(pressed))) {
      // After a Tab, nobody knows which control would be pressed.
      if (!row) throw new BrowserRefusal(`Give the row on which to press ${pressed.trim() || 'Space'}.`)
      checkDanger('press', row, pressed)
    } else if (DELETES.test(pressedKey(pressed))) {
      if (!row) throw new BrowserRefusal(`Give the row on which to press ${pressed}.`)
      checkDanger('press', row, pressed)
    }
    // Without a row the command carries no path, signature or page address.
    const reply = await ask('key', { key: pressed, ...(row && refOf(row)) })
    rememberUrl(reply.url)
    const on = row ? ` on ${quoted(row.label)}` : ''
    return answer({ pageId: PAGE_ID, result: `pressed ${pressed}${on}`, url, next: lines.NEXT_CHECK })
  }

  // Does not ask checkActs, so scrolling to a row works while page actions are switched off.
  async function scroll(input: BrowserToolInput): Promise<string> {
    checkPage(input)
    if (input.row === undefined) {
      throw new BrowserRefusal(
        'In Firefox, scroll to a row (inspect already reads the whole page, not only what is on screen).',
      )
    }
    const row = rowAt(input.row)
    await ask('scrollto', refOf(row))
    return answer({ pageId: PAGE_ID, result: `scrolled to ${quoted(row.label)}` })
  }

  async function dialog(input: BrowserToolInput): Promise<string> {
    checkPage(input)
    if (input.accept) throw new BrowserRefusal(lines.notMouseFreeLine(lines.DIALOG_REFUSED))
    return 'Page dialogs are not read in this Firefox window. Inspect the page; if a dialog blocks it, report it and skip the step.'
  }

  // Blanks the page and keeps the window, so a later open can use it again.
  async function closePage(input: BrowserToolInput): Promise<string> {
    checkPage(input)
    const reply = await ask('navigate', { url: 'about:blank', capMs: 3000 }).catch((refusal) => {
      // It was blank already.
      if (refusal.code === 'not-navigated') return undefined
      throw refusal
    })
    // An already blank window gave no reply, so its address is filled in here.
    rememberUrl(reply?.url ?? 'about:blank')
    rows = []
    pageText = ''
    return 'Page closed.'
  }

  const actions: Readonly<Record<string, (input: BrowserToolInput) => Promise<BrowserToolOutput>>> = {
    open,
    list,
    inspect,
    screenshot,
    click,
    type,
    key,
    scroll,
    dialog,
    close: closePage,
  }

  // Calls ax directly, because ask would throw on a refusal while closing must go on to release
  // the place. After a restart no close command is sent, since the ids belong to the former
  // process.
  async function closeWindow(): Promise<void> {
    surface.watch?.noteAction({ workerId, tool: 'browser', action: 'close-window' })
    const { pid, windowId } = place.window
    if (await isSameBrowser()) {
      const reply = await ax('close', { pid, windowId }, ACT_TIMEOUT_MS)
      const why = errorOf(reply)
      if (!reply.ok && !isWindowGone(reply)) {
        log(
          `${workerId}'s Firefox window was left open (${why === 'foreign-tabs' ? 'it holds a tab the worker did not open' : why})`,
        )
      }
    } else log(`${app} restarted or quit; ${workerId}'s window id is not closed`)
    place.release()
    log(`closed the ${app} window of ${workerId}`)
  }

  return {
    // A getter, because renewed may swap the window during the session.
    get window() {
      return place.window
    },

    async tool(input: JsonObject) {
      if (closing !== undefined) throw new BrowserRefusal(lines.closedLine())
      if (!place.isHeld()) throw new BrowserRefusal(lines.NOT_OWNED)
      const parsed = parseToolInput(input)
      // Object.hasOwn keeps inherited names such as "toString" from passing as actions.
      if (!Object.hasOwn(actions, parsed.action)) throw new BrowserRefusal(lines.UNKNOWN_ACTION)
      return actions[parsed.action]!(parsed)
    },

    // Pages without a web address, such as about:blank, count as none.
    currentUrl: () => (/^https?:/i.test(url) ? url : undefined),
    captureWindowId: async () =>
      closing === undefined && place.isHeld() ? place.window.windowId : undefined,

    close() {
      // Repeated calls share one promise, so the close command goes out at most once.
      closing ??= closeWindow()
      return closing
    },

    // Gives up the hold and ends the session but leaves the window open. Does nothing once closing
    // has begun.
    leave() {
      if (closing !== undefined) return
      closing = Promise.resolve()
      place.release()
    },
  }
}
