/*
 * Drives a FocusGuardController against in-memory helpers and checks the orders that it writes and
 * the events that it passes on. Orders leave as JSON lines on a helper's stdin, and a test plays
 * the helper by writing to its stdout or emitting its exit. Before each test the list of helpers,
 * the controller and the switch that lets a spawn succeed are set up anew, so holds, watchers and
 * restarts don't carry over. The helper launcher is tested apart from the controller, with its own
 * dependencies.
 */
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { PassThrough } from 'node:stream'
import { beforeEach, expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { FocusGuardOrder } from '../../../shared/desktop/helper/streams.ts'
import { FocusGuardController, spawnHelper } from './focus-guard.ts'

const log = vi.spyOn(console, 'log')

/** A fake helper that only records its commands. */
function standIn() {
  const orders: FocusGuardOrder[] = []
  const stdin = new PassThrough()
  // One chunk may carry several orders. Without the trim, the final newline would leave an empty
  // string that JSON.parse rejects.
  stdin.on('data', (lines: Buffer) => {
    for (const line of lines.toString().trim().split('\n')) orders.push(JSON.parse(line))
  })
  const child = Object.assign(new EventEmitter(), { stdin, stdout: new PassThrough(), kill: vi.fn() })
  return { orders, child: child as unknown as ChildProcess, say: (text: string) => child.stdout.write(text) }
}

let helpers: ReturnType<typeof standIn>[]
let guard: FocusGuardController
let canStart: boolean
beforeEach(() => {
  log.mockReset().mockImplementation(() => {})
  helpers = []
  canStart = true
  guard = new FocusGuardController({
    selfPids: () => [99],
    spawn() {
      if (!canStart) throw new Error('EAGAIN')
      const helper = standIn()
      helpers.push(helper)
      return helper.child
    },
  })
})

/**
 * The stream may deliver its data after the controller's call has returned, so a turn of the event
 * loop passes before the orders are read.
 */
const ordersOf = async (at = 0) => {
  await new Promise(setImmediate)
  return helpers[at]!.orders.map((order) => (order.op === 'watch' ? `watch ${order.on}` : order.op))
}

test('arms the guard once for all holders, until the last one releases it', async () => {
  guard.arm('run')
  guard.arm('run')
  const release = guard.hold('crew')
  guard.disarm('run')
  // A key that holds nothing is ignored, so it can't use up the hold that "run" still has.
  guard.disarm('nobody')
  expect(guard.holding('run')).toBe(true)
  guard.disarm('run')
  expect(await ordersOf()).toEqual(['arm'])
  expect(helpers[0]!.orders[0]).toEqual({ op: 'arm', exclude: [99], tailMs: 2000 })
  release()
  release()
  expect([await ordersOf(), guard.armed()]).toEqual([['arm', 'disarm'], false])
})

test('restarts a helper that dies during a task, a limited number of times', async () => {
  guard.arm('run')
  // An exit during a hold starts the next helper, so the loop finds it at the following index. The
  // first helper and five restarts make six, and then the loop ends. The bound of 20 keeps endless
  // restarts from hanging the test.
  for (let at = 0; at < 20 && helpers[at]; at++) helpers[at]!.child.emit('exit', 1, null)
  const started = helpers.length
  expect(started).toBeGreaterThan(1)
  expect(started).toBeLessThan(20)
  expect(await ordersOf(started - 1)).toEqual(['arm'])

  // A hold is still there, but no helper is, so a further arm tries a start even though the
  // restarts are used up.
  guard.arm('crew')
  expect(helpers).toHaveLength(started + 1)
  guard.stop()
  // The controller let go of this child in stop, so its exit must not bring up another.
  helpers[started]!.child.emit('exit', null, 'SIGTERM')
  expect(helpers[started]!.child.kill).toHaveBeenCalledOnce()
  expect(helpers).toHaveLength(started + 1)
})

test('keeps a hold while no helper can start, and arms the next helper', async () => {
  canStart = false
  guard.arm('run')
  expect(guard.holding('run')).toBe(true)
  canStart = true
  // The hold outlived the failed start, so this call arms the new helper too. The watch order goes
  // out during the start, before the arm. The second hold then sends nothing.
  guard.watchActivity(true)
  guard.arm('crew')
  expect(await ordersOf()).toEqual(['watch true', 'arm'])
})

test('allows Jarn’s own raises, and emits them without a helper too', async () => {
  const raised = vi.fn()
  const off = guard.onIntendedRaise(raised)
  // A listener that throws must not keep the allow order from being sent.
  guard.onIntendedRaise(() => {
    throw new Error('a listener')
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  guard.intendedRaise()
  expect(helpers).toHaveLength(0)
  guard.arm('run')
  guard.intendedRaise(7, 500)
  off()
  guard.intendedRaise()
  await ordersOf()
  // The slice drops the arm order. The raise before it left no order, as there was no helper to
  // write to, and a raise without a pid leaves the field out.
  expect(helpers[0]!.orders.slice(1)).toEqual([
    { op: 'allow', ms: 500, pid: 7 },
    { op: 'allow', ms: expect.any(Number) },
  ])
  expect(raised).toHaveBeenCalledTimes(2)
})

test('watches activity from the first subscriber until the last leaves', async () => {
  // If this counted, the watchers would stand at -1 and the next subscriber would bring them to 0,
  // so no watch order would go out.
  guard.watchActivity(false)
  guard.watchActivity(true)
  guard.watchActivity(true)
  guard.watchActivity(false)
  expect(await ordersOf()).toEqual(['watch true'])
  guard.watchActivity(false)
  expect(await ordersOf()).toEqual(['watch true', 'watch false'])
})

test('emits and logs events, ignoring other output between them', async () => {
  guard.arm('run')
  const heard: string[] = []
  guard.onEvent(({ event }) => heard.push(event))
  const { say } = helpers[0]!
  say('{"event":"ready","tap":false}\nnot json\n')
  // 70,000 characters exceed the limit of 65,536 for a line. The newline that opens the next chunk
  // ends this one, so the event after it is still heard.
  say('x'.repeat(70_000))
  say('\n{"event":"front","app":"Chat","bundle":"chat","pid":8,"at":1}\n')
  say(
    '{"event":"refront","bundle":"chat","pid":8,"restored":false,"to":7}\n{"event":"accept","pid":8,"why":"input"}\n',
  )
  await soon.passes(() => expect(heard).toEqual(['ready', 'front', 'refront', 'accept']))
  // Four events give three lines, because "front" isn't logged. Where an event has no app name,
  // the bundle or the pid stands in.
  expect(log.mock.calls.flat()).toEqual([
    '[jarn-focus-guard] helper ready (HID clock, no input tap)',
    '[jarn-focus-guard] "chat" came forward by itself during the task; could not send it back behind "7"',
    `[jarn-focus-guard] "8" is in front now (input); it is the user's app from here`,
  ])
})

test('starts no helper off macOS, without its file, or once Jarn quits', () => {
  const spawn = vi.fn(() => {
    throw new Error('EACCES')
  })
  const deps = {
    os: { name: 'darwin' as const, spawn },
    axBinaryPath: (): string | null => '/helper',
    trackHelperChild: <Child>(child: Child) => child,
    helperShutdownBegun: () => false,
  }
  expect(spawnHelper({ ...deps, os: { name: 'win32', spawn } })).toBeNull()
  expect(spawnHelper({ ...deps, axBinaryPath: () => null })).toBeNull()
  expect(spawnHelper({ ...deps, helperShutdownBegun: () => true })).toBeNull()
  expect(spawn).not.toHaveBeenCalled()
  // Only this call gets as far as the spawn, whose error becomes null.
  expect(spawnHelper(deps)).toBeNull()
})

test('stop does not throw when the helper cannot be killed', () => {
  guard.arm('run')
  const kill = vi.mocked(helpers[0]!.child.kill).mockImplementation(() => {
    throw new Error('EPERM')
  })
  guard.stop()
  expect(kill).toHaveBeenCalledOnce()
  expect(guard.armed()).toBe(false)
})
