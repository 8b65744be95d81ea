/** AppleScript words the tabs of a browser in one of these ways. */
export type BrowserFamily = 'safari' | 'chromium'

interface Browser {
  aliases?: string[]
  /** Only for browsers that take AppleScript. */
  family?: BrowserFamily
  /** It tells its address, but runs no scripts in its pages. */
  noPageScripts?: true
}

const BROWSERS: Readonly<Record<string, Browser>> = {
  Arc: { family: 'chromium' },
  'Brave Browser': { aliases: ['brave'], family: 'chromium' },
  Browser: { family: 'chromium' },
  Chromium: { family: 'chromium' },
  Comet: { family: 'chromium' },
  Dia: { family: 'chromium' },
  DuckDuckGo: { aliases: ['duckduckgo browser'] },
  Firefox: { aliases: ['mozilla firefox'] },
  'Firefox Developer Edition': {},
  'Firefox Nightly': {},
  'Google Chrome': { aliases: ['chrome'], family: 'chromium' },
  'Google Chrome Beta': { family: 'chromium' },
  'Google Chrome Canary': { aliases: ['chrome canary'], family: 'chromium' },
  'Microsoft Edge': { aliases: ['edge', 'msedge'], family: 'chromium' },
  Opera: { aliases: ['opera browser'], family: 'chromium', noPageScripts: true },
  'Opera GX': {},
  Orion: { family: 'safari', noPageScripts: true },
  Safari: { aliases: ['safari浏览器'], family: 'safari' },
  'Safari Technology Preview': { family: 'safari' },
  'Tor Browser': {},
  Vivaldi: { family: 'chromium' },
  Zen: { aliases: ['zen browser'] },
}

const canonicalNames = new Map(
  Object.entries(BROWSERS).flatMap(([name, { aliases = [] }]) =>
    [name.toLowerCase(), ...aliases].map((each) => [each, name] as const),
  ),
)

/** Returns an application's canonical browser name, or an empty string when it is not a browser. */
export const canonicalBrowserApp = (name: string): string =>
  canonicalNames.get(name.trim().toLowerCase()) ?? ''

/** Returns undefined for a browser that takes no AppleScript. */
export const browserFamily = (browser: string): BrowserFamily | undefined =>
  BROWSERS[canonicalBrowserApp(browser)]?.family

/** The browsers that run page scripts sent through Apple Events. */
export const PAGE_SCRIPT_BROWSERS: readonly { app: string; family: BrowserFamily }[] = Object.entries(
  BROWSERS,
).flatMap(([app, { family, noPageScripts }]) => (family && !noPageScripts ? [{ app, family }] : []))
