/*
 * Checks, for the windows of one browser process, which open pages are kept when some of its
 * windows are private.
 */
import { expect, test } from 'vitest'
import type { BrowserStrip } from '../../../shared/ipc/desktop.ts'
import type { DesktopWindow } from '../../../shared/ipc/windows.ts'
import { publicTabs } from './public-tabs.ts'

const full = { x: 0, y: 25, w: 1400, h: 875 }
const half = { ...full, w: 700 }
const urlOf = (page: string) => `https://${page.toLowerCase()}.example/`

test('leaves out the pages that only private windows show', () => {
  const strip = (page: string, frame = full) =>
    ({
      pid: 7,
      url: urlOf(page),
      ...frame,
      tabs: [{ index: 0, title: page, selected: true }],
    }) as BrowserStrip
  const window = (title: string, frame = full) => ({ pid: 7, title, ...frame }) as DesktopWindow
  // Maps has two strips. The full-width one matches an ordinary window by title, while the
  // half-width one shares its frame only with an Incognito window and counts as private. One
  // public strip is enough to keep the page.
  const browsers = [strip('News'), strip('Bank'), strip('Shop', half), strip('Maps'), strip('Maps', half)]
  const windows = [
    window('News - Google Chrome'),
    window('Bank - Google Chrome (Incognito)'),
    // Its selected tab is named differently in the tab strip.
    window('(1) Shop… - Google Chrome (Incognito)', half),
    window('Maps - Google Chrome'),
  ]
  // Elsewhere is in no strip, so nothing marks it as private and it stays.
  const open = ['News', 'Bank', 'Shop', 'Maps', 'Elsewhere'].map((page) => ({
    browser: 'Google Chrome',
    url: urlOf(page),
  }))
  const kept = publicTabs(open, { browsers, windows })
  expect(kept.map(({ url }) => url)).toEqual([urlOf('News'), urlOf('Maps'), urlOf('Elsewhere')])
})
