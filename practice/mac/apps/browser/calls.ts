export const ALLOW_SCRIPTS_ITEM = 'Allow JavaScript from Apple Events'

/** A message to the browser about the page in a tab. */
export interface PageMessage {
  kind: 'shown' | 'download' | 'open' | 'new-tab'
  address: string
  title: string
}

export interface BrowserWindowFacts {
  id: number
  isPrivate: boolean
  isMinimized: boolean
  activeTab: number
  tabs: { id: number; url: string; title: string }[]
}

export interface PageDialog {
  kind: 'alert' | 'confirm' | 'prompt'
  host: string
  message: string
  /** The first text of a prompt's field. */
  text: string
}

/** What the browser offers to scripts. A call that names a window or a tab throws when that has closed. */
export interface BrowserCalls {
  /** The front window first. */
  browserState(): { allowsScripts: boolean; windows: BrowserWindowFacts[] }
  /** Only once the browser has had a window. With `behind`, the window in front stays there. */
  openBrowserWindow(wish: { address: string; behind?: boolean }): BrowserWindowFacts
  /** Returns the new tab's id. A tab in the background loads its page when it is first shown. */
  openBrowserTab(wish: { window: number; address: string; background?: true }): number
  navigateTab(wish: { tab: number; address: string }): void
  closeTab(wish: { tab: number }): void
  /** The window stays where it is among the others. */
  showTab(wish: { tab: number }): void
  /** The window's place and size as the tab's page would read them in a browser of its own. */
  tabGeometry(of: { tab: number }): Record<'screenX' | 'screenY' | 'outerWidth' | 'outerHeight', number>
  /** Returns the field's text, or null when the person cancels. */
  showPageDialog(dialog: PageDialog & { tab: number }): string | null
}
