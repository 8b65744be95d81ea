// Scripts for the menu item "Allow JavaScript from Apple Events". None of them starts the browser.
import type { BrowserJsTarget } from '../targets.ts'
import { quotedName } from './addressing.ts'

const VIEW = 'menu bar item "View" of menu bar 1'
const DEVELOP = 'menu bar item "Develop" of menu bar 1'
const DEVELOPER = `menu item "Developer" of menu 1 of ${VIEW}`
const ON_IF_MARKED = [
  'set itemMark to value of attribute "AXMenuItemMarkChar" of theItem',
  'if itemMark is not missing value and itemMark is not "" then return "on"',
]

/** Prints "not-running", "missing", "on", "disabled" or "off". With `enable` it clicks an item that is off. */
export const toggleScript = ({ app, family }: BrowserJsTarget, enable: boolean): string =>
  [
    'tell application "System Events"',
    `if not (exists process ${quotedName(app)}) then return "not-running"`,
    `tell process ${quotedName(app)}`,
    // Outside the try block, so that a missing Accessibility permission is not taken for a missing menu.
    'get menu bar 1',
    'try',
    `set theItem to menu item "Allow JavaScript from Apple Events" of menu 1 of ${family === 'safari' ? DEVELOP : DEVELOPER}`,
    'on error',
    'return "missing"',
    'end try',
    ...ON_IF_MARKED,
    'if not (enabled of theItem) then return "disabled"',
    ...(enable ? ['click theItem', 'delay 0.3', ...ON_IF_MARKED] : []),
    'return "off"',
    'end tell',
    'end tell',
  ].join('\n')

/** Opens the menu for the user. Prints "shown" or "not-running". */
export const revealScript = ({ app, family }: BrowserJsTarget): string =>
  [
    `if application ${quotedName(app)} is not running then return "not-running"`,
    `tell application ${quotedName(app)} to activate`,
    'delay 0.3',
    `tell application "System Events" to tell process ${quotedName(app)}`,
    ...(family === 'safari' ? [`click ${DEVELOP}`] : [`click ${VIEW}`, 'delay 0.3', `click ${DEVELOPER}`]),
    'end tell',
    'return "shown"',
  ].join('\n')
