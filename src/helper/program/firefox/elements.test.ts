/*
 * Checks, on made-up trees, which suggestion counts as leading to an address and which page
 * belongs to the selected tab. `element` fills in defaults and `windowOf` puts the parts directly
 * below a window, so each case names just the facts that matter, in the order in which the search
 * meets them.
 */
import { expect, test } from 'vitest'
import { type FirefoxElement, findPage, suggestionOf } from './elements.ts'

const element = (facts: Partial<FirefoxElement>): FirefoxElement => ({
  role: 'AXStaticText',
  label: '',
  value: undefined,
  url: undefined,
  enabled: true,
  selected: false,
  secure: false,
  identifier: () => '',
  isLoading: () => false,
  children: () => [],
  ...facts,
})
const windowOf = (...parts: Partial<FirefoxElement>[]) => element({ children: () => parts.map(element) })

/**
 * This has 320 characters, more than the 200 that are compared, so a suggestion cut at 255 still
 * counts.
 */
const LONG = `https://example.com/${'tides/'.repeat(50)}`

test.each([
  ['https://example.com/tide', 'https://example.com/tide — Visit', true],
  ['https://example.com/tide', 'Tides today — https://example.com/tide', true],
  ['about:blank', 'about:blank — Visit', true],
  ['https://example.com/a%20b?q=%C3%A4', 'https://example.com/a b?q=ä — Visit', true],
  ['https://xn--r8jz45g.jp/', 'https://例え.jp/ — Visit', true],
  [LONG, `${LONG.slice(0, 255)} — Visit`, true],
  // Firefox completes an address to one that the user has visited.
  ['https://example.com/tide', 'https://example.com/tides — Visit', false],
  ['https://example.com/tide', 'tide — Search with Google', false],
  ['https://example.com/100%', 'https://example.com/100% — Visit', true],
])('for the address %s, the suggestion "%s" counts: %s', (url, label, counts) => {
  // The selected tab bears the address itself and comes first, so it would be returned if tabs
  // weren't skipped.
  const window = windowOf({ role: 'AXRadioButton', selected: true, label: url }, { selected: true, label })
  if (counts) expect(suggestionOf(window, url).label).toBe(label)
  else expect(() => suggestionOf(window, url)).toThrow('not-navigated')
})

test('finds the page of the selected tab among the hidden ones and those of extensions', () => {
  const page = (url: string, label: string) => ({ role: 'AXWebArea', url, label })
  const tab = (label: string, selected = false) => ({ role: 'AXRadioButton', label, selected })
  const others = [page('moz-extension://notes/', 'Notes'), page('about:newtab', 'New Tab')]
  const [tides, ferries] = [page('https://tides.test/', 'Tides'), page('https://ferries.test/', 'Ferries')]
  const found = (...parts: Partial<FirefoxElement>[]) => findPage(windowOf(...parts))?.url
  // The page of the last tab ends the list here, so taking the last page instead of matching the
  // title would fail.
  expect(found(tab('Tides', true), tab('Ferries'), tides, ...others, ferries)).toBe(tides.url)
  expect(found(tab('Tides'), tab('Ferries', true), tides, ...others, ferries)).toBe(ferries.url)
  // The page for the next tab is passed over although its label fits, because another page is
  // left. In the case below it is the only one, and so it counts.
  expect(found(tab('New Tab', true), page('about:blank', ''), ...others)).toBe('about:blank')
  expect(found(tab('New Tab', true), ...others)).toBe('about:newtab')
})
