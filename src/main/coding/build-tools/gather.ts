import { basename } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { runtimeName } from '../../../shared/coding/live-work.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'

import { settledWithin } from '../../../shared/util/settled-within.ts'
import { localFetch } from '../dev-servers/site-icon/local-fetch.ts'
import { type BuildLogSummary, newestBuildLog } from './build-log.ts'
import { type BuildToolRun, parseBuildTools } from './build-processes.ts'
import { pickLogLines } from './log-lines.ts'
import type { RunSimctl } from './simctl.ts'
import { parseRunningBundles, parseUserApps, type SimulatorUserApp } from './simulator-apps.ts'
import { projectLiveSimulators } from './simulators.ts'

/** The apps and logs of further devices are not read. */
export const MAX_DEVICES = 3
const MAX_LOG_APPS = 3
const PS_LIMITS = { timeoutMs: 4000, maxBytes: 4_000_000 }
/** The build logs don't wait longer for the names of the apps whose logs come first. */
const APP_NAMES_WAIT_MS = 1000
/** It stands between the quotes of the log's predicate. */
const SAFE_PROCESS = /^[\w .-]+$/
/** React Native's packager tells its state at "/status". */
const PACKAGER_PORTS = new Set([8081])
const PACKAGER_TIMEOUT_MS = 700
const DEVICE_TYPE_PREFIX = 'com.apple.CoreSimulator.SimDeviceType.'

interface BootedDevice {
  udid: string
  name: string
  /** "iOS 17.5" */
  runtime: string
  /** "iPhone 15"; empty when it is unknown. */
  deviceType: string
}

interface RuntimeLogExcerpt {
  device: string
  app: string
  /** Oldest first. Undefined when the log could not be read. */
  lines?: string[]
  /** How many lines and errors the log has. */
  seen: number
  errors: number
}

interface DevListener {
  command: string
  port: number
  project: string
  /** "packager-status:running" */
  status?: string
}

/** What the developer tools do. It fills in while the reads run. */
export interface DevToolsSnapshot {
  /** The reads that have not ended or have failed, so that nothing is known of what they read. */
  pending: Set<string>
  devices?: BootedDevice[]
  /** By device, like `running`. A device whose list could not be read is missing. */
  apps: Map<string, SimulatorUserApp[]>
  running: Map<string, Set<string>>
  buildTools?: BuildToolRun[]
  /** Null when there is none. */
  buildLog?: BuildLogSummary | null
  logs?: RuntimeLogExcerpt[]
  servers?: DevListener[]
}

export interface DevToolsGatherDeps {
  os: Pick<OperatingSystem, 'run' | 'homeFolder'>
  runSimctl: RunSimctl
  /** The dev servers that listen on this Mac. Rejects when they can't be read. */
  servers(): Promise<readonly { url: string; cwd: string; command: string }[]>
  mayRead(folder: string): boolean
  fetchText?(url: string): Promise<string>
  now?(): number
}

export interface DevToolsGather {
  snapshot: DevToolsSnapshot
  /** Resolves when all reads have ended. */
  done: Promise<unknown>
}

async function fetchLocalText(url: string): Promise<string> {
  const signal = AbortSignal.timeout(PACKAGER_TIMEOUT_MS)
  return (await localFetch(new URL(url).origin)(url, { signal })).text()
}

function parseBootedDevices(json: string): BootedDevice[] {
  const lists = Object.values(asObject(asObject(parseJson(json))?.devices) ?? {})
  const types = new Map(
    lists
      .flatMap((devices) => (Array.isArray(devices) ? devices.map(asObject) : []))
      .map((device) => [String(device?.udid).toUpperCase(), device?.deviceTypeIdentifier]),
  )
  return projectLiveSimulators(json).map((device) => {
    const type = types.get(device.id)
    const deviceType =
      typeof type === 'string' ? type.replace(DEVICE_TYPE_PREFIX, '').replaceAll('-', ' ') : ''
    return { udid: device.id, name: device.name, runtime: runtimeName(device), deviceType }
  })
}

/** Starts to read what the developer tools of this Mac do. `project` is the name of the project whose build is meant. */
export function startDevToolsGather(deps: DevToolsGatherDeps, project = ''): DevToolsGather {
  const { os, runSimctl, fetchText = fetchLocalText, now = Date.now } = deps
  const snapshot: DevToolsSnapshot = { pending: new Set(), apps: new Map(), running: new Map() }

  function read(name: string, work: () => Promise<void>): Promise<void> {
    snapshot.pending.add(name)
    return work().then(
      () => void snapshot.pending.delete(name),
      () => {},
    )
  }

  async function readDevices(): Promise<void> {
    const devices = parseBootedDevices(await runSimctl('list', 'devices', 'booted', '--json'))
    snapshot.devices = devices
    const details = devices
      .slice(0, MAX_DEVICES)
      .flatMap(({ udid }) => [
        runSimctl('listapps', udid).then((text) => snapshot.apps.set(udid, parseUserApps(text))),
        runSimctl('spawn', udid, 'launchctl', 'list').then((text) =>
          snapshot.running.set(udid, parseRunningBundles(text)),
        ),
      ])
    await Promise.allSettled(details)
  }

  async function readBuildTools(): Promise<void> {
    const { code, stdout } = await os.run('/bin/ps', ['-axo', 'etime=,args='], PS_LIMITS)
    if (code !== 0) throw new Error('ps failed')
    snapshot.buildTools = parseBuildTools(stdout)
  }

  const devicesRead = read('simulators', readDevices)

  async function readBuildLog(): Promise<void> {
    await settledWithin(devicesRead, APP_NAMES_WAIT_MS, undefined)
    const apps = [...snapshot.apps.values()].flat().flatMap(({ name, executable }) => [name, executable])
    snapshot.buildLog = await newestBuildLog(deps, project ? [project] : apps, now())
  }

  async function readLog(device: BootedDevice, { name, executable }: SimulatorUserApp) {
    const about = { device: device.name, app: name }
    const filter = ['--style', 'compact', '--predicate', `process == "${executable}"`]
    return runSimctl('spawn', device.udid, 'log', 'show', '--last', '2m', ...filter).then(
      (text): RuntimeLogExcerpt => ({ ...about, ...pickLogLines(text) }),
      (): RuntimeLogExcerpt => ({ ...about, seen: 0, errors: 0 }),
    )
  }

  async function readRuntimeLogs(): Promise<void> {
    await devicesRead
    if (!snapshot.devices) throw new Error('The simulators are not known.')
    const targets = snapshot.devices.slice(0, MAX_DEVICES).flatMap((device) =>
      (snapshot.apps.get(device.udid) ?? [])
        .filter(({ bundleId }) => snapshot.running.get(device.udid)?.has(bundleId))
        .filter(({ executable }) => SAFE_PROCESS.test(executable))
        .map((app) => ({ device, app })),
    )
    if (targets.length > 0)
      snapshot.logs = await Promise.all(
        targets.slice(0, MAX_LOG_APPS).map(({ device, app }) => readLog(device, app)),
      )
  }

  async function packagerStatus(port: number, command: string): Promise<string | undefined> {
    if (!PACKAGER_PORTS.has(port) || !/^(?:node|bun)$/.test(command)) return undefined
    const body = await fetchText(`http://127.0.0.1:${port}/status`).catch(() => '')
    return /packager-status:[a-z]+/i.exec(body)?.[0]
  }

  async function readServers(): Promise<void> {
    const listeners = (await deps.servers()).map(async ({ url, cwd, command }): Promise<DevListener> => {
      const port = Number(new URL(url).port)
      const status = await packagerStatus(port, command)
      return { command, port, project: basename(cwd), ...(status && { status }) }
    })
    snapshot.servers = (await Promise.all(listeners)).sort((a, b) => a.port - b.port)
  }

  const done = Promise.all([
    devicesRead,
    read('build tools', readBuildTools),
    read('build logs', readBuildLog),
    read('runtime logs', readRuntimeLogs),
    read('dev servers', readServers),
  ])
  return { snapshot, done }
}
