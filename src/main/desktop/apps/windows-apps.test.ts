import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, win32 } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ToolOptions } from '../../../platform/operating-system.ts'
import { createWindowsApps, winLaunchNames } from './windows-apps.ts'

let menu: string
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  menu = mkdtempSync(join(tmpdir(), 'start-menu-'))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(menu, { recursive: true })
})

/** A Windows machine with these App Paths, files, shortcuts and Start apps. */
function machine({ appPaths = {}, files = [], shortcuts = [], startApps = '' }: Partial<Machine> = {}) {
  for (const shortcut of shortcuts) {
    mkdirSync(dirname(join(menu, shortcut)), { recursive: true })
    writeFileSync(join(menu, shortcut), '')
  }
  const facts = { startApps }
  const run = vi.fn(async (tool: string, args: readonly string[], _options?: ToolOptions) => {
    const says = (stdout: string) => ({ code: stdout ? 0 : 1, stdout, stderr: '' })
    if (/powershell/.test(tool)) return says(facts.startApps)
    const value = appPaths[args[1]?.replace(/\\Software.*\\/, ' ') ?? '']
    return says(value ? `\r\nHKEY_X\\App Paths\r\n    (Default)    ${value}\r\n\r\n` : '')
  })
  const openAddress = vi.fn(async (_address: string) => {})
  const openPath = vi.fn(async (_path: string) => {})
  const os = { name: 'win32' as const, path: win32, run, openAddress, openPath }
  const isThere = async (path: string) => files.includes(path)
  const apps = createWindowsApps({ os, isThere, folders: () => [menu, join(menu, 'missing')] })
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  return { facts, run, openAddress, openPath, ...apps }
}
interface Machine {
  appPaths: Record<string, string>
  files: string[]
  shortcuts: string[]
  startApps: string
}

const chrome = 'C:\\Program Files\\Chrome\\chrome.exe'
const notepad = 'C:\\Windows\\System32\\notepad.exe'
const full: Machine = {
  appPaths: {
    'HKCU chrome.exe': 'REG_SZ    C:\\gone\\chrome.exe',
    'HKLM chrome.exe': 'REG_EXPAND_SZ    "%ProgramFiles%\\Chrome\\chrome.exe"',
  },
  files: [chrome, notepad, 'C:\\Windows\\System32\\logoff.exe'],
  shortcuts: [
    'Paint Studio Pro.lnk',
    'Maker/Paint Studio.lnk',
    'Maker/Uninstall Draw.lnk',
    'Console Host.url',
    'Safari (Mac).lnk',
  ],
  startApps: 'Sound | Recorder|x\r\n|none\r\nMusic Player|Maker.Music_1!App\r\nMail (Mac)|y\r\n',
}

test.each([
  ['The Settings app', ['uri', 'ms-settings:', 'protocol']],
  ['Chrome', ['path', chrome, 'exe:chrome.exe']],
  ['notepad.exe', ['path', notepad, 'exe:notepad.exe']],
  ['paint studio', ['path', 'Maker/Paint Studio.lnk', 'start-menu']],
  ['Studio Pro', ['path', 'Paint Studio Pro.lnk', 'start-menu']],
  ['console host', ['path', 'Console Host.url', 'start-menu']],
  ['paint studio host', ['path', 'Maker/Paint Studio.lnk', 'start-menu']],
  ['music player', ['aumid', 'Maker.Music_1!App', 'apps-folder']],
  ['Safari (Mac)', null],
  ['Mail (Mac)', null],
  // Names that end the session, uninstall an application, or are invalid
  ['log off', null],
  ['draw', null],
  ['constructor', null],
  [' ', null],
])('"%s" stands for %j', async (name, found) => {
  vi.stubEnv('SystemRoot', 'C:\\Windows')
  vi.stubEnv('ProgramFiles', 'C:\\Program Files')
  const target = await machine(full).resolveWindowsApp(name)
  const value = target?.value.replace(`${menu}/`, '')
  expect(target && [target.kind, value, target.via]).toEqual(found)
})

test('retries the Start apps list until it is not empty', async () => {
  const { facts, run, resolveWindowsApp } = machine()
  const catalogReads = () => run.mock.calls.filter(([tool]) => /powershell/.test(tool)).length
  expect(await resolveWindowsApp('Music')).toBeNull()
  facts.startApps = 'Music|Maker.Music!App'
  await Promise.all([resolveWindowsApp('Music'), resolveWindowsApp('Music')])
  expect(await resolveWindowsApp('Music')).toMatchObject({ kind: 'aumid' })
  expect(catalogReads()).toBe(2)
})

test('launches each kind of target, and returns the system’s error', async () => {
  const { run, openAddress, openPath, launchWindowsTarget } = machine()
  expect(await launchWindowsTarget({ kind: 'aumid', value: 'Maker.Music!App', via: '' })).toEqual({
    ok: true,
  })
  expect(run.mock.calls[0]!.slice(0, 2)).toEqual([
    expect.stringMatching(/\\explorer\.exe$/),
    ['shell:AppsFolder\\Maker.Music!App'],
  ])
  await launchWindowsTarget({ kind: 'uri', value: 'calculator:', via: '' })
  expect(openAddress).toHaveBeenCalledWith('calculator:')
  openPath.mockRejectedValue(new Error('The file is damaged'))
  expect(await launchWindowsTarget({ kind: 'path', value: 'C:\\a.lnk', via: '' })).toEqual({
    ok: false,
    error: 'The file is damaged',
  })
})

test('passes the application’s name to the script as a variable', async () => {
  const { facts, run, winActivateRunning } = machine()
  expect(await winActivateRunning(' "; exit 0 ')).toBe(false)
  const [, args, options] = run.mock.calls[0]!
  expect(args.join(' ')).not.toContain('exit 0 ')
  expect(options?.environment).toEqual({ JARN_WIN_TARGET: '"; exit 0' })
  facts.startApps = 'done'
  expect(await winActivateRunning('Notepad')).toBe(true)
  expect(await winActivateRunning(' ')).toBe(false)
})

test('lists the names of the windows that may appear', () => {
  const names = winLaunchNames('VS Code', { kind: 'path', value: 'C:\\x\\Code - Insiders.lnk', via: '' })
  expect(names).toEqual(['VS Code', 'visual studio code', 'Code - Insiders', 'code.exe'])
})
