import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { newestBuildLog } from './build-log.ts'
import { parseBuildTools } from './build-processes.ts'
import { devToolsFact, devToolsLines, spoken } from './fact.ts'
import { startDevToolsGather } from './gather.ts'
import { pickLogLines } from './log-lines.ts'
import { createSimctl } from './simctl.ts'
import { createLiveSimulatorService } from './simulators.ts'
import { devToolsStateHandler } from './state-handler.ts'

const UDID = '0A1B2C3D-0000-4000-8000-00000000000A'
const DEVICES = JSON.stringify({
  devices: {
    'com.apple.CoreSimulator.SimRuntime.iOS-17-5': [
      {
        udid: UDID,
        name: 'iPhone 15',
        state: 'Booted',
        isAvailable: true,
        deviceTypeIdentifier: 'com.apple.CoreSimulator.SimDeviceType.iPhone-15',
      },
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

const noPlist = async () => ({ code: 1, stdout: '', stderr: '' })
const buildLogOf = (
  home: string,
  wanted: string[],
  { run = noPlist, now = Date.now(), mayRead = true } = {},
) => newestBuildLog({ os: { homeFolder: home, run }, mayRead: () => mayRead }, wanted, now)

it('reads the newest Xcode log, that of the wanted project first, also one that is still being written', async () => {
  const home = homeWith({
    [project('Shop')]: FAILED,
    [project('Blog')]: activityLog('Build succeeded'),
    [project('Half')]: FAILED.subarray(0, -30),
  })
  expect(await buildLogOf(home, ['shop'])).toMatchObject({
    title: 'Building project Shop with scheme Shop',
    result: 'Build failed',
    errorCount: 3,
    errors: [expect.stringContaining('cannot find “total” in scope'), expect.anything(), expect.anything()],
    warningCount: 1,
  })
  expect(await buildLogOf(home, ['Blog'])).toMatchObject({ result: 'Build succeeded' })
  expect(await buildLogOf(home, ['half'])).toMatchObject({ kind: 'xcode' })
  expect(await buildLogOf(home, [], { now: Date.now() + 8 * 24 * 60 * 60_000 })).toBeNull()
})

it('reads the log of xcodebuild in the project itself, and no other log there', async () => {
  const home = homeWith({
    [project('Shop')]: activityLog('Build succeeded'),
    'code/Shop/logs/build.log': 'Cart.swift:4:9: error: no total\n** BUILD FAILED **\n',
    'code/Shop/logs/server.log': 'error: not a build',
    'code/Shop/node_modules/a/b.log': '** BUILD SUCCEEDED **',
  })
  const later = Date.now() / 1000 + 60
  utimesSync(join(home, 'code/Shop/logs/build.log'), later, later)
  utimesSync(join(home, 'code/Shop/logs/server.log'), later + 60, later + 60)
  const run = async () => ({ code: 0, stdout: `${home}/code/Shop/Shop.xcworkspace\n`, stderr: '' })
  expect(await buildLogOf(home, ['shop'], { run })).toMatchObject({
    kind: 'project',
    path: join(home, 'code/Shop/logs/build.log'),
    result: 'build failed',
    errors: ['Cart.swift:4:9: error: no total', '** BUILD FAILED **'],
  })
  expect(await buildLogOf(home, ['shop'], { run, mayRead: false })).toMatchObject({ kind: 'xcode' })
})

it('reads the fastlane log of a wanted app before a newer Xcode log', async () => {
  const home = homeWith({
    'Library/Logs/gym/Blog-Blog.log': '** ARCHIVE SUCCEEDED **',
    'Library/Logs/gym/Shop-Shop.log': '** ARCHIVE FAILED **',
    [project('Blog')]: activityLog('Build succeeded'),
  })
  expect(await buildLogOf(home, ['shop'])).toMatchObject({ kind: 'gym', result: 'archive failed' })
})

it('reads the running builds', () => {
  const rows = [
    '05:06 xcodebuild -workspace App.xcworkspace -scheme App test',
    '1-02:03:04 ruby /usr/local/bin/fastlane ios beta',
    '00:09 sh ./gradlew assembleDebug --info',
    '00:01 vim xcodebuild.txt',
  ]
  expect(parseBuildTools(rows.join('\n'))).toEqual([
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

const SHOP_SERVER = { url: 'http://localhost:8081/', cwd: '/code/shop', command: 'node' }
const SIMULATOR = {
  listapps: APPS,
  launchctl: '4242\t0\tUIKitApplication:com.example.shop[0x1][1]\n-\t0\tcom.apple.x\n',
  log: '2026-01-05 10:00:01.1 E  Shop[8:3] no cart\n',
  list: DEVICES,
  '-axo': '',
  '-extract': '',
}

function gatherOn(os: ReturnType<typeof macWith>, servers = async () => [SHOP_SERVER]) {
  const fetchText = async () => 'packager-status:running'
  return { os, runSimctl: simctlOn(os), servers, mayRead: () => true, fetchText }
}

it('says what the developer tools do, with the errors of the named project or else of the newest build', async () => {
  const home = homeWith({ [project('Shop')]: FAILED })
  const { snapshot, done } = startDevToolsGather(gatherOn(macWith(home, SIMULATOR)), 'blog')
  await done
  const text = devToolsLines(snapshot, Date.now(), home, 'blog').join('\n')
  expect(text).toContain(
    'Booted simulator: "iPhone 15" (iOS 17.5, iPhone 15). User apps installed: Shop (com.example.shop). Running now: Shop (which',
  )
  expect(text).toMatch(
    /No build log is named after "blog"\. .*: ~\/Library.* Result: Build failed; 3 error line\(s\), 1 warning line\(s\)\.\nErrors:\n- /,
  )
  expect(text).toContain('Shop log on "iPhone 15", last 2 minutes, simulator local time (1 line(s), 1 error')
  expect(text).toContain('node on port 8081 (shop) [packager-status:running].')
  expect(text).not.toContain('Not read')
})

it('claims nothing of what it could not read', async () => {
  const home = homeWith({ [project('Shop')]: FAILED })
  const servers = () => Promise.reject(new Error('lsof failed'))
  const { snapshot } = startDevToolsGather(gatherOn(macWith(home, { '-axo': '', '-extract': '' }), servers))
  await soon(() => snapshot.buildLog).toBeTruthy()
  const { fact, counts } = devToolsFact(snapshot, Date.now(), home)
  expect(fact).toMatch(/Errors:[\s\S]*\nNot read in time: dev servers, runtime logs, simulators\.$/)
  expect(fact).not.toContain('Booted')
  expect(counts).toMatchObject({ simulators: 0, buildLogs: 1, missed: 3 })
})

it.each([
  [59.6, '1m 0s'],
  [3725, '1h 2m'],
  [93_784, '1d 2h'],
])('shortens %d seconds to %s', (seconds, text) => expect(spoken(seconds)).toBe(text))

it('answers an ask that names a developer tool, and one about code work while such tools are at work', async () => {
  const os = macWith(homeWith({ [project('Shop')]: FAILED }), SIMULATOR)
  const run = vi.spyOn(os, 'run')
  const handlerOn = (gather: ReturnType<typeof gatherOn>) =>
    devToolsStateHandler({
      gather,
      platform: 'darwin',
      installed: async () => ['Xcode', 'Notes'],
      running: () => Promise.reject(new Error('no helper')),
    })
  const state = handlerOn(gatherOn(os))
  expect(await state('open Notes')).toEqual({ kind: 'none' })
  expect(run).not.toHaveBeenCalled()
  expect(await state('why did my Xcode build fail?', { warm: true })).toEqual({ kind: 'none' })
  const listings = () => run.mock.calls.filter(([, args]) => args.includes('booted')).length
  expect(await state('why did my Xcode build fail?')).toMatchObject({
    kind: 'state',
    fact: expect.stringMatching(/^\[Observed dev tools\] [\s\S]*cannot find “total” in scope/),
  })
  expect(await state('does it compile?', { code: true })).toMatchObject({ kind: 'state' })
  expect(listings()).toBe(1)

  const idle = macWith(homeWith({}), { ...SIMULATOR, list: '{"devices":{}}' })
  const idleState = handlerOn(gatherOn(idle, async () => []))
  expect(await idleState('why did my Xcode build fail?')).toEqual({ kind: 'none' })
})

it("takes the result from Xcode's list of logs when the log doesn't state it", async () => {
  const home = homeWith({ [project('Shop')]: activityLog('Compile Cart.swift') })
  const logs = {
    a: { fileName: '0.xcactivitylog', primaryObservable: { highLevelStatus: 'S' } },
    b: { fileName: '1.xcactivitylog', primaryObservable: { highLevelStatus: 'E' } },
  }
  const run = async () => ({ code: 0, stdout: JSON.stringify({ logs }), stderr: '' })
  expect(await buildLogOf(home, [], { run })).toMatchObject({ result: 'failed with errors', errorCount: 0 })
})

it('lists a booted simulator with the task that uses it, and opens it while it runs', async () => {
  const outputs: Record<string, string> = { list: DEVICES, '-CurrentDeviceUDID': '' }
  const resources = [
    { id: UDID.toLowerCase(), kind: 'simulator' as const, title: '', status: 'running' as const },
  ]
  const tasks = () => [{ id: 't1', projectPath: '/code/shop', projectName: 'shop', resources }]
  const os = macWith('', outputs)
  const { list, open } = createLiveSimulatorService({ os, runSimctl: simctlOn(os), tasks })
  expect(await list()).toMatchObject([{ id: UDID, runtime: 'iOS 17 5', platform: 'ios', taskId: 't1' }])
  expect(await open(UDID)).toEqual({ ok: true })
  outputs.list = '{"devices":{}}'
  expect(await open(UDID)).toEqual({ ok: false, error: 'This simulator is no longer running.' })
  expect(await open('x; rm')).toEqual({ ok: false, error: 'Invalid simulator device.' })
})

it('does not start xcrun without the developer tools, since it would offer to install them', async () => {
  const os = { ...macWith('', { list: DEVICES }), run: vi.fn(macWith('', { list: DEVICES }).run) }
  const tasks = () => []
  expect(await createLiveSimulatorService({ os, runSimctl: simctlOn(os, false), tasks }).list()).toEqual([])
  expect(os.run).not.toHaveBeenCalled()
})
