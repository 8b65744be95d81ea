import { utimesSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { pause } from '../../../shared/util/pause.ts'
import { compressed, homeWith } from '../profiles/home.testing.ts'
import { createTabLists } from './tab-lists.ts'

afterEach(() => vi.useRealTimers())

const entry = (title: string, url = `https://${title}.test/`) => ({ title, url })

it('reads the current entry of each web tab from the Firefox profile that was used last', async () => {
  const file = (profile: string) => `Firefox/Profiles/${profile}/sessionstore-backups/recovery.jsonlz4`
  const entries = [entry('first'), entry('last')]
  const tabs = [
    { entries, index: 1 },
    { entries, index: 0 },
    { entries: [entry('new', 'about:newtab')], index: 1 },
    {},
  ]
  const homeFolder = homeWith({
    [file('a')]: compressed({ windows: [{ tabs: [{ entries: [entry('old')] }] }] }),
    [file('b')]: compressed({ windows: [{ tabs }, {}] }),
  })
  utimesSync(join(homeFolder, 'Library/Application Support', file('a')), 1, 1)
  const { browserTabUrls } = createTabLists({
    os: { name: 'darwin', homeFolder },
    runBrowserScript: vi.fn(),
    isAllowed: () => true,
    isAutomationDecided: async () => true,
  })
  expect(await browserTabUrls('Firefox')).toEqual(entries)
})

it('does not wait for a slow browser, and leaves out titles that two addresses share', async () => {
  vi.useFakeTimers()
  const rows = [entry('Inbox', 'https://a.test/'), entry('inbox '), entry('docs'), entry('docs')]
  const runBrowserScript = vi.fn(() =>
    pause(1000).then(() => ({ ok: true as const, out: JSON.stringify(rows) })),
  )
  const lists = createTabLists({
    os: { name: 'darwin', homeFolder: '' },
    runBrowserScript,
    isAllowed: () => true,
    isAutomationDecided: async () => true,
  })
  async function titlesAfter(ms: number) {
    await vi.advanceTimersByTimeAsync(ms)
    const map = lists.tabUrlsByTitle('Safari')
    await vi.advanceTimersByTimeAsync(250)
    return [...(await map).keys()]
  }
  expect([await titlesAfter(0), await titlesAfter(0), await titlesAfter(1000)]).toEqual([[], [], ['docs']])
  expect(runBrowserScript).toHaveBeenCalledTimes(1)
  expect([await titlesAfter(10_000), await titlesAfter(100_000)]).toEqual([['docs'], []])
})
