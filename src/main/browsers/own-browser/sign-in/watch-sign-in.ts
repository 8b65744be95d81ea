import type { Frame, Page } from 'playwright-core'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { isSignInUrl, signInDone } from './sign-in-pages.ts'

export const SIGN_IN_WAIT_MS = 10 * 60_000

/** "navigated" when the page has left the sign-in pages for the site that asked. */
export type SignInEnd = 'navigated' | 'closed' | 'timeout'

/** Calls `onDone` once, when the sign-in on the page has ended. Returns a function that stops the watch. */
export function watchSignInPage(
  page: Page,
  asked: string,
  onDone: (end: SignInEnd) => void,
  waitMs = SIGN_IN_WAIT_MS,
): () => void {
  /** A site may show its own page first, and lead to the sign-in from there. */
  let hasAsked = isSignInUrl(asked) || isSignInUrl(page.url())
  let isOver = false

  function stop(): void {
    isOver = true
    clearTimeout(timer)
    page.off('framenavigated', navigated)
    page.off('close', closed)
  }
  function end(how: SignInEnd): void {
    if (isOver) return
    stop()
    onDone(how)
  }
  const closed = () => end('closed')
  function navigated(frame: Frame): void {
    if (frame !== page.mainFrame()) return
    if (isSignInUrl(frame.url())) hasAsked = true
    else if (hasAsked && signInDone(frame.url(), asked)) end('navigated')
  }

  page.on('framenavigated', navigated)
  page.on('close', closed)
  const timer = setTimeout(end, waitMs, 'timeout')
  unrefTimer(timer)
  return stop
}
