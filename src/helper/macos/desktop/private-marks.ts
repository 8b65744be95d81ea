import { isPrivateBrowser, isPrivateTitle, PRIVATE_MARK } from '../../../shared/desktop/private-windows.ts'

interface BrowserWindow {
  id: number
  pid: number
  app: string
  /** The page's title alone, which the window server has for it. */
  title: string
}

/** Remembers which browser windows are private. Only the title that a browser gives to accessibility clients says so. */
export function createPrivateMarks() {
  const known = new Map<number, { title: string; isPrivate: boolean }>()

  /**
   * A window may have had no title yet when it was read, but a private one stays private. A page about private windows has
   * their words in its own title, so the window is read again with the next page.
   */
  function isKnown({ id, app, title }: BrowserWindow): boolean {
    const window = known.get(id)
    if (!window) return false
    return window.title === title || (window.isPrivate && !isPrivateTitle(window.title, app))
  }

  return {
    /** Takes all windows. Returns the processes whose windows have titles to read. */
    unread(windows: readonly BrowserWindow[]): number[] {
      const ids = new Set(windows.map(({ id }) => id))
      for (const id of known.keys()) if (!ids.has(id)) known.delete(id)
      return [
        ...new Set(
          windows.filter((each) => isPrivateBrowser(each.app) && !isKnown(each)).map(({ pid }) => pid),
        ),
      ]
    },

    learn({ id, app, title }: BrowserWindow, accessibleTitle: string): void {
      known.set(id, { title, isPrivate: isPrivateTitle(accessibleTitle, app) })
    },

    /** The title with words that all readers of the list know, where the window is private. */
    titleOf: ({ id, title }: Pick<BrowserWindow, 'id' | 'title'>): string =>
      known.get(id)?.isPrivate && !isPrivateTitle(title, '') ? (title + PRIVATE_MARK).trim() : title,
  }
}
