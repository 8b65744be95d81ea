/**
 * Recognises browsers by a whole word in the name, so "Search" doesn't match "arc".
 */
const BROWSER_RE =
  /\b(?:safari|chrome|chromium|firefox|arc|edge|brave|opera|vivaldi|orion|comet|dia|zen|browser)\b/i

export const isBrowserApp = (app: string): boolean => BROWSER_RE.test(app)
