import { existsSync, readFileSync, rmSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { writeFileAtomicSync } from '../../storage/atomic-files.ts'
import type { AgentSource } from './agent/agent-source.ts'
import { type RunningAgent, runAgent } from './agent/run-agent.ts'
import { type SimulatorAvailability, simulatorAvailability } from './availability.ts'
import type { Simctl } from './simctl.ts'

const RECORD = 'simulator.json'
const BUILD = 'wda-build'
const DEVICE_ID_RE = /^[\da-f-]{36}$/i
const STOPPED = 'Simulator resources are stopped.'
const CANCELED = 'Simulator start canceled.'

export interface DeviceDeps {
  os: Pick<OperatingSystem, 'name' | 'run' | 'spawn'>
  simctl: Simctl
  agentSource: AgentSource
}

/** The built agent takes some hundred megabytes. */
const removeBuild = (folder: string): Promise<void> =>
  rm(join(folder, BUILD), { recursive: true, force: true, maxRetries: 3 }).catch(() => {})

/** Removes the devices that tasks of the last run of the application have left. `tasks` holds a folder for each task. */
export async function removeLeftDevices(tasks: string, simctl: Pick<Simctl, 'remove'>): Promise<void> {
  for (const task of await readdir(tasks).catch(() => [])) {
    const path = join(tasks, task, RECORD)
    if (!existsSync(path)) continue
    const id = textOr(asObject(parseJson(attempt(() => readFileSync(path, 'utf8')) ?? ''))?.udid, '')
    if (!DEVICE_ID_RE.test(id)) continue
    await simctl.remove(id)
    rmSync(path, { force: true })
    await removeBuild(join(tasks, task))
  }
}

/** The simulated iPhone of one task. It is made at its first use, and removed when it is closed. */
export function createTaskDevice(
  { os, simctl, agentSource }: DeviceDeps,
  folder: string,
  onChange: () => void,
) {
  const record = join(folder, RECORD)
  const closing = new AbortController()
  const { signal } = closing
  let device: { id: string; name: string } | undefined
  let agent: RunningAgent | undefined
  let starting: Promise<RunningAgent> | undefined

  async function create({ types, runtime }: Extract<SimulatorAvailability, { available: true }>) {
    const name = `Jarn background ${Date.now()}`
    let failure: unknown
    // Old models are listed too, and refuse a new system.
    for (const { identifier } of types) {
      try {
        return { id: await simctl.create(name, identifier, runtime.identifier), name }
      } catch (error) {
        failure = error
      }
    }
    throw failure
  }

  async function cleanUp(): Promise<void> {
    agent?.end()
    agent = undefined
    if (!device || !existsSync(record)) return
    await simctl.remove(device.id)
    rmSync(record, { force: true })
    await removeBuild(folder)
    onChange()
  }

  /** The next use makes another device. */
  async function remove(): Promise<void> {
    await starting?.catch(() => {})
    await cleanUp()
  }

  async function start(allowDownload: () => void): Promise<RunningAgent> {
    const found = await simulatorAvailability(folder, { system: os.name, simctl })
    if (!found.available) throw new Error(found.line)
    if (!agentSource.isThere()) allowDownload()
    const project = await agentSource.get()
    if (signal.aborted) throw new Error(CANCELED)
    device = await create(found)
    const { id } = device
    try {
      writeFileAtomicSync(record, JSON.stringify({ udid: id }))
      await simctl.boot(id)
      if (signal.aborted) throw new Error(CANCELED)
      agent = await runAgent({
        os,
        project,
        buildFolder: join(folder, BUILD),
        logFile: join(folder, 'simulator-build.log'),
        deviceId: id,
        iosVersion: found.runtime.version,
        signal,
      })
      if (signal.aborted) throw new Error(CANCELED)
      onChange()
      return agent
    } catch (error) {
      await cleanUp()
      throw signal.aborted ? new Error(CANCELED) : error
    }
  }

  return {
    /** Undefined before the first start. */
    current: () => device && { ...device, isRunning: agent !== undefined },
    agent: () => agent,

    /**
     * Calls at the same time share one start. After a failure the next call tries again. `allowDownload` throws when the
     * user must first agree to the download of the agent.
     */
    async running(allowDownload: () => void): Promise<RunningAgent> {
      if (signal.aborted) throw new Error(STOPPED)
      if (agent) return agent
      starting ??= start(allowDownload).finally(() => {
        starting = undefined
      })
      return starting
    },

    remove,

    /** For good. */
    async close(): Promise<void> {
      closing.abort()
      await remove()
    },

    /** For the end of the application. The next start removes the device. */
    closeNow(): void {
      closing.abort()
      agent?.end()
      if (device && existsSync(record)) simctl.shutdownNow(device.id)
    },
  }
}
