/*
 * Turns simctl's JSON list of booted devices into sorted rows, each joined to the background task
 * that claims the same device. A service around it keeps the rows for a short time and lets
 * callers that ask at once share one read. Opening a device goes through a fresh list first, so
 * that only an id found running reaches the "open" command. The parser throws on unusable output,
 * while the service turns any failed read into an empty list.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { LiveSimulator } from '../../../shared/coding/live-work.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { RunSimctl } from './simctl.ts'

const CACHE_MS = 3000
const DEVICE_ID = /^[\dA-F]{8}(?:-[\dA-F]{4}){3}-[\dA-F]{12}$/i
const RUNTIME_PREFIX = 'com.apple.CoreSimulator.SimRuntime.'
const PLATFORMS: readonly [RegExp, LiveSimulator['platform']][] = [
  [/^iOS\b/i, 'ios'],
  [/^watchOS\b/i, 'watchos'],
  [/^tvOS\b/i, 'tvos'],
  [/^(?:visionOS|xrOS)\b/i, 'visionos'],
]

type TaskOfDevice = Pick<BackgroundTask, 'id' | 'projectPath' | 'projectName' | 'resources'>

/** Reads the booted devices from simctl's JSON. Throws when the text is none. */
export function projectLiveSimulators(json: string, tasks: readonly TaskOfDevice[] = []): LiveSimulator[] {
  const byRuntime = asObject(asObject(parseJson(json))?.devices)
  if (!byRuntime) throw new Error('simctl printed no list of devices.')
  const rows = Object.entries(byRuntime).flatMap(([key, devices]) => {
    // "com.apple.CoreSimulator.SimRuntime.iOS-18-2" becomes "iOS 18 2". The platform patterns are
    // anchored at the start, so they match only once the prefix is gone.
    const runtime = cutCharsSafe(key.replace(RUNTIME_PREFIX, '').replaceAll('-', ' '), 100)
    const platform = PLATFORMS.find(([pattern]) => pattern.test(runtime))?.[1] ?? 'unknown'
    return (Array.isArray(devices) ? devices : []).flatMap((device): LiveSimulator[] => {
      const { udid, name, state, isAvailable } = asObject(device) ?? {}
      if (state !== 'Booted' || isAvailable === false) return []
      if (typeof udid !== 'string' || !DEVICE_ID.test(udid) || typeof name !== 'string' || !name.trim())
        return []
      // Ids are compared in upper case, here with the tasks' resources and later in "open", so the
      // case in which one was written doesn't matter.
      const id = udid.toUpperCase()
      const owner = tasks.find(({ resources }) =>
        resources?.some((resource) => resource.kind === 'simulator' && resource.id.toUpperCase() === id),
      )
      return [
        {
          id,
          name: cutCharsSafe(name.trim(), 160),
          runtime,
          platform,
          state: 'running',
          ...(owner && { taskId: owner.id, projectPath: owner.projectPath, projectName: owner.projectName }),
        },
      ]
    })
  })
  // A device listed twice keeps its last row. The id settles the order of devices with the same
  // name.
  const unique = [...new Map(rows.map((row) => [row.id, row])).values()]
  return unique.sort((a, b) => a.name.localeCompare(b.name) || a.id.localeCompare(b.id))
}

interface SimulatorsDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  runSimctl: RunSimctl
  tasks(): readonly TaskOfDevice[]
  now?(): number
}

/** Lists the booted simulators and brings one to the front. Neither rejects. */
export function createLiveSimulatorService({ os, runSimctl, tasks, now = Date.now }: SimulatorsDeps) {
  // Negative infinity makes the first call find the cache expired, whatever the clock says.
  let last: { at: number; rows: LiveSimulator[] } = { at: Number.NEGATIVE_INFINITY, rows: [] }
  let reading: Promise<LiveSimulator[]> | undefined

  async function read(): Promise<LiveSimulator[]> {
    const rows = await runSimctl('list', 'devices', 'booted', '--json')
      .then((json) => projectLiveSimulators(json, tasks()))
      .catch(() => [])
    // A failed read is kept too, so its empty list answers for three seconds unless a caller asks
    // for fresh rows.
    last = { at: now(), rows }
    reading = undefined
    return rows
  }

  async function list({ fresh = false } = {}): Promise<LiveSimulator[]> {
    if (os.name !== 'darwin') return []
    if (!reading && !fresh && now() - last.at < CACHE_MS) return last.rows
    // A fresh request also joins a read that is already under way instead of starting a second
    // one.
    reading ??= read()
    return reading
  }

  return {
    list,

    async open(id: string): Promise<{ ok: boolean; error?: string }> {
      if (!DEVICE_ID.test(id)) return { ok: false, error: 'Invalid simulator device.' }
      const row = (await list({ fresh: true })).find((each) => each.id === id.toUpperCase())
      if (!row) return { ok: false, error: 'This simulator is no longer running.' }
      const args = ['-a', 'Simulator', '--args', '-CurrentDeviceUDID', row.id]
      const opened = await os.run('/usr/bin/open', args, { timeoutMs: 10_000 }).catch(() => undefined)
      return opened?.code === 0 ? { ok: true } : { ok: false, error: 'Could not open Simulator.' }
    },
  }
}
