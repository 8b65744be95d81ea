import { chmod, mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { BrowserContext, Page } from 'playwright-core'
import type { Rectangle } from '../../../platform/screen.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import type { LaunchChromium, WindowPlace } from './launch-chromium.ts'
import type { BrowserByHand, StartByHand } from './sign-in/sign-in-by-hand.ts'

const JARN_BROWSER_IDLE_MS = 5 * 60_000
const SIGN_IN_SIZE = { width: 1040, height: 800 }
const BUSY =
  "Jarn's browser is on the user's screen for a sign-in in another task right now. Work on something else and try the browser again in a minute."
const OTHER_SIGN_IN = "Another task is showing Jarn's browser for a sign-in right now. Try again in a minute."

/** Another task's sign-in is on the screen, for which the one browser is needed. */
export class JarnBrowserBusyError extends Error {
  override readonly name = 'JarnBrowserBusyError'
}

/** The right of one task to use the browser. */
export interface BrowserLease {
  context: BrowserContext
  /** Acts once. */
  release(): void
}

interface BrowserHostDeps {
  /** Holds the profile. */
  folder: string
  launch: LaunchChromium
  startByHand: StartByHand
  /** Where a window may lie on the user's screen. */
  userArea(): Rectangle | undefined
  excludeFromBackup(folder: string): Promise<unknown>
  idleMs?: number
}

type Mode = 'headless' | 'sign-in'

/** The sign-in for which the browser is shown. */
interface SignIn {
  holder: string
  /** Nobody automates the browser meanwhile, so no task gets it. */
  isByHand?: boolean
  /** Absent while the browser starts. */
  browser?: BrowserContext | BrowserByHand
}

const log = (line: string) => console.log(`[jarn-browser] ${line}`)

function centred(area: Rectangle | undefined): WindowPlace {
  if (!area) return 'anywhere'
  const width = Math.min(SIGN_IN_SIZE.width, area.width)
  const height = Math.min(SIGN_IN_SIZE.height, area.height)
  return {
    width,
    height,
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (area.height - height) / 2),
  }
}

/**
 * Jarn's own browser: one Chromium whose profile keeps the user's sign-ins for all background tasks. It has no window,
 * except while the user signs in to a site for one of the tasks. A holder is the id of a task.
 */
export class JarnBrowserHost {
  readonly #deps: BrowserHostDeps
  readonly #holders = new Set<string>()
  readonly #listeners = new Map<string, Set<() => void>>()
  #context: BrowserContext | undefined
  #byHand: BrowserByHand | undefined
  #mode: Mode = 'headless'
  #starting: Promise<unknown> | undefined
  /** The ends of earlier browsers. Two browsers on one profile fail on its lock. */
  #closing: Promise<unknown> = Promise.resolve()
  #idle: NodeJS.Timeout | undefined
  #signIn: SignIn | undefined
  #isExcluded = false
  #isShutDown = false

  constructor(deps: BrowserHostDeps) {
    this.#deps = deps
  }

  async #profileFolder(): Promise<string> {
    const { folder, excludeFromBackup } = this.#deps
    const profile = join(folder, 'profile')
    await mkdir(profile, { recursive: true, mode: 0o700 })
    for (const path of [folder, profile]) await chmod(path, 0o700).catch(() => {})
    if (!this.#isExcluded) void excludeFromBackup(folder).catch(() => {})
    this.#isExcluded = true
    return profile
  }

  async #start(mode: Mode): Promise<BrowserContext> {
    await this.#close()
    const profileFolder = await this.#profileFolder()
    const window = mode === 'sign-in' ? centred(this.#deps.userArea()) : undefined
    const context = await this.#deps.launch({
      profileFolder,
      window,
      isCanceled: () => this.#isShutDown,
    })
    this.#context = context
    this.#mode = mode
    context.once('close', () => {
      this.#signInGone(context, 'its browser closed')
      if (this.#context !== context) return
      this.#context = undefined
      this.#mode = 'headless'
    })
    if (this.#isShutDown) void this.#close()
    const how = mode === 'sign-in' ? "shown on the user's screen for a sign-in" : 'headless'
    log(`Jarn's browser is up (${how}), ${this.#holders.size} task(s) on it`)
    return context
  }

  async #launch(mode: Mode, holder: string): Promise<BrowserContext> {
    for (;;) {
      if (this.#context && this.#mode === mode) return this.#context
      if (!this.#starting) break
      await this.#starting.catch(() => {})
      // A sign-in may have begun meanwhile.
      this.#refuseBeside(holder, BUSY)
    }
    return this.#whileStarting(this.#start(mode))
  }

  async #whileStarting<Started>(starting: Promise<Started>): Promise<Started> {
    this.#starting = starting
    try {
      return await starting
    } finally {
      this.#starting = undefined
    }
  }

  async #close(): Promise<void> {
    const [context, byHand] = [this.#context, this.#byHand]
    this.#context = undefined
    this.#byHand = undefined
    if (context) this.#closing = Promise.all([this.#closing, context.close().catch(() => {})])
    if (byHand) this.#closing = Promise.all([this.#closing, byHand.end()])
    await this.#closing
  }

  #refuseBeside(holder: string, line: string): void {
    if (this.#signIn && (this.#signIn.isByHand || this.#signIn.holder !== holder))
      throw new JarnBrowserBusyError(line)
  }

  #hold(holder: string): void {
    clearTimeout(this.#idle)
    this.#idle = undefined
    this.#holders.add(holder)
  }

  /** Starts the browser when it does not run. */
  async acquire(holder: string): Promise<BrowserLease> {
    this.#refuseBeside(holder, BUSY)
    this.#hold(holder)
    const context = await this.#launch(this.#signIn ? 'sign-in' : 'headless', holder)
    let isReleased = false
    return {
      context,
      release: () => {
        if (!isReleased) this.release(holder)
        isReleased = true
      },
    }
  }

  release(holder: string): void {
    this.#holders.delete(holder)
    if (this.#signIn?.holder === holder) {
      this.#signIn = undefined
      void this.#close()
    }
    if (this.#holders.size > 0 || this.#idle) return
    this.#idle = setTimeout(() => {
      this.#idle = undefined
      if (this.#holders.size > 0 || !this.#context) return
      log("no task on Jarn's browser; closing it")
      void this.#close()
    }, this.#deps.idleMs ?? JARN_BROWSER_IDLE_MS)
    unrefTimer(this.#idle)
  }

  /**
   * Shows the browser on the user's screen with this page. The browser starts again for it, so the pages of every task
   * close.
   */
  async beginSignIn(holder: string, url: string): Promise<Page> {
    this.#refuseBeside(holder, OTHER_SIGN_IN)
    this.#hold(holder)
    const signIn: SignIn = { holder }
    this.#signIn = signIn
    try {
      const context = await this.#launch('sign-in', holder)
      const current = this.#signIn as SignIn | undefined
      if (current?.holder !== holder) {
        // The task ended while the browser started. Another one's sign-in may use it already.
        if (!current) void this.#close()
        throw new Error('The sign-in was canceled.')
      }
      current.browser = context
      const page = context.pages()[0] ?? (await context.newPage())
      const follow = (other: Page) =>
        other.once('close', () => {
          if (other === page) this.#signInGone(context, 'the user closed it')
          else if (context.pages().length === 0) this.#signInGone(context, 'its last page closed')
        })
      context.pages().forEach(follow)
      context.on('page', follow)
      await page.goto(url, { waitUntil: 'domcontentloaded' }).catch(() => {})
      await page.bringToFront().catch(() => {})
      if (page.isClosed()) this.#signInGone(context, 'it closed while opening')
      return page
    } catch (error) {
      if (this.#signIn === signIn) this.#signIn = undefined
      throw error
    }
  }

  /**
   * The same in a browser that is not automated, for sites that refuse the other. It doesn't show when the user is done.
   * Until its program has ended, no task gets the browser.
   */
  async beginSignInByHand(holder: string, url: string): Promise<void> {
    this.#refuseBeside(holder, OTHER_SIGN_IN)
    this.#hold(holder)
    const signIn: SignIn = { holder, isByHand: true }
    this.#signIn = signIn
    try {
      while (this.#starting !== undefined) await this.#starting.catch(() => {})
      if (this.#signIn === signIn) await this.#whileStarting(this.#startByHand(signIn, url))
      if (this.#signIn === signIn) return
      if (signIn.browser) void this.#close()
      throw new Error('The sign-in was canceled.')
    } catch (error) {
      if (this.#signIn === signIn) this.#signIn = undefined
      throw error
    }
  }

  async #startByHand(signIn: SignIn, url: string): Promise<void> {
    await this.#close()
    const browser = await this.#deps.startByHand({
      profileFolder: await this.#profileFolder(),
      window: centred(this.#deps.userArea()),
      url,
      isCanceled: () => this.#signIn !== signIn,
    })
    this.#byHand = browser
    signIn.browser = browser
    void browser.ended.then(() => {
      if (this.#byHand === browser) this.#byHand = undefined
      this.#signInGone(browser, 'its browser ended')
    })
    log("Jarn's browser is shown on the user's screen for a sign-in by hand")
  }

  /** The window went away without a call of the holder. */
  #signInGone(browser: BrowserContext | BrowserByHand, why: string): void {
    const holder = this.#signIn?.browser === browser ? this.#signIn.holder : undefined
    if (holder === undefined) return
    this.#signIn = undefined
    log(
      `the sign-in window is gone (${why}); Jarn's browser is free again and the sign-in stays in its profile`,
    )
    if (this.#context === browser) void this.#close()
    for (const listener of [...(this.#listeners.get(holder) ?? [])]) attempt(listener)
  }

  /** Puts the holder's window away. Its next `acquire` starts the browser again. */
  async endSignIn(holder: string): Promise<void> {
    if (this.#signIn?.holder !== holder) return
    this.#signIn = undefined
    await this.#close()
    log("sign-in window closed; the sign-in stays in Jarn's profile")
  }

  /** The listener is called when the user closes the holder's window. Returns an unsubscribe function. */
  onSignInClosed(holder: string, listener: () => void): () => void {
    const listeners = this.#listeners.get(holder) ?? new Set()
    this.#listeners.set(holder, listeners.add(listener))
    return () => {
      listeners.delete(listener)
      if (listeners.size === 0 && this.#listeners.get(holder) === listeners) this.#listeners.delete(holder)
    }
  }

  /** Deletes the profile. The pages of every task close, and its next `acquire` starts the browser again. */
  async forgetSignIns(): Promise<void> {
    await this.#close()
    await rm(this.#deps.folder, { recursive: true, force: true })
  }

  /** For the end of the application, and a change of the account. */
  async shutdown(): Promise<void> {
    this.#isShutDown = true
    clearTimeout(this.#idle)
    this.#holders.clear()
    this.#listeners.clear()
    this.#signIn = undefined
    await this.#close()
  }
}
