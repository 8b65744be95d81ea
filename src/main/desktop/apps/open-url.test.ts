import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import { createUrlOpener } from './open-url.ts'
import type { WindowsAppTarget } from './windows-apps.ts'

const exe = (value: string): WindowsAppTarget => ({ kind: 'path', value, via: 'exe:x' })
const INSTALLED: Record<string, WindowsAppTarget> = {
  chrome: exe('C:\\chrome.exe'),
  Safari: exe('C:\\gone.exe'),
  Opera: { kind: 'aumid', value: 'Opera!App', via: 'apps-folder' },
  powershell: exe('C:\\powershell.exe'),
}

function setUp(name: SystemName, openBrowser = '') {
  const logged: string[] = []
  vi.spyOn(console, 'log').mockImplementation((line) => void logged.push(line))
  const run = vi.fn(async (_file: string, _args: readonly string[]) => ({ code: 0, stdout: '', stderr: '' }))
  const spawn = vi.fn((program: string, _args: readonly string[]) => {
    const child = Object.assign(new EventEmitter(), { unref: () => {} })
    const fails = program.includes('gone')
    setImmediate(() => (fails ? child.emit('error', new Error('ENOENT')) : child.emit('spawn')))
    return child as never
  })
  const openAddress = vi.fn(async (_address: string) => {})
  const open = createUrlOpener({
    os: { name, run, spawn, openAddress },
    resolveOpenBrowser: async () => openBrowser,
    resolveWindowsApp: async (app) => INSTALLED[app] ?? null,
    newWindowOpenCommand: (browser, url) =>
      browser === 'Firefox' ? { file: '/usr/bin/open', args: ['-na', browser, url] } : null,
  })
  return { logged, run, spawn, openAddress, open }
}

const LOCAL_PATH = 'local-path: this is a file path, not a URL; open it as a file'

test.each([
  [' ', 'empty'],
  ...['C:\\a.txt', 'c:/a', '\\\\nas\\a', '\\Users\\me\\a.pdf'].map((path) => [path, LOCAL_PATH]),
  ...['~/a.pdf', '~me/a.pdf', '../a.pdf', '/Users/me/a.pdf', '///etc/hosts', 'file:///etc/hosts'].map(
    (path) => [path, LOCAL_PATH],
  ),
  ['mailto:me@shop.example', 'bad-protocol'],
  ['javascript:alert()', 'bad-protocol'],
  ['shop .example', 'invalid-url'],
])('refuses "%s"', async (url, error) => {
  const { run, open } = setUp('darwin')
  expect(await open(url!)).toEqual({ ok: false, error })
  expect(run).not.toHaveBeenCalled()
})

test.each([
  ['shop.example/a', '', '', false, ['https://shop.example/a']],
  ['localhost:8080', ' Notes ', 'Safari', false, ['-a', 'Notes', 'http://localhost:8080/']],
  ['192.168.178.1', '', '', false, ['http://192.168.178.1/']],
  ['HTTP://a.example', '', 'Safari', true, ['-a', 'Safari', 'http://a.example/']],
  ['//a.example', '', 'Firefox', true, ['-na', 'Firefox', 'https://a.example/']],
])('on a Mac, opens %s in "%s" or "%s"', async (url, named, running, newWindow, args) => {
  const { run, open } = setUp('darwin', running)
  const app = named.trim() || running
  expect(await open(url, named, { newWindow })).toEqual({ ok: true, ...(app && { app }) })
  expect(run.mock.calls[0]!.slice(0, 2)).toEqual(['/usr/bin/open', args])
})

const SECRET = 'https://shop.example/basket?token=hunter2'

test.each([
  ['chrome', 'C:\\chrome.exe', 'via "chrome" → C:\\chrome.exe (named, exe:x) → ok'],
  ['Safari', 'C:\\gone.exe', 'falling back to the default browser: ENOENT'],
  ['Opera', null, '"Opera" cannot take a URL argument — using the default browser instead'],
  ['Netscape', null, '"Netscape" is not installed on this machine — using the default browser instead'],
  // It would run the address as a command.
  ['powershell', null, '"powershell" cannot take a URL argument'],
])('on Windows, opens an address in %s when it accepts one', async (app, program, line) => {
  const { logged, spawn, openAddress, open } = setUp('win32')
  const isOpen = line.endsWith('ok')
  expect(await open(SECRET, app)).toEqual({ ok: true, ...(isOpen && { app }) })
  expect(spawn.mock.calls.map(([file, args]) => [file, ...args])).toEqual(program ? [[program, SECRET]] : [])
  expect(openAddress).toHaveBeenCalledTimes(isOpen ? 0 : 1)
  expect(logged[0]).toContain(line)
  expect(logged.join()).not.toContain('hunter2')
})

test('returns the full error, and logs it without the address’s secrets', async () => {
  const mac = setUp('darwin', 'Safari')
  mac.run.mockResolvedValue({ code: 1, stdout: '', stderr: `No application opens ${SECRET}\n` })
  const windows = setUp('win32')
  windows.openAddress.mockRejectedValue(new Error(`No application opens ${SECRET}`))
  for (const { open, logged } of [mac, windows]) {
    expect(await open(SECRET)).toEqual({ ok: false, error: `No application opens ${SECRET}` })
    expect(logged.join()).not.toContain('hunter2')
  }
  expect(windows.logged.join()).toContain('FAILED: No application opens')
})
