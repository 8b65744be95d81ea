import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BrowserContext, Page } from 'playwright-core'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { LaunchChromium } from '../../../browsers/own-browser/launch-chromium.ts'

const CONTENT_WAIT_MS = 2500
const STEP_MIN_MS = 250
const ERROR_CHARS = 280
const ERRORS_MAX = 10

export interface RenderedPage {
  text: string
  /** How many pictures, drawings and videos the page shows. */
  media: number
  consoleErrors: string[]
}

/** Resolves to null when no browser could show the page in time. Never rejects. */
export type RenderPage = (url: string, timeoutMs: number) => Promise<RenderedPage | null>

async function contentOf(page: Page): Promise<{ text: string; media: number }> {
  const media = page.locator('img, svg, canvas, video, iframe').filter({ visible: true })
  return { text: await page.locator('body').innerText(), media: await media.count() }
}

/** Renders a page in the first browser that starts, without the user's cookies. */
export const createRenderPage =
  (launchers: readonly LaunchChromium[]): RenderPage =>
  async (url, timeoutMs) => {
    const end = Date.now() + timeoutMs
    const left = () => Math.max(STEP_MIN_MS, end - Date.now())
    const profileFolder = await mkdtemp(join(tmpdir(), 'jarn-render-'))
    const stop = new AbortController()
    let browser: BrowserContext | undefined

    async function render(): Promise<RenderedPage | null> {
      const request = { profileFolder, signal: stop.signal, isCanceled: () => stop.signal.aborted }
      for (const launch of launchers) {
        if (!browser && !stop.signal.aborted) browser = await launch(request).catch(() => undefined)
      }
      if (!browser || stop.signal.aborted) return null
      const page = browser.pages()[0] ?? (await browser.newPage())
      const errors: string[] = []
      page.on('pageerror', ({ message }) => errors.push(`Uncaught ${message}`))
      page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
      await page.goto(url, { waitUntil: 'load', timeout: left() })
      let seen = await contentOf(page)
      // Counted in steps, because the page draws nothing while the computer sleeps.
      for (let waited = 0; !seen.text.trim() && seen.media === 0 && waited < CONTENT_WAIT_MS; ) {
        await page.waitForTimeout(STEP_MIN_MS)
        waited += STEP_MIN_MS
        seen = await contentOf(page)
      }
      const consoleErrors = errors.slice(0, ERRORS_MAX).map((error) => oneLine(error, ERROR_CHARS))
      return { ...seen, consoleErrors }
    }

    const work = render()
    const rendered = await settledWithin(work, timeoutMs, null)
    stop.abort()
    // A browser that comes up after the time is closed as well.
    const close = async () => {
      await browser?.close().catch(() => {})
      await rm(profileFolder, { recursive: true, force: true }).catch(() => {})
    }
    void work.then(close, close)
    await browser?.close().catch(() => {})
    return rendered
  }
