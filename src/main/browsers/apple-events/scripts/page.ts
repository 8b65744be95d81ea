// Both scripts take the page script as their argument, and print "window id TAB tab id TAB result".
import type { BrowserJsTarget, BrowserTabRef } from '../targets.ts'
import { browserScript, idList, tabIdProperty, tabRef } from './addressing.ts'

const evaluateIn = ({ family }: BrowserJsTarget, tab: string) =>
  family === 'safari'
    ? `set pageReply to do JavaScript (item 1 of argv) in ${tab}`
    : `set pageReply to execute ${tab} javascript (item 1 of argv)`

function frontWindowLines(skip: readonly number[]): string[] {
  const skipped = idList(skip)
  if (skipped === '{}') return ['set w to front window']
  return [
    'set w to missing value',
    'repeat with candidate in windows',
    `if ${skipped} does not contain ((id of candidate) as text) then`,
    'set w to contents of candidate',
    'exit repeat',
    'end if',
    'end repeat',
    'if w is missing value then error "no window" number -1728',
  ]
}

/** `skip` holds the ids of windows that are not the user's. */
export const frontTabScript = (target: BrowserJsTarget, skip: readonly number[] = []): string =>
  browserScript(target, [
    ...frontWindowLines(skip),
    `set t to ${target.family === 'safari' ? 'current' : 'active'} tab of w`,
    `set ids to ((id of w) as text) & sep & ((${tabIdProperty(target)} of t) as text)`,
    evaluateIn(target, 't'),
    'return ids & sep & (pageReply as text)',
  ])

/** Throws when an id is not positive. */
export const pinnedTabScript = (tab: BrowserTabRef): string =>
  browserScript(tab, [
    evaluateIn(tab, tabRef(tab)),
    `return "${Math.trunc(tab.windowId)}" & sep & "${Math.trunc(tab.tabId)}" & sep & (pageReply as text)`,
  ])
