/*
 * Finds out whether a live page opens and shows anything. A plain fetch comes first and settles
 * pages that are unreachable, fail, carry enough text or run no scripts. What is left, a short
 * page with scripts that can run, goes to a browser, and its text, media and console errors decide
 * the verdict. Fetch and browser draw on one time budget, and when no browser can show the page
 * the result is marked inconclusive instead of blank.
 */
import { replaceTags, visibleHtml } from '../../../../shared/page-text/markup.ts'
import { readCapped } from '../../../../shared/page-text/read-capped.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { RenderedPage, RenderPage } from './render-page.ts'

/**
 * Shared by both steps: if the fetch uses its full 8000 ms, about 12000 ms are left for the
 * browser.
 */
const BUDGET_MS = 20_000
const FETCH_TIMEOUT_MS = 8000
const MIN_RENDER_MS = 3000
const PAGE_MAX_BYTES = 200_000
const REDIRECTS_MAX = 4
const SHELL_TEXT_MAX = 200
const ERROR_CHARS = 300
const ERRORS_MAX = 5

export interface SiteEvidence {
  url: string
  reachable: boolean
  httpStatus?: number
  error?: string
  /** The server failed, so the page's code is not the reason. */
  backendDown?: boolean
  /**
   * Absent when the fetch failed or the server returned an error of 500 or above, since the page
   * was not judged then.
   */
  blank?: boolean
  /** Scripts draw the page. */
  appShell?: boolean
  /**
   * Absent when the fetched HTML was enough to decide.
   */
  rendered?: 'unavailable' | 'empty' | 'content'
  inconclusive?: boolean
  consoleErrors?: string[]
  note?: string
}

export interface SiteDeps {
  /** Refuses addresses on the user's own network. */
  fetchPublic: typeof fetch
  renderPage: RenderPage
  now?(): number
}

const SCRIPT = /<script\b([^<>]*)>([\s\S]*?)<\/script/gi
/**
 * Such scripts hold data that the browser does not run: application/ld+json matches, while module
 * does not.
 */
const DATA_TYPE =
  /\btype\s*=\s*["']?(?:application\/(?:ld\+)?json|text\/(?:template|x-template|plain)|importmap)/i

/**
 * A script counts when it loads a file or has code of its own; an empty inline one draws nothing.
 */
const hasExecutableScript = (html: string): boolean =>
  [...html.matchAll(SCRIPT)].some(
    ([, attributes = '', code = '']) =>
      !DATA_TYPE.test(attributes) && (/\bsrc\s*=/i.test(attributes) || code.trim() !== ''),
  )

async function fetchPage(address: string, { fetchPublic }: SiteDeps, timeoutMs: number) {
  // One signal covers all hops, so redirects do not extend the time.
  const signal = AbortSignal.timeout(timeoutMs)
  let url = address
  // Hops 0 to 4 allow five requests, so a fifth redirect ends in null.
  for (let hop = 0; hop <= REDIRECTS_MAX; hop++) {
    // Redirects are followed by hand, so that each new address passes through fetchPublic too.
    const response = await fetchPublic(url, {
      redirect: 'manual',
      headers: { 'user-agent': 'Jarn-Debug/1.0' },
      signal,
    })
    const location = response.status >= 300 && response.status < 400 && response.headers.get('location')
    if (!location) return { status: response.status, body: await readCapped(response, PAGE_MAX_BYTES) }
    await response.body?.cancel()
    // Resolves a relative target against the current address: /login stays on the same host.
    url = new URL(location, url).href
  }
  return null
}

function judge({ text, media, consoleErrors }: RenderedPage): Partial<SiteEvidence> {
  // A page that shows only a canvas or a picture has no text but is not blank.
  const blank = text.trim() === '' && media === 0
  const first = oneLine(consoleErrors.find((error) => error.trim()) ?? '', ERROR_CHARS)
  const reported = first ? `: ${first}` : ' no error.'
  return {
    blank,
    rendered: blank ? 'empty' : 'content',
    consoleErrors: consoleErrors.slice(0, ERRORS_MAX),
    note: blank
      ? `The page opens but shows nothing, and the browser reported${reported}`
      : 'The live site opens and shows its content.',
  }
}

/** Opens a project's live site, in a browser when its scripts draw the page. */
export async function collectSite(url: string, deps: SiteDeps): Promise<SiteEvidence> {
  const { renderPage, now = Date.now } = deps
  const end = now() + BUDGET_MS
  // A network error, a timeout and too many redirects all become null here.
  const page = await fetchPage(url, deps, FETCH_TIMEOUT_MS).catch(() => null)
  if (!page) return { url, reachable: false, error: 'Could not reach the site.' }
  const { status: httpStatus, body } = page
  // A 404 gives reachable false but keeps its status.
  const seen = { url, httpStatus, reachable: httpStatus >= 200 && httpStatus < 400 }
  if (httpStatus >= 500)
    return {
      ...seen,
      backendDown: true,
      note: 'The site returned a server error, so the problem is on the host or backend, not your latest change.',
    }
  const text = replaceTags(visibleHtml(body), ' ').trim()
  // With exactly 200 characters a page with scripts still goes to the browser; with 201 its text
  // is taken as content.
  if (!seen.reachable || !hasExecutableScript(body) || text.length > SHELL_TEXT_MAX) {
    // An error page is not called blank, however empty it is.
    const blank = seen.reachable && text === '' && !/<(?:img|video|canvas|svg)\b/i.test(body)
    return { ...seen, blank, ...(blank && { note: 'The page loads but has nothing on it.' }) }
  }
  const left = end - now()
  const rendered = left >= MIN_RENDER_MS ? await renderPage(url, left) : null
  if (rendered) return { ...seen, appShell: true, ...judge(rendered) }
  return {
    ...seen,
    appShell: true,
    blank: false,
    rendered: 'unavailable',
    inconclusive: true,
    note: 'The page is drawn in the browser and I could not open it here to see what it shows.',
  }
}
