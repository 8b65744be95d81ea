/*
 * Tests the task simulator against a fake Mac, which records the simctl commands in one array and
 * the requests posted to the agent in another. The tests can so check both their order and their
 * content without Xcode. A helper gives each simulator test a fresh fake and its own temporary
 * folders. The availability check and the removal of left devices are called directly, with small
 * stubs.
 */
import { EventEmitter } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { expect, it, onTestFinished } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { OperatingSystem, ToolResult } from '../../../platform/operating-system.ts'
import { createApprovals } from '../contract/approvals.ts'
import type { ToolCall } from '../contract/worker-tool.ts'
import { createPrivateTexts } from '../runtime/private-texts.ts'
import { simulatorAvailability } from './availability.ts'
import { removeLeftDevices } from './device.ts'
import { createSimctl } from './simctl.ts'
import { createTaskSimulator } from './task-simulator.ts'

const ID = 'A1B2C3D4-0000-4000-8000-000000000001'
/**
 * Has entries that must be passed over: the first test expects no command for the iPad or for the
 * runtime that is not available. The type `old` is tried and refused, which exercises the step to
 * the next iPhone.
 */
const XCODE = {
  runtimes: [
    { isAvailable: false, identifier: 'com.apple.CoreSimulator.SimRuntime.iOS-15-0', version: '15.0' },
    { isAvailable: true, identifier: 'com.apple.CoreSimulator.SimRuntime.iOS-18-2', version: '18.2' },
  ],
  devicetypes: [
    { name: 'iPad Air', identifier: 'ipad' },
    { name: 'iPhone 4s', identifier: 'old' },
    { name: 'iPhone 16', identifier: 'new' },
  ],
}

/** A Mac whose Xcode builds an agent at once. It answers on the port that it is given. */
function mac({ list = XCODE as object, boot = async () => {} } = {}) {
  // Holds each simctl command as one line, except `list`, which returns before it is recorded.
  const calls: string[] = []
  const asked: unknown[] = []
  const done = (stdout = ''): ToolResult => ({ code: 0, stdout, stderr: '' })
  const os = {
    name: 'darwin',
    // For a simctl command the first argument is the word `simctl`, which the pattern skips.
    async run(_tool: string, [, action, ...args]: readonly string[]) {
      if (action === 'list') return done(JSON.stringify(list))
      // Drops the device's name, which starts with `Jarn`, so that a recorded `create` shows just
      // the type and the runtime.
      calls.push([action, ...args.filter((arg) => !arg.startsWith('Jarn'))].join(' '))
      // `args` is name, type, runtime here, so index 1 is the type. The refusal is an exit code,
      // which `createSimctl` turns into a rejection.
      if (action === 'create' && args[1] === 'old')
        return { code: 1, stdout: '', stderr: 'Incompatible device' }
      // The command is already recorded at this point, so a test can see that the boot began and
      // act while it hangs.
      if (action === 'boot') await boot()
      return done(action === 'create' ? `${ID}\n` : '')
    },
    spawn(_tool: string, _args: readonly string[], { env = {} } = {} as { env?: Record<string, string> }) {
      // `exit` is emitted only after the server has closed. `kill` may name `server` before its
      // declaration because it runs later.
      const child = Object.assign(new EventEmitter(), { kill: () => server.close(() => child.emit('exit')) })
      const server = createServer(async (request, response) => {
        // Paths inside the session lose their prefix, so `/session/s1/source` is looked up as
        // `/source`, while `/session` itself stays as it is.
        const path = request.url!.replace('/session/s1', '')
        if (request.method === 'POST') asked.push([path, await json(request)])
        const replies: Record<string, unknown> = {
          '/session': { sessionId: 's1' },
          '/source': '<App/>',
          '/screenshot': Buffer.from('png').toString('base64'),
          '/window/rect': { x: 0, y: 0, width: 393, height: 852 },
        }
        // Ends the connection after the reply, so that no idle one delays the close of the server
        // and the `exit` event after it.
        response.setHeader('connection', 'close')
        response.end(JSON.stringify({ value: replies[path] ?? null }))
      }).listen(Number(env.USE_PORT), env.USE_IP)
      // Frees the port even when a test fails before it stops the simulator.
      onTestFinished(() => void server.close())
      return child
    },
  } as unknown as OperatingSystem
  return { os, calls, asked }
}

/**
 * With `hasAgent` false the agent counts as not yet downloaded, which leads to the question to the
 * user.
 */
function setUp(given: ReturnType<typeof mac>, hasAgent = true) {
  const { os } = given
  const [root, folder] = [tempFolder(), tempFolder()]
  const simulator = createTaskSimulator({
    os,
    simctl: createSimctl(os),
    agentSource: { isThere: () => hasAgent, get: async () => join(folder, 'Agent.xcodeproj') },
    assertNotBlocked() {},
  })({
    taskId: 't',
    goal: '',
    root,
    folder,
    sourcePath: '/shop',
    crew: null,
    privateTexts: createPrivateTexts(),
    browser: { isWebTask: false, onChoice() {} },
    tell: async () => {},
    onChange() {},
    resumeAfterSignIn: async () => false,
  })
  const approvals = createApprovals()
  // The tool reads nothing but `approvals` from the call, so the rest of it can be left out.
  const run = (input: object) =>
    simulator.tools.simulator!.run({ ...input }, { approvals } as Partial<ToolCall> as ToolCall)
  return { ...given, simulator, run, root, folder, approvals }
}

// Follows one simulator through its life. After `suspend` it can start again, but after `stop` a
// start is rejected.
it('makes one device for calls at the same time, uses it, and removes it', async () => {
  const { run, calls, asked, simulator, root, folder } = setUp(mac())
  // Both calls need a running device, and they must share one start: a second start would add
  // another `create` and `boot` to the list below.
  const [tree] = await Promise.all([run({ action: 'inspect' }), run({ action: 'start' })])
  expect(tree).toBe('<App/>')
  expect(calls).toEqual([
    'create old com.apple.CoreSimulator.SimRuntime.iOS-18-2',
    'create new com.apple.CoreSimulator.SimRuntime.iOS-18-2',
    `boot ${ID}`,
    `bootstatus ${ID} -b`,
  ])
  expect(simulator.list()).toMatchObject([{ id: ID, status: 'running' }])

  mkdirSync(join(root, 'build/Shop.app'), { recursive: true })
  await run({ action: 'install', path: 'build/Shop.app' })
  expect(calls.at(-1)).toBe(`install ${ID} ${join(root, 'build/Shop.app')}`)
  await run({ action: 'type', text: 'Figs 🍇' })
  await run({ action: 'swipe', x: 1, y: 2, toX: 3, toY: 4 })
  // The first request opened the session, so it is skipped. Spreading the text splits it by code
  // point, which keeps the emoji as one key instead of two halves.
  expect(asked.slice(1)).toEqual([
    ['/wda/keys', { value: [...'Figs 🍇'] }],
    ['/wda/dragfromtoforduration', { fromX: 1, fromY: 2, toX: 3, toY: 4, duration: 0.4 }],
  ])
  const [facts, picture] = (await run({ action: 'screenshot' })) as [{ text: string }, object]
  const { artifact, width } = JSON.parse(facts.text)
  // The fake sends the text `png` in base64. Reading back `png` shows that the file was decoded
  // when it was written.
  expect([readFileSync(artifact, 'utf8'), width]).toEqual(['png', 393])
  expect(picture).toMatchObject({ source: { media_type: 'image/png' } })

  await simulator.suspend!()
  expect(calls.slice(-2)).toEqual([`shutdown ${ID}`, `delete ${ID}`])
  expect(simulator.list()).toMatchObject([{ id: ID, status: 'stopped' }])
  await run({ action: 'start' })
  await run({ action: 'stop' })
  expect(calls.slice(-2)).toEqual([`shutdown ${ID}`, `delete ${ID}`])
  // `removeLeftDevices` looks for this record, so it must go together with the device.
  expect(existsSync(join(folder, 'simulator.json'))).toBe(false)
  expect(simulator.list()).toMatchObject([{ id: ID, status: 'stopped' }])
  await expect(run({ action: 'start' })).rejects.toThrow('Simulator resources are stopped.')
})

// Each number or length lies just outside its range: 4001 is one more than the maximum for
// coordinates and for text. `README.md` is refused for its ending, before anyone looks whether it
// exists.
it.each([
  [{ action: 'launch', bundleId: 'com.example.shop; reboot' }, 'Supply an app bundle identifier.'],
  [{ action: 'tap', x: -1, y: 5 }, 'Invalid simulator coordinates.'],
  [{ action: 'swipe', x: 1, y: 5, toX: 4001, toY: 1 }, 'Invalid simulator coordinates.'],
  [{ action: 'type', text: 'x'.repeat(4001) }, 'Invalid text.'],
  [{ action: 'install', path: 'README.md' }, 'Install an .app bundle'],
  [{ action: 'install', path: 'Shop.app' }, 'Shop.app does not exist yet.'],
  [{ action: 'install', path: '../Shop.app' }, 'outside the allowed project files'],
])('refuses %o', async (input, line) => {
  const { run, simulator } = setUp(mac())
  await expect(run(input)).rejects.toThrow(line)
  // The input is checked only once the device runs, so even a refused call leaves a device to
  // close.
  await simulator.close()
})

it('removes the device when it is stopped while it boots', async () => {
  const booting = Promise.withResolvers<void>()
  const { run, calls } = setUp(mac({ boot: () => booting.promise }))
  // The expectation is attached before the stop, so the rejection has a handler when it comes.
  const started = expect(run({ action: 'start' })).rejects.toThrow('Simulator start canceled.')
  // Stopping before this point would not test a stop in the middle of the boot.
  await soon(() => calls).toContain(`boot ${ID}`)
  const stopped = run({ action: 'stop' })
  booting.resolve()
  await Promise.all([started, stopped])
  expect(calls.slice(-2)).toEqual([`shutdown ${ID}`, `delete ${ID}`])
})

it('asks the user before it downloads the agent, and makes no device until then', async () => {
  const { run, calls, approvals, simulator } = setUp(mac(), false)
  const held = await run({ action: 'start' }).catch((error) => error)
  expect([held.decision.verdict, calls]).toEqual(['ask', []])
  // The error carries the key that it waits for. Once that is approved, the same call goes
  // through.
  approvals.add(held.key)
  expect(await run({ action: 'start' })).toContain(ID)
  await simulator.close()
})

// The fake free space of 5e9 bytes is enough, so those rows fail for their own reason; 3.9e9 is
// just too little. The list `[]` parses but has neither runtimes nor device types.
it.each([
  ['linux', XCODE, 5e9, 'An iOS simulator requires macOS and Xcode.'],
  ['darwin', XCODE, 3.9e9, 'Free at least 4 GB'],
  ['darwin', [], 5e9, 'Install Xcode'],
  ['darwin', { ...XCODE, runtimes: [] }, 5e9, 'Install an iOS Simulator runtime'],
] as const)('says what is missing on %s with %o and %d bytes', async (system, list, free, line) => {
  const simctl = { list: async () => JSON.stringify(list) }
  const found = await simulatorAvailability('/tasks', { system, simctl, freeSpace: async () => free })
  expect(found).toMatchObject({ available: false, line: expect.stringContaining(line) })
})

it('removes the devices of the last run, and nothing that is no device', async () => {
  const tasks = tempFolder()
  // simctl accepts `all` in place of an id and then acts on every device, so a record with that
  // word must not reach `remove`.
  for (const [task, udid] of Object.entries({ one: ID, two: 'all' })) {
    mkdirSync(join(tasks, task))
    writeFileSync(join(tasks, task, 'simulator.json'), JSON.stringify({ udid }))
  }
  const removed: string[] = []
  await removeLeftDevices(tasks, { remove: async (id) => void removed.push(id) })
  expect(removed).toEqual([ID])
  // The record is gone too, so the next start does not try to remove the same device again.
  expect(readdirSync(join(tasks, 'one'))).toEqual([])
})
