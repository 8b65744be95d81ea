/*
 * Waits for a browser to leave a sign-in page and then calls back once with the address it landed
 * on. `arm` replaces the running watch and starts a chain of timed polls, each of which reads the
 * address, starts the next wait or ends the watch. The watch object itself is the shared state: a
 * poll goes on only while its own watch is still the current one.
 */
import { isWebLink } from '../../../../shared/loop/plan/ids.ts'
import { isSignInPage } from '../../../network/sign-in-page.ts'
import { Timer } from '../turn/timer.ts'

const MIN_WAIT_MS = 50

const webAddress = (value: unknown) =>
  typeof value === 'string' && isWebLink(value.trim()) ? URL.parse(value.trim()) : null

function isSignInUrl(value: unknown): boolean {
  const url = webAddress(value)
  return url !== null && isSignInPage(url)
}

export interface SignInWatch {
  askId: string
  originalAsk: string
  signInUrl: string
  readUrl(): Promise<string | null | undefined>
  onResume(resumed: { askId: string; originalAsk: string; landedUrl: string }): void
  pollMs?: number
  /** How long the browser must stay on the page that it landed on. */
  settleMs?: number
  maxMs?: number
}

/** Polls an address until the browser has left a sign-in page. One watch at a time. */
export class SignInWatcher {
  readonly #timer = new Timer()
  #watch?: SignInWatch

  get active(): boolean {
    return this.#watch !== undefined
  }

  cancel(): void {
    this.#watch = undefined
    this.#timer.clear()
  }

  arm(given: SignInWatch): void {
    this.cancel()
    if (!isSignInUrl(given.signInUrl)) return
    // The copy gives this call its own identity, so a poll left over from an earlier `arm` stops
    // even if the caller passes the same object twice.
    const watch = { ...given }
    this.#watch = watch
    const pollMs = Math.max(MIN_WAIT_MS, watch.pollMs ?? 1500)
    const settleMs = Math.max(0, watch.settleMs ?? 1200)
    const deadline = Date.now() + Math.max(pollMs, watch.maxMs ?? 180_000)
    let candidate: { page: string; since: number } | undefined

    const pollAfter = (ms: number) => this.#timer.start(ms, () => void poll().catch(() => {}))
    const poll = async () => {
      if (Date.now() > deadline) return this.cancel()
      const url = webAddress(await watch.readUrl().catch(() => null))
      if (this.#watch !== watch) return
      // A failed read counts like the sign-in page: the settling time starts anew.
      if (!url || isSignInUrl(url.href)) {
        candidate = undefined
        return pollAfter(pollMs)
      }
      // Without the query and fragment, a page that rewrites them while loading keeps its settling
      // time.
      const page = url.host + url.pathname
      if (candidate?.page !== page) candidate = { page, since: Date.now() }
      // With the defaults, a page first seen at one poll has 1200 ms missing, so the next poll
      // comes after 1200 ms instead of 1500.
      const missingMs = candidate.since + settleMs - Date.now()
      if (missingMs > 0) return pollAfter(Math.max(MIN_WAIT_MS, Math.min(pollMs, missingMs)))
      // Cancelling comes first, so that `onResume` can arm a new watch without losing it here.
      this.cancel()
      watch.onResume({ askId: watch.askId, originalAsk: watch.originalAsk, landedUrl: url.href })
    }
    pollAfter(pollMs)
  }
}
