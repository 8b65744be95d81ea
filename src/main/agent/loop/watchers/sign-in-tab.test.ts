/*
 * Plays a series of browser states to the reader from `followSignInTab` and checks which address
 * it gives after each one. The rows are short drawings of the tab bar that `stripOf` turns into
 * full strips. The reader has to stay with the tab of the sign-in while the user switches, opens
 * and closes others.
 */
import { expect, it } from 'vitest'
import type { BrowserStrip } from '../../../../shared/ipc/desktop.ts'
import { followSignInTab } from './sign-in-tab.ts'

const addressOf = (title: string) => `https://${title.toLowerCase()}.test/`

/**
 * "*" marks the selected tab, "?" an address that can't be read yet, "~" a browser behind another app, and "^" another
 * window.
 */
function stripOf(row: string): BrowserStrip {
  const tabs = row
    .split(' ')
    .map((word, index) => ({ index, title: word.replace(/[*?~^]/g, ''), selected: word.startsWith('*') }))
  // A strip knows the address of its selected tab alone, so a tab in the background can be
  // followed only by its title and place.
  const url = row.includes('?') ? '' : addressOf(tabs.find(({ selected }) => selected)!.title)
  return {
    app: 'Safari',
    pid: 7,
    window: 0,
    x: row.includes('^') ? 900 : 0,
    y: 0,
    w: 800,
    h: 600,
    frontmost: !row.includes('~'),
    url,
    tabs,
  }
}

// The first drawing is the state when the watch begins. Each later one is followed by one read,
// and "" means that the read gives no address.
it.each([
  ['the tab itself moves on', ['News *Login', 'News *Home'], ['Home']],
  [
    'the user reads mail in a new tab and comes back',
    ['*Login', 'Login *Mail', 'Login *Code', '*Home Code'],
    ['', '', 'Home'],
  ],
  [
    'the user left it before the watch began',
    ['Login *Mail', 'Login *Mail', '*Login Mail', '*Home Mail'],
    ['', '', 'Home'],
  ],
  ['a tab to its left closes', ['News *Login', 'Login *Mail', '*Home Mail'], ['', 'Home']],
  ['it loads in the background', ['News *Login', '*News Home', 'News *Home'], ['', 'Home']],
  ["its address can't be read at first", ['News *Login?', 'News *Login?', 'News *Home'], ['', 'Home']],
  ['Jarn has the keyboard and the address is not known yet', ['News *Login?~', 'News *Home'], ['Home']],
  ['the user closes it', ['News *Login', '*News', 'News *Mail'], ['', '']],
  ['its window closes by itself, so that the front page counts', ['*Login', '*News^'], ['News']],
  ['a busy browser lists only some of its tabs', ['News Mail *Login', '*News'], ['News']],
])('reads the sign-in tab when %s', async (_name, [first, ...states], expected) => {
  // Both callbacks look at this variable when they are called, so a new value is all it takes to
  // change the browser.
  let strip = stripOf(first!)
  const read = await followSignInTab(addressOf('Login'), {
    strips: async () => [strip],
    frontUrl: async () => strip.url,
  })
  const seen = []
  for (const state of states) {
    strip = stripOf(state)
    seen.push(await read())
  }
  expect(seen).toEqual(expected.map((title) => (title ? addressOf(title) : undefined)))
})
