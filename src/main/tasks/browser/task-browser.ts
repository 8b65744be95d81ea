/*
 * Gives one task's worker its browser pages and carries out its calls on them through Playwright.
 * The browser starts with the first `open` call, and `#opened` holds it until it closes, is
 * suspended or is closed for good. Other calls find their page by id in the page list, act on it
 * under `unlessDialog` where a dialog could block them, and answer with the page's state as JSON.
 * After `suspend` the next `open` starts a browser again, while `close` is final because it aborts
 * a signal that is never renewed.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { BrowserContext, Locator, Page } from 'playwright-core'
import type { TaskResource } from '../../../shared/tasks/task.ts'
import { type JsonObject, textOr } from '../../../shared/util/json.ts'
import type { BrowserLease } from '../../browsers/own-browser/browser-host.ts'
import { type LaunchChromium, VIEWPORT } from '../../browsers/own-browser/launch-chromium.ts'
import type { ToolOutput } from '../contract/worker-tool.ts'
import type { ProjectPaths } from '../worker/tools/project-paths.ts'
import type { OwnFiles } from './own-files.ts'
import type { PageAct } from './page-danger.ts'
import { answerDialog, sendPageInput, unlessDialog } from './page-input.ts'
import { type ScreencastOptions, startScreencast } from './screencast.ts'
import { inspectBackgroundSearch } from './search/read-results.ts'
import { createTaskPages, type TaskPage } from './task-pages.ts'

const ACTION_TIMEOUT_MS = 10_000
const NAVIGATION_TIMEOUT_MS = 20_000
/** How long the page's own scripts and pictures may keep a reader waiting. */
const LOADED_TIMEOUT_MS = 3000
const CONTENT_CHARS = 24_000
const ERRORS_SHOWN = 5
const JPEG = { type: 'jpeg', quality: 65, timeout: ACTION_TIMEOUT_MS } as const
const STOPPED = 'Browser resources are stopped.'
const START_CANCELED = 'Browser start canceled.'
const DELIVERED = 'Input delivered; inspect the resulting page before claiming success.'
const ROOM_MADE = 'Eight pages were open, so the least recently used one was closed.'

interface TaskBrowserDeps {
  /** The task's own folder: it keeps the profile, downloads and pictures. */
  folder: string
  files: OwnFiles
  paths: Pick<ProjectPaths, 'pathFor'>
  onChange(): void
  /** Starts a browser for this task alone. */
  launch: LaunchChromium
  /** Given when the task uses the browser that all tasks share. */
  share?: () => Promise<BrowserLease>
}

/** Rejects to keep the worker from an act on the page. */
export type CheckPageAct = (page: Page, act: PageAct) => Promise<void>

/**
 * With a lease the browser belongs to others too and may only be released; without one it is this
 * task's to close.
 */
interface Opened {
  context: BrowserContext
  lease?: BrowserLease
}

/**
 * The pages in which a task's worker reads and acts. They are in a browser of the task's own, or in the one that all tasks
 * share and in which the user has signed in.
 */
export class TaskBrowser {
  readonly #deps: TaskBrowserDeps
  readonly #artifacts: string
  readonly #pages: ReturnType<typeof createTaskPages>
  /**
   * Cancels a launch under way and also serves as the closed flag, so the two can't disagree.
   */
  readonly #startAbort = new AbortController()
  #opened: Opened | undefined
  #opening: Promise<BrowserContext> | undefined
  /**
   * Belongs to the current context, so `#forget` clears it together with `#opened`. A new context
   * needs its own guard.
   */
  #guarding: Promise<void> | undefined

  constructor(deps: TaskBrowserDeps) {
    this.#deps = deps
    this.#artifacts = join(deps.folder, 'artifacts')
    this.#pages = createTaskPages({ artifactsFolder: this.#artifacts, onChange: deps.onChange })
  }

  get #isClosed(): boolean {
    return this.#startAbort.signal.aborted
  }

  #refuseClosed(line = STOPPED): void {
    if (this.#isClosed) throw new Error(line)
  }

  list(): TaskResource[] {
    return this.#pages.list()
  }

  has(id: string): boolean {
    return this.#pages.has(id)
  }

  /** The web address of the page that was used last. Empty when there is none. */
  currentUrl(): string {
    const url = this.#pages.latestUsed()?.page.url() ?? ''
    // Other addresses, such as about:blank or a file in the task's folder, count as no web address
    // and give an empty string.
    return /^https?:/i.test(url) ? url : ''
  }

  async #start(): Promise<BrowserContext> {
    const { share, launch, folder } = this.#deps
    await mkdir(this.#artifacts, { recursive: true, mode: 0o700 })
    let opened: Opened
    if (share) {
      const lease = await share()
      opened = { context: lease.context, lease }
    } else {
      const profileFolder = join(folder, 'profile')
      const { signal } = this.#startAbort
      opened = { context: await launch({ profileFolder, signal, isCanceled: () => this.#isClosed }) }
    }
    const { context } = opened
    // `close` may have run while the launch or lease was pending. It found `#opened` still unset
    // and ended nothing, so the browser that has just arrived must be given up here.
    if (this.#isClosed) {
      await this.#letGo(opened)
      throw new Error(START_CANCELED)
    }
    this.#opened = opened
    context.setDefaultTimeout(ACTION_TIMEOUT_MS)
    context.setDefaultNavigationTimeout(NAVIGATION_TIMEOUT_MS)
    context.once('close', () => {
      // Tells an unexpected end from one that this class caused. `#end` clears `#opened` before it
      // closes the context, so a planned end stops here and the worker isn't told of a restart.
      if (this.#opened?.context !== context) return
      this.#forget()
      this.#pages.restarted()
    })
    // The shared context also reports the pages of other tasks, so there `#register` follows the
    // popups of this task's own pages instead.
    if (!share) {
      context.on('page', (page) => this.#pages.register(page))
    }
    return context
  }

  /**
   * Returns what was open, so that the caller can still let go of it after the state is cleared.
   */
  #forget(): Opened | undefined {
    const opened = this.#opened
    this.#opened = undefined
    this.#guarding = undefined
    return opened
  }

  async #letGo({ context, lease }: Opened): Promise<void> {
    if (lease) lease.release()
    else await context.close().catch(() => {})
  }

  /**
   * Calls that arrive during a start share its promise, so two quick `open` calls launch one
   * browser. The promise is dropped once it settles, and after a failed start the next call tries
   * again.
   */
  #context(): Promise<BrowserContext> {
    this.#refuseClosed()
    if (this.#opened) return Promise.resolve(this.#opened.context)
    this.#opening ??= this.#start().finally(() => {
      this.#opening = undefined
    })
    return this.#opening
  }

  #register(page: Page): TaskPage | undefined {
    // Must be read before `register`, which makes the page known. A page registered twice would
    // otherwise get two popup listeners. Popups pass through here as well, so a popup's own popups
    // are followed too.
    const isKnown = this.#pages.owns(page)
    const entry = this.#pages.register(page)
    // In a browser of its own the context reports every page.
    if (this.#deps.share && !isKnown) page.on('popup', (popup) => this.#register(popup))
    return entry
  }

  async #newPage(context: BrowserContext): Promise<TaskPage> {
    // A browser begins with an empty page.
    const unused = this.#deps.share ? undefined : context.pages().find((page) => !this.#pages.owns(page))
    const page = unused ?? (await context.newPage())
    // The browser may have ended or been replaced while the page was being made. Such a page must
    // not enter the list, as no later `#end` would close it in the shared browser.
    if (this.#opened?.context !== context) {
      // The task ended meanwhile. Other tasks may go on with the browser.
      await page.close().catch(() => {})
      throw new Error(START_CANCELED)
    }
    const entry = this.#register(page)
    // Happens when other pages, such as popups, took the free place after `closeStalest` had made
    // it. The page list then refuses and closes this one.
    if (!entry) throw new Error('The page could not be kept open.')
    return entry
  }

  async #addressOf({ url }: JsonObject): Promise<string> {
    const address = new URL(textOr(url, ''))
    if (address.protocol === 'file:') return this.#deps.files.addressOf(address)
    if (!/^https?:$/.test(address.protocol) || address.username || address.password)
      throw new Error('Use an HTTP(S) URL without credentials, or file:// for a page in your own folder.')
    return address.href
  }

  async #open(input: JsonObject): Promise<string> {
    const address = await this.#addressOf(input)
    const context = await this.#context()
    if (address.startsWith('file:')) {
      // In the shared browser the guard is told which pages are this task's. In a browser of its
      // own the test is left out.
      const owns = this.#deps.share && ((page: Page) => this.#pages.owns(page))
      // Set up once per context and awaited before the page goes to the file. Later file addresses
      // reuse the same promise.
      this.#guarding ??= this.#deps.files.guard(context, owns)
      await this.#guarding
    }
    const given = input.pageId === undefined ? undefined : this.#pages.get(input.pageId)
    // Room is needed only for a new page. With eight open, one is closed here and its id goes into
    // the answer; with seven, or with a given page id, nothing is closed.
    const closedPageId = given ? undefined : await this.#pages.closeStalest()
    const entry = given ?? (await this.#newPage(context))
    // Waits for the document but not for its pictures, which `#inspect` gives a little more time.
    // A dialog raised during loading would hold up the navigation until it is answered.
    await unlessDialog(entry, () => entry.page.goto(address, { waitUntil: 'domcontentloaded' }))
    return JSON.stringify({
      ...(await this.#shown(entry)),
      ...(closedPageId && { closedPageId, note: ROOM_MADE }),
    })
  }

  /** What every answer about a page says of it. */
  async #shown(entry: TaskPage): Promise<JsonObject> {
    const { id, page } = entry
    // The two reads run one after the other, as each `await` finishes before the next begins.
    // Values that stay undefined vanish from the JSON.
    const [title, webSearch] = [
      await unlessDialog(entry, () => page.title()),
      await unlessDialog(entry, () => inspectBackgroundSearch(page)),
    ]
    return { pageId: id, url: page.url(), title, dialog: entry.dialog?.message(), webSearch }
  }

  async #inspect(entry: TaskPage): Promise<string> {
    const { id, page, errors } = entry
    const content = await unlessDialog(entry, async () => {
      // Running out of time is no failure: after three seconds the snapshot shows whatever has
      // loaded.
      await page.waitForLoadState('load', { timeout: LOADED_TIMEOUT_MS }).catch(() => {})
      return page.ariaSnapshot({ mode: 'ai' })
    })
    const { dialog } = entry
    // With a dialog in the way there is no content to read, so the answer describes the dialog and
    // names the next step.
    if (content === undefined && dialog)
      return JSON.stringify({
        pageId: id,
        dialog: { type: dialog.type(), message: dialog.message() },
        next: 'Use browser dialog to accept or dismiss.',
      })
    // Long content keeps its beginning, while errors keep their end: of 12 recorded ones, the 8th
    // to the 12th are shown.
    return JSON.stringify({
      ...(await this.#shown(entry)),
      content: content?.slice(0, CONTENT_CHARS),
      ...(errors.length > 0 && { errors: errors.slice(-ERRORS_SHOWN) }),
      downloads: this.#pages.downloads,
    })
  }

  async #screenshot({ id, page }: TaskPage): Promise<ToolOutput> {
    const picture = await page.screenshot(JPEG)
    const artifact = join(this.#artifacts, `${randomUUID()}.jpg`)
    await writeFile(artifact, picture, { mode: 0o600 })
    const { width, height } = page.viewportSize() ?? VIEWPORT
    const text = JSON.stringify({ pageId: id, url: page.url(), artifact, width, height })
    const data = picture.toString('base64')
    return [
      { type: 'text', text },
      { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data } },
    ]
  }

  async #element({ page }: TaskPage, { ref, selector }: JsonObject): Promise<Locator> {
    const element = typeof ref === 'string' && ref ? page.getByRef(ref) : page.locator(textOr(selector, ''))
    // `count` doesn't wait for an element to appear, so no match fails at once, just as two
    // matches do. This keeps an act from landing on an arbitrary one of several.
    if ((await element.count()) !== 1) throw new Error('Selector must identify exactly one current element.')
    return element
  }

  /**
   * Acts on the element that `ref` or `selector` names, where `ref` wins if both are given. A
   * click or typing without an element passes its check and then falls through to `sendPageInput`,
   * which works with the raw input.
   */
  async #act(entry: TaskPage, input: JsonObject, check: CheckPageAct): Promise<void> {
    const { action, text, path, ref, selector, key, x, y } = input
    const { page } = entry
    const hasElement = [ref, selector].some((each) => typeof each === 'string' && each.trim() !== '')
    const element = hasElement ? await this.#element(entry, input) : undefined
    if (action === 'upload') {
      const { absolute } = await this.#deps.paths.pathFor(path)
      await (element ?? (await this.#element(entry, input))).setInputFiles(absolute)
      return
    }
    if (action === 'click') {
      const point = typeof x === 'number' && typeof y === 'number' ? { x, y } : undefined
      await check(page, { action, element, point })
      if (element) return element.click()
    }
    if (action === 'type') {
      await check(page, { action: 'fill', element })
      if (element) return element.fill(textOr(text, ''))
    }
    if (action === 'key') {
      // The focus comes before the check, so the check sees the page as it will be when the key
      // arrives. The press itself is sent by `sendPageInput`.
      await element?.focus()
      await check(page, { action: 'press', element, key: textOr(key, '') })
    }
    await sendPageInput(entry, input)
  }

  /** One call of the worker's tool "browser". */
  async tool(input: JsonObject, check: CheckPageAct = async () => {}): Promise<ToolOutput> {
    this.#refuseClosed()
    const { action, pageId } = input
    if (action === 'open') return this.#open(input)
    if (action === 'list') return JSON.stringify({ pages: this.list(), downloads: this.#pages.downloads })
    // Throws for an unknown or closed page, and marks the page as used. Even an `inspect`
    // therefore keeps a page from being the next one closed for room.
    const entry = this.#pages.get(pageId)
    const { page } = entry
    switch (action) {
      case 'close':
        await page.close()
        return 'Page closed.'
      case 'dialog':
        // Accepting a dialog can confirm something, so it is checked like a click. Dismissing it
        // needs no check.
        if (input.accept === true && entry.dialog)
          await check(page, { action: 'click', dialog: entry.dialog.message() })
        return answerDialog(entry, input)
      case 'inspect':
        return this.#inspect(entry)
      case 'screenshot':
        return this.#screenshot(entry)
      default:
        // Takes the remaining actions, also names that `#act` doesn't know, which go on to
        // `sendPageInput`. A click may raise a dialog and then not settle until it is answered.
        await unlessDialog(entry, () => this.#act(entry, input, check))
        return JSON.stringify({ ...(await this.#shown(entry)), result: DELIVERED })
    }
  }

  /** The user's act on a page, from the task's card. */
  async input(pageId: string, input: JsonObject): Promise<void> {
    // No `CheckPageAct` applies here, as the user is acting and not the worker.
    await sendPageInput(this.#pages.get(pageId), input)
  }

  async preview(pageId: string): Promise<{ image: string; url: string }> {
    const { page } = this.#pages.get(pageId)
    // Unlike `#screenshot`, this leaves no file in the artifacts folder.
    const picture = await page.screenshot(JPEG)
    return { image: `data:image/jpeg;base64,${picture.toString('base64')}`, url: page.url() }
  }

  /** Shows the newest page. Resolves to null when none is open. */
  async startScreencast(options: ScreencastOptions): Promise<(() => Promise<void>) | null> {
    const newest = this.#isClosed ? undefined : this.#pages.newest()
    return newest ? startScreencast(newest.page, options) : null
  }

  /** Ends the browser when its task has finished. The next call starts it again with the same sign-ins. */
  async suspend(): Promise<void> {
    if (this.#isClosed) return
    // Lets a start under way finish first, so that `#end` has a browser to end. A failed start is
    // ignored because it left nothing open.
    await this.#opening?.catch(() => {})
    await this.#end()
    // The pages of the shared browser are shown as closed ones.
    if (!this.#deps.share) this.#pages.clear()
    this.#deps.onChange()
  }

  async #end(): Promise<void> {
    const opened = this.#forget()
    if (!opened) return
    // The shared browser goes on after the release, so the task's pages must be closed one by one.
    // Closing a browser of its own takes its pages along.
    if (opened.lease) await this.#pages.closeAll()
    await this.#letGo(opened)
  }

  async close(): Promise<void> {
    // Must come before `#end`, so that a start still pending sees the signal and gives up its
    // browser itself.
    this.#startAbort.abort()
    await this.#end()
    this.#deps.onChange()
  }
}
