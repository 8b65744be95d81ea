/*
 * Tests low-disk episodes with invented volumes and a clock that the tests move by hand. An
 * episode opens through a measurement or a reported write failure, and the tests follow it through
 * notices, budget passes and refused tasks until it closes. The module keeps its monitor,
 * registered producers and failed projects between tests; installing again detaches the old
 * monitor and starts with no episode.
 */
import { beforeEach, expect, it } from 'vitest'
import type { BudgetReason } from './disk-budget.ts'
import {
  diskPreflightForTask,
  freeBytesAt,
  installDiskPressure,
  LOW_DISK_REMIND_MS,
  noteTaskFailure,
  registerDiskProducer,
} from './disk-pressure.ts'
import { reportPersistence } from './persistence-events.ts'

const GB = 1e9
const FAILING = 'it can save nothing until some space is freed.'
const LOW = 'freeing some space keeps your task history safe.'

let free: Record<string, number>
let now: number
let lines: string[]
let passes: BudgetReason[]
const log: string[] = []

const TAKEN_OUT = -1
/** Volumes by the folder that they are mounted on. */
function statfs(path: string) {
  // A path that is not listed gives ENOENT, which makes the measurement climb to the parent:
  // '/data/jobs.json' is answered by '/data'. The error for a removed volume ends the climb
  // instead.
  const bytes = free[path]
  if (bytes === undefined) throw Object.assign(new Error('no such folder'), { code: 'ENOENT' })
  if (bytes === TAKEN_OUT) throw Object.assign(new Error('no such device'), { code: 'ENXIO' })
  return { bavail: bytes / 1000, bsize: 1000 }
}
const install = () =>
  installDiskPressure({
    path: '/data',
    notify: (line) => lines.push(line),
    log: (line) => log.push(line),
    statfs,
    now: () => now,
    producers: [
      { name: 'watched', capBytes: 1, measure: () => 2, prune: ({ reason }) => passes.push(reason) },
    ],
  })
async function write(store: string, ok: boolean, path?: string) {
  reportPersistence({ store, ok, diskFull: !ok, ...(path && { path }) })
  await Promise.resolve()
}

beforeEach(() => {
  free = { '/': 100 * GB, '/data': 10 * GB, '/usb': 10 * GB }
  now = 1_000_000_000
  lines = []
  passes = []
  log.length = 0
})

it.each([
  { gb: 10, pass: 'launch', said: 0 },
  { gb: 1.25, pass: 'low-disk', said: 1 },
])('starts one budget pass at launch with $gb GB free', async ({ gb, pass, said }) => {
  // 1.25 GB is under the 2 GB threshold, so the check itself starts the low-disk pass and the
  // launch pass is left out.
  free['/data'] = gb * GB
  registerDiskProducer({ name: 'early', capBytes: 1 })
  const monitor = install()
  expect(monitor.budget.names()).toEqual(['watched', 'early'])
  await monitor.lastBudgetRun
  expect(passes).toEqual([pass])
  expect(lines).toHaveLength(said)
  expect(lines[0] ?? LOW).toContain(LOW)
  if (said) expect(lines[0]).toContain('low on disk space (1.3 GB free).')
})

it('announces an episode once, and ends it when all stores write again and space is back', async () => {
  const monitor = install()
  // A failed write opens the episode although 10 GB are free, and the second failure finds it open
  // and stays silent.
  await write('jobs', false, '/data/jobs.json')
  await write('timers', false)
  expect(lines).toEqual([expect.stringContaining(FAILING)])
  monitor.check('launch')
  expect(monitor.isLow).toBe(true)
  await write('jobs', true)
  monitor.check('launch')
  expect(monitor.isLow).toBe(true)
  await write('timers', true)
  // A successful write only clears its store; the episode ends at a later check.
  expect(monitor.isLow).toBe(true)

  // Ending needs the 2 GB threshold plus a margin of 1 GB, so 2.5 GB is too little and exactly 3
  // GB is enough.
  free['/data'] = 2.5 * GB
  monitor.check('task')
  expect(monitor.isLow).toBe(true)
  free['/data'] = 3 * GB
  monitor.check('task')
  expect(monitor.isLow).toBe(false)
  expect(log.at(-1)).toBe('[jarn-disk] space is back (3.0 GB free)')
})

it('repeats the warning only for a new task, after a quiet period', () => {
  free['/data'] = GB
  const monitor = install()
  now += LOW_DISK_REMIND_MS - 1
  expect(monitor.check('task').notified).toBe(false)
  now += 1
  expect(monitor.check('launch').notified).toBe(false)
  // The reminder restarts the quiet period, so the same call right after it is silent.
  expect(monitor.check('task').notified).toBe(true)
  expect(monitor.check('task').notified).toBe(false)
  expect(lines).toHaveLength(2)
})

it.each([10 * GB, TAKEN_OUT])(
  'does not take the space of another volume for the one that ran low: %d',
  (later) => {
    const monitor = install()
    free['/usb'] = GB
    expect(diskPreflightForTask('/usb/project', 'build it')?.low).toBe(true)
    // This volume has plenty of space, but the episode began on '/usb', and the smaller of the two
    // amounts decides whether it ends.
    expect(diskPreflightForTask('/data/project', 'build it')?.low).toBe(false)
    expect(monitor.isLow).toBe(true)
    // A volume that can no longer be measured drops out, and the data folder's 10 GB alone end the
    // episode.
    free['/usb'] = later
    diskPreflightForTask('/data/project', 'build it')
    expect(monitor.isLow).toBe(false)
  },
)

it('refuses a new task in a project that filled the disk, unless it frees space', async () => {
  const monitor = install()
  expect(noteTaskFailure('/data/app/', 'npm exited with code 1')).toBe(false)
  // The folder is stored in resolved form, so the trailing slash does not matter when '/data/app'
  // is looked up below.
  expect(noteTaskFailure('/data/app/', 'ENOSPC: no space left on device, write')).toBe(true)
  await Promise.resolve()
  expect(lines).toHaveLength(1)
  free['/data'] = GB
  expect(diskPreflightForTask('/data/app', 'build the app')?.refuse).toContain('only 1.0 GB is free')
  expect(diskPreflightForTask('/data/app', 'Free up some disk space')?.refuse).toBeUndefined()
  expect(diskPreflightForTask('/data/other', 'build the app')?.refuse).toBeUndefined()
  free['/data'] = 10 * GB
  // Enough space makes the project's failure forgotten, which is why the same goal is let through
  // below when space is low again.
  expect(diskPreflightForTask('/data/app', 'build the app')).toMatchObject({ low: false, notified: false })
  expect(monitor.isLow).toBe(false)
  free['/data'] = GB
  expect(diskPreflightForTask('/data/app', 'build the app')?.refuse).toBeUndefined()
})

it('measures the volume of a path that does not exist yet, and reports when it can’t', () => {
  expect(freeBytesAt('/data/tasks/new/state.json', statfs)).toBe(10 * GB)
  const denied = () => {
    throw Object.assign(new Error('denied'), { code: 'EACCES' })
  }
  // Only ENOENT leads on to the parent folder; any other error leaves the amount unknown.
  expect(freeBytesAt('/data', denied)).toBeUndefined()
})
