import type { ReadWindow, Sight } from './sight.ts'

const BUILD_MS = 2000

const isBrowser = ({ app }: ReadWindow) => app.name === 'Browser'

export type BrowserPages = ReturnType<typeof createBrowserPages>

/**
 * The practice browser's pages have no elements until some time after a helper has asked for them, as in every browser
 * that is built on Chromium.
 */
export function createBrowserPages(sight: Sight, screen: string) {
  let askedAt: number | undefined
  const isBuilt = () => askedAt !== undefined && performance.now() - askedAt >= BUILD_MS

  return {
    /**
     * Asks for the pages when one of the windows is the browser's. Returns whether they are still missing. Each helper
     * asks once, because a further request would delay the elements.
     */
    request(windows: ReadWindow[]): boolean {
      if (!windows.some(isBrowser)) return false
      askedAt ??= performance.now()
      return !isBuilt()
    },
    /** A helper switches them off while it moves a window of the browser. */
    requestAgain(): void {
      if (askedAt !== undefined) askedAt = performance.now()
    },

    /** The Mac as a helper sees it. */
    sight: {
      ...sight,
      async read(options) {
        const windows = await sight.read(options)
        const isRunning =
          windows.some(isBrowser) || (await sight.apps()).some(({ name }) => name === 'Browser')
        if (!isRunning) askedAt = undefined
        if (isBuilt()) return windows
        return windows.map((window) => {
          if (!isBrowser(window)) return window
          return { ...window, elements: window.elements.filter(({ session }) => session === screen) }
        })
      },
    } satisfies Sight,
  }
}
