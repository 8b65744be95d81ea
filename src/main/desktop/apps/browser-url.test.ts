/*
 * Checks where a browser's address comes from, when none may be read, and how long a read is
 * shared. `setUp` fakes both sources: `run` stands for the script sent to the browser and
 * `readHelper` for the helper, and `answers` can be changed between calls. Time moves only through
 * `clock`, so cached entries stay valid until a test advances it, invalidates them or asks for a
 * fresh read.
 */
import { expect, test, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import { createBrowserUrls } from './browser-url.ts'

function setUp(name: SystemName = 'darwin') {
  const clock = { now: 0 }
  const answers = { script: '', helper: JSON.stringify({ ok: true, url: 'https://ax.example/secret' }) }
  const run = vi.fn(async (_tool: string, _args: readonly string[]) => {
    return { code: 0, stdout: `${answers.script}\n`, stderr: '' }
  })
  const readHelper = vi.fn(async () => answers.helper)
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const axControlAllowed = vi.fn(() => true)
  const isAutomationDecided = vi.fn(async (_app: string) => true)
  const urls = createBrowserUrls({
    os: { name, run },
    readHelper,
    axControlAllowed,
    isAutomationDecided,
    now: () => clock.now,
  })
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  return { axControlAllowed, isAutomationDecided, clock, answers, run, readHelper, log, ...urls }
}

test('asks the browser first and then the helper, and logs no path', async () => {
  const { answers, run, readHelper, log, frontmostBrowserUrl } = setUp()
  answers.script = 'https://shop.example/basket?token=1'
  expect(await frontmostBrowserUrl(' chrome ')).toBe(answers.script)
  // The script is the last argument, and it must hold the browser's full name, not the " chrome "
  // that was asked for.
  expect(run.mock.calls[0]![1].at(-1)).toContain('"Google Chrome"')
  expect(readHelper).not.toHaveBeenCalled()
  // None of these outputs is a web address, so each falls back to the helper. `fresh` is needed
  // because the address from the previous round would still be cached.
  for (const script of ['', 'missing value', 'file:///etc/hosts']) {
    answers.script = script
    expect(await frontmostBrowserUrl('Safari', { fresh: true })).toBe('https://ax.example/secret')
  }
  expect(log.mock.calls.map(([line]) => line)).toEqual([
    '[jarn-desktop] browser url → https://shop.example',
    ...Array(3).fill('[jarn-desktop] browser url (AX) → https://ax.example'),
  ])
})

test('sends a browser no script while that would make the system ask the user', async () => {
  const { answers, run, isAutomationDecided, frontmostBrowserUrl } = setUp()
  answers.script = 'https://shop.example/'
  // Only the first call is told that the user hasn't decided. The second gets the default of true,
  // and so runs the script.
  isAutomationDecided.mockResolvedValueOnce(false)
  expect(await frontmostBrowserUrl('Chrome', { fresh: true })).toBe('https://ax.example/secret')
  expect(run).not.toHaveBeenCalled()
  expect(await frontmostBrowserUrl('Chrome', { fresh: true })).toBe(answers.script)
})

// "Notes" is no browser, and Linux is ruled out before any read. "Other Browser" is accepted for
// the word in its name, but gets no script.
test.each([
  ['darwin', 'Notes', 0],
  ['linux', 'Firefox', 0],
  ['darwin', 'Firefox', 1],
  ['win32', 'Google Chrome', 1],
  ['darwin', 'Other Browser', 1],
] as const)('on %s, %s is asked through the helper: %i', async (name, app, times) => {
  const { run, readHelper, frontmostBrowserUrl } = setUp(name)
  expect(await frontmostBrowserUrl(app)).toBe(times ? 'https://ax.example/secret' : '')
  expect(readHelper).toHaveBeenCalledTimes(times)
  expect(run).not.toHaveBeenCalled()
})

test('reads no address, not even a cached one, once the user has turned app access off', async () => {
  const { answers, run, axControlAllowed, frontmostBrowserUrl } = setUp()
  answers.script = 'https://shop.example/'
  expect(await frontmostBrowserUrl('Safari')).toBe(answers.script)
  // The permission is checked before the cache, so Safari's stored address is withheld as well.
  axControlAllowed.mockReturnValue(false)
  expect([await frontmostBrowserUrl('Safari'), await frontmostBrowserUrl('Chrome')]).toEqual(['', ''])
  expect(run).toHaveBeenCalledOnce()
})

test('shares one read among callers until it expires or the tabs change', async () => {
  const { clock, answers, readHelper, frontmostBrowserUrl, invalidateBrowserUrlCache } = setUp('win32')
  const read = () => frontmostBrowserUrl('Chrome')
  // Three of these calls share one read, since both names give the same key. The fresh one starts
  // its own, which makes two.
  await Promise.all([
    read(),
    read(),
    frontmostBrowserUrl('Google Chrome'),
    frontmostBrowserUrl('Chrome', { fresh: true }),
  ])
  await read()
  expect(readHelper).toHaveBeenCalledTimes(2)

  clock.now = 60_000
  const stale = read()
  // Dropping an entry whose read is still running makes the next caller start a new read instead
  // of joining one from before the change.
  invalidateBrowserUrlCache('google chrome')
  answers.helper = JSON.stringify({ ok: true, url: 'https://new.example/' })
  const next = read()
  expect(await Promise.all([stale, next, read()])).toContain('https://new.example/')
  expect(await read()).toBe('https://new.example/')

  invalidateBrowserUrlCache('')
  answers.helper = '{"ok":false,"error":"no-url"}'
  // An empty result isn't kept, so each of these calls asks the helper again: 2 + 2 + 2 = 6.
  expect([await read(), await read()]).toEqual(['', ''])
  expect(readHelper).toHaveBeenCalledTimes(6)
})
