/** Web browsers by application name, with their aliases. */
const BROWSERS: Record<string, string[]> = {
  Arc: [],
  'Brave Browser': ['brave'],
  Browser: [],
  Chromium: [],
  Comet: [],
  Dia: [],
  DuckDuckGo: ['duckduckgo browser'],
  Firefox: ['mozilla firefox'],
  'Firefox Developer Edition': [],
  'Firefox Nightly': [],
  'Google Chrome': ['chrome'],
  'Google Chrome Beta': [],
  'Google Chrome Canary': ['chrome canary'],
  'Microsoft Edge': ['edge', 'msedge'],
  Opera: ['opera browser'],
  'Opera GX': [],
  Orion: [],
  Safari: [],
  'Safari Technology Preview': [],
  'Tor Browser': [],
  Vivaldi: [],
  Zen: ['zen browser'],
}

const canonicalNames = new Map(
  Object.entries(BROWSERS).flatMap(([name, others]) =>
    [name.toLowerCase(), ...others].map((each) => [each, name] as const),
  ),
)

/** Returns an application's canonical browser name, or an empty string when it is not a browser. */
export const canonicalBrowserApp = (name: string): string =>
  canonicalNames.get(name.trim().toLowerCase()) ?? ''
