import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { newestBuildLog } from './build-log.ts'
import { parseBuildProcesses } from './build-processes.ts'
import { readDeveloperTools } from './developer-tools.ts'
import { pickLogLines } from './log-lines.ts'
import { createSimctl } from './simctl.ts'
import { createLiveSimulators } from './simulators.ts'

const UDID = '0A1B2C3D-0000-4000-8000-00000000000A'
const DEVICES = JSON.stringify({
  devices: {
    'com.apple.CoreSimulator.SimRuntime.iOS-17-5': [
      { udid: UDID, name: 'iPhone 15', state: 'Booted', isAvailable: true },
      { udid: UDID.replace('A1', 'A2'), name: 'iPhone 14', state: 'Shutdown', isAvailable: true },
    ],
    'com.apple.CoreSimulator.SimRuntime.xrOS-1-0': [],
  },
})
const APPS = `{
    "com.example.shop" =     {
        ApplicationType = User;
        CFBundleExecutable = Shop;
        CFBundleIdentifier = "com.example.shop";
        CFBundleName = Shop;
        GroupContainers =         {
        };
    };
    "com.apple.mobilesafari" =     {
        ApplicationType = System;
        CFBundleName = Safari;
    };
}`

const project = (name: string) =>
  `Library/Developer/Xcode/DerivedData/${name}-abcdefghijklmnopqrstuvwxyzab/Logs/Build/1.xcactivitylog`

function homeWith(files: Record<string, string | Buffer>): string {
  const home = tempFolder()
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(home, path)), { recursive: true })
    writeFileSync(join(home, path), content)
  }
  return home
}

/** Texts as Xcode's log holds them: each after its length in UTF-16 units. */
const activityLog = (...texts: string[]) =>
  gzipSync(`SLF010#${texts.map((text) => `${text.length}"${text}`).join('-')}`)

const FAILED = activityLog(
  'Building project Shop with scheme Shop',
  '/code/Café/Cart.swift:4:9: error: cannot find “total” in scope\r/code/Cart.swift:9:1: warning: unused',
  "/code/List.swift:2:1: error: expected '}'\r/code/Cart.swift:4:9: error: no such module",
  'Build failed',
)

it('reads the newest Xcode log, that of the wanted project first, also one that is still being written', async () => {
  const home = homeWith({
    [project('Shop')]: FAILED,
    [project('Blog')]: activityLog('Build succeeded'),
    [project('Half')]: FAILED.subarray(0, -30),
  })
  expect(await newestBuildLog(home, ['shop'], Date.now())).toMatchObject({
    title: 'Building project Shop with scheme Shop',
    result: 'Build failed',
    errorCount: 3,
    errors: [expect.stringContaining('cannot find “total” in scope'), expect.anything(), expect.anything()],
    warningCount: 1,
  })
  expect(await newestBuildLog(home, ['Blog'], Date.now())).toMatchObject({ result: 'Build succeeded' })
  expect(await newestBuildLog(home, ['half'], Date.now())).toMatchObject({ kind: 'Xcode build log' })
  expect(await newestBuildLog(home, [], Date.now() + 8 * 24 * 60 * 60_000)).toBeNull()
})

it('reads the running builds', () => {
  const rows = [
    '05:06 xcodebuild -workspace App.xcworkspace -scheme App test',
    '1-02:03:04 ruby /usr/local/bin/fastlane ios beta',
    '00:09 sh ./gradlew assembleDebug --info',
    '00:01 vim xcodebuild.txt',
  ]
  expect(parseBuildProcesses(rows.join('\n'))).toEqual([
    { seconds: 306, label: 'xcodebuild test (scheme App)' },
    { seconds: 93_784, label: 'fastlane ios beta' },
    { seconds: 9, label: 'gradlew assembleDebug' },
  ])
})

it('keeps the errors of a log before its newest lines', () => {
  const line = (second: number, type: string, message: string) =>
    `2026-01-05 10:00:0${second}.123 ${type}  Shop[81:3f1a] ${message}`
  const text = [line(1, 'E', 'no cart'), line(2, 'Df', 'a'), line(3, 'E', 'no cart'), line(4, 'Df', 'b')]
  expect(pickLogLines(text.join('\n'), 2)).toEqual({
    lines: ['10:00:03 E no cart', '10:00:04 Df b'],
    seen: 4,
    errors: 2,
  })
})

/** A Mac on which a command that has no output hangs. */
const macWith = (home: string, outputs: Record<string, string>) => ({
  name: 'darwin' as const,
  homeFolder: home,
  run: (_tool: string, args: readonly string[]) => {
    const stdout = outputs[args.find((arg) => outputs[arg] !== undefined) ?? '']
    return stdout === undefined
      ? new Promise<never>(() => {})
      : Promise.resolve({ code: 0, stdout, stderr: '' })
  },
})

const simctlOn = (os: ReturnType<typeof macWith>, isInstalled = true) =>
  createSimctl({ os, toolchain: { primeLoginPath: async () => {}, commandLineToolsSync: () => isInstalled } })

it('says what the developer tools do, and claims nothing of what it could not read', async () => {
  const home = homeWith({ [project('Shop')]: FAILED })
  const servers = async () => [
    { url: 'http://localhost:3000/', cwd: join(home, 'code/shop'), command: 'node' },
  ]
  const launchctl = '4242\t0\tUIKitApplication:com.example.shop[0x1][1]\n-\t0\tcom.apple.x\n'
  const log = '2026-01-05 10:00:01.1 E  Shop[8:3] no cart\n'
  const outputs = { listapps: APPS, launchctl, log, list: DEVICES, '-axo': '' }
  const mac = macWith(home, outputs)
  const text = await readDeveloperTools({ os: mac, runSimctl: simctlOn(mac), servers }, 'blog')
  expect(text).toContain(
    'Booted simulator: "iPhone 15" (iOS 17.5). User apps installed: Shop (com.example.shop). Running now: Shop (which',
  )
  expect(text).toMatch(
    /No build log is named after "blog"\. .* Result: Build failed; 3 error lines, 1 warning line\. .*\nErrors, the first one first:/,
  )
  expect(text).toContain('node at http://localhost:3000/ in ~/code/shop')

  const hangingMac = macWith(home, { '-axo': '' })
  const unread = { servers: () => Promise.reject(new Error('lsof failed')), budgetMs: 300 }
  const hanging = await readDeveloperTools({ os: hangingMac, runSimctl: simctlOn(hangingMac), ...unread })
  expect(hanging).toContain('nothing is known about them: simulators, runtime logs, dev servers.')
  expect(hanging).not.toContain('Booted')
})

it("takes the result from Xcode's list of logs when the log doesn't state it", async () => {
  const home = homeWith({ [project('Shop')]: activityLog('Compile Cart.swift') })
  const logs = {
    a: { fileName: '0.xcactivitylog', primaryObservable: { highLevelStatus: 'S' } },
    b: { fileName: '1.xcactivitylog', primaryObservable: { highLevelStatus: 'E' } },
  }
  const os = macWith(home, { '-convert': JSON.stringify({ logs }), '-axo': '', list: '{"devices":{}}' })
  const text = await readDeveloperTools({ os, runSimctl: simctlOn(os), servers: async () => [] })
  expect(text).toContain('Result: failed with errors; 0 error lines')
})

it('lists a booted simulator with the task that uses it, and opens it while it runs', async () => {
  const outputs: Record<string, string> = { list: DEVICES, '-CurrentDeviceUDID': '' }
  const resources = [
    { id: UDID.toLowerCase(), kind: 'simulator' as const, title: '', status: 'running' as const },
  ]
  const tasks = () => [{ id: 't1', projectPath: '/code/shop', projectName: 'shop', resources }]
  const os = macWith('', outputs)
  const { list, open } = createLiveSimulators({ os, runSimctl: simctlOn(os), tasks })
  expect(await list()).toMatchObject([{ id: UDID, runtime: 'iOS 17 5', platform: 'ios', taskId: 't1' }])
  expect(await open(UDID)).toEqual({ ok: true })
  outputs.list = '{"devices":{}}'
  expect(await open(UDID)).toEqual({ ok: false, error: 'This simulator is no longer running.' })
  expect(await open('x; rm')).toEqual({ ok: false, error: 'Invalid simulator device.' })
})

it('does not start xcrun without the developer tools, since it would offer to install them', async () => {
  const os = { ...macWith('', { list: DEVICES }), run: vi.fn(macWith('', { list: DEVICES }).run) }
  const tasks = () => []
  expect(await createLiveSimulators({ os, runSimctl: simctlOn(os, false), tasks }).list()).toEqual([])
  expect(os.run).not.toHaveBeenCalled()
})
