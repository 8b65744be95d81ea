/*
 * Runs the tab and address functions against a real browser on a test Mac, where two local sites
 * are opened once for the whole file. The tests depend on their order: they share the open tabs
 * and the `privacy` switch, which the last test turns off and doesn't restore.
 */
import { beforeAll, expect, test } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { createReadHelper } from '../accessibility/helper-reads.ts'
import { inputOnMac } from '../input/input-on-mac.testing.ts'
import { createBrowserTabs, currentTabIndex } from './browser-tabs.ts'
import { createBrowserUrls } from './browser-url.ts'

const mac = macForTests()
/**
 * Read at each call through the function passed in `beforeAll`, so a test can change it after the
 * browsers object exists.
 */
const privacy = { screenCapture: true }
const page = (site: string) => expect.stringMatching(new RegExp(`^http://${site}\\.localhost\\b`))
let browsers: ReturnType<typeof createBrowserTabs> & ReturnType<typeof createBrowserUrls>

beforeAll(async () => {
  const input = await inputOnMac(mac)
  const deps = {
    ...input,
    readHelper: createReadHelper(input),
    screenCaptureAllowed: () => privacy.screenCapture,
    isAutomationDecided: async () => true,
  }
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  browsers = { ...createBrowserTabs(deps), ...createBrowserUrls(deps) }
  // The shop is opened last, so the first test expects it to be in front.
  for (const site of ['journal', 'shop'])
    await mac.person.call('openAddress', { address: `http://${site}.localhost/` })
})

test('selects a tab by its title, and then reads its address', async () => {
  // A page has neither a title nor an address until it has loaded.
  const strip = await soon.passes(async () => {
    const [strip] = await browsers.browserWindows()
    expect(strip).toMatchObject({ app: 'Browser', url: page('shop'), frontmost: true, tabs: [{}, {}] })
    return strip!
  })
  const address = () => browsers.frontmostBrowserUrl('Browser', { fresh: true })
  await soon(address).toEqual(page('shop'))
  const [journal] = strip.tabs.filter(({ selected }) => !selected)
  // The index 5 is wrong on purpose: with two tabs, only the title can lead to the right one.
  const index = currentTabIndex(strip.tabs, 5, journal!.title)!

  expect(await browsers.focusBrowserTab(strip.pid, strip.window, index)).toEqual({ ok: true, pressed: true })
  await soon(address).toEqual(page('journal'))
  // The shop's tab is still open but is not listed, because only the page that a window shows
  // counts.
  expect(await browsers.openBrowserTabs()).toEqual([{ browser: 'Browser', url: page('journal') }])
  expect(await browsers.focusBrowserTab(strip.pid, 9, 0)).toEqual({
    ok: false,
    pressed: false,
    error: 'window-not-found',
  })
})

test('returns no titles without the Screen Recording permission', async () => {
  privacy.screenCapture = false
  const [strip] = await browsers.browserWindows()
  expect(strip!.tabs.map(({ title }) => title)).toEqual(strip!.tabs.map(() => ''))
  expect(strip!.tabs.length).toBeGreaterThan(1)
})
