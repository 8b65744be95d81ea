/*
 * Builds what the user reads when page scripts are off: first the question, then, if the switch
 * fails, the steps to take by hand for the browser's family.
 */
import type { BrowserJsTarget } from '../../targets.ts'

/**
 * Removes one match only: "Google Chrome" becomes "Chrome", and a name with both prefix and suffix
 * keeps its suffix.
 */
const shortBrowserName = (app: string) => app.replace(/^(?:Google|Microsoft) | Browser$/, '')

export const jsAllowQuestion = ({ app }: BrowserJsTarget): string =>
  `To work in ${shortBrowserName(app)} I need its setting Allow JavaScript from Apple Events. Should I turn it on?`

function jsAllowManualSteps({ app, family }: BrowserJsTarget, developMissing: boolean): string {
  const click = 'click Allow JavaScript from Apple Events.'
  if (family === 'chromium')
    return `In ${shortBrowserName(app)}, open the View menu, then Developer, and ${click}`
  return developMissing
    ? "In Safari's settings, under Advanced, turn on Show features for web developers. Then turn on Allow JavaScript from Apple Events under Developer."
    : `In Safari, open the Develop menu and ${click}`
}

export function jsAllowManualLine(
  browser: BrowserJsTarget,
  { dialog = false, developMissing = false },
): string {
  const name = shortBrowserName(browser.app)
  // A pending dialog takes precedence, and then developMissing has no effect.
  return dialog
    ? `${name} is asking you to confirm. Answer it there, and I'll keep going in ${name} once it's on.`
    : `I couldn't turn it on myself. ${jsAllowManualSteps(browser, developMissing)} I'll keep going once it's on.`
}
