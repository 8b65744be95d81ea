/*
 * Builds a text report on booted simulators, the logs of their running apps, active build tools,
 * the newest build log and listening dev servers. The five reads start together and each gets the
 * same time budget. The list of simulators is read once and feeds both the device sentences and
 * the choice of app logs. A read that fails or runs late is named in a closing line, so the others
 * still count. The collected lines pass through one last step that shortens the home folder,
 * redacts secret shapes and flattens each to one line.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { type LiveSimulator, runtimeName } from '../../../shared/coding/live-work.ts'
import { redactSecretShapes } from '../../../shared/redaction/scrub/shapes.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { countOf } from '../../../shared/util/words.ts'
import { type BuildLog, newestBuildLog } from './build-log.ts'
import { parseBuildProcesses } from './build-processes.ts'
import { pickLogLines } from './log-lines.ts'
import { recordedResult } from './recorded-result.ts'
import type { RunSimctl } from './simctl.ts'
import { parseRunningBundles, parseUserApps, type SimulatorApp } from './simulator-apps.ts'
import { projectLiveSimulators } from './simulators.ts'

/**
 * Further devices are still named in the report, but their apps and logs are not read.
 */
const DEVICES_MAX = 3
const APPS_SHOWN = 8
const LOGS_MAX = 3
const BUDGET_MS = 6000
const LINE_MAX = 300
const PS_LIMITS = { timeoutMs: 4000, maxBytes: 4_000_000 }
/** It stands between the quotes of the log's predicate. */
const SAFE_PROCESS = /^[\w .-]+$/

interface DeveloperToolsDeps {
  os: Pick<OperatingSystem, 'name' | 'run' | 'homeFolder'>
  runSimctl: RunSimctl
  /** The dev servers that listen on this Mac. Rejects when they can't be read. */
  servers(): Promise<readonly { url: string; cwd: string; command: string }[]>
  now?(): number
  budgetMs?: number
}

interface Device extends LiveSimulator {
  /** Undefined when they could not be read. */
  apps?: SimulatorApp[]
  running?: Set<string>
}

/**
 * Rounds first, then shows at most two units: 3725 seconds give 62 minutes and 1 hour, so "1h 2m",
 * and 59.6 gives "1m 0s". Negative input becomes "0s".
 */
function spoken(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  const [minutes, hours] = [Math.floor(whole / 60), Math.floor(whole / 3600)]
  if (minutes === 0) return `${whole}s`
  return hours === 0 ? `${minutes}m ${whole % 60}s` : `${hours}h ${minutes % 60}m`
}

function deviceLine(device: Device): string {
  const { name, apps, running } = device
  const shown = apps?.slice(0, APPS_SHOWN).map((app) => `${app.name} (${app.bundleId})`)
  // Only the list of installed apps is cut: with 10 apps it ends in "and 2 more". The running apps
  // below are picked from the full list, so an app past the eighth can still be named there.
  const more = apps && apps.length > APPS_SHOWN ? `, and ${apps.length - APPS_SHOWN} more` : ''
  const installed =
    shown &&
    (shown.length > 0 ? ` User apps installed: ${shown.join(', ')}${more}.` : ' No user apps installed.')
  // Stays undefined when either list could not be read, which drops the sentence. An empty list
  // means both were read and nothing runs.
  const open = running && apps?.filter(({ bundleId }) => running.has(bundleId)).map((app) => app.name)
  const active =
    open &&
    (open.length > 0
      ? ` Running now: ${open.join(', ')} (which one is on screen is not known from here).`
      : ' None of them is running.')
  // The check on the length keeps "None of them is running" from following "No user apps
  // installed".
  return `Booted simulator: "${name}" (${runtimeName(device)}).${installed ?? ''}${apps?.length && active ? active : ''}`
}

function buildLogLines(log: BuildLog | null, project: string): string[] {
  if (!log) return ['Build logs: none written in the last 7 days (DerivedData, fastlane gym).']
  const { kind, path, endedAt, title, result, part, errors, warnings } = log
  const counts = `${countOf(log.errorCount, 'error line')}, ${countOf(log.warningCount, 'warning line')}`
  // Without this heading, a log of another project would pass for the one that was asked for.
  const heading =
    project && !log.isWanted
      ? `No build log is named after "${project}". Newest ${kind} of all`
      : `Newest ${kind}`
  return [
    `${heading}: Result: ${result || 'not stated in the log (it may still be running or was cut off)'}; ${counts}${part ? ` in the ${part} part of the log, which was read` : ''}. Last written ${new Date(endedAt).toISOString()}${title && `, "${oneLine(title, LINE_MAX)}"`}, in ${path}.`,
    ...(errors.length > 0 ? ['Errors, the first one first:', ...errors.map((line) => `- ${line}`)] : []),
    ...(warnings.length > 0 ? ['First warnings:', ...warnings.map((line) => `- ${line}`)] : []),
  ]
}

/**
 * Says what the simulators, builds and dev servers of this Mac do now. It only reads. `project` is the name of the
 * project whose build log is wanted first.
 */
export async function readDeveloperTools(
  { os, runSimctl, servers, now = Date.now, budgetMs = BUDGET_MS }: DeveloperToolsDeps,
  project = '',
): Promise<string> {
  if (os.name !== 'darwin') return 'The developer tools can be read on a Mac only.'

  async function readBuilds(): Promise<string[]> {
    // The "=" after each column name leaves out its header, so the output holds processes only.
    const { code, stdout } = await os.run('/bin/ps', ['-axo', 'etime=,args='], PS_LIMITS)
    // Throwing puts the build tools among the unread parts; parsing the output of a failed call
    // could wrongly report that none is running.
    if (code !== 0) throw new Error('ps failed')
    const builds = parseBuildProcesses(stdout).map(({ label, seconds }) => `${label} for ${spoken(seconds)}`)
    return [
      `Build tools running now: ${builds.join('; ') || 'none (no xcodebuild, fastlane or gradlew process)'}.`,
    ]
  }

  async function readDevices(): Promise<Device[]> {
    const devices = projectLiveSimulators(await runSimctl('list', 'devices', 'booted', '--json'))
    const detailed = devices.slice(0, DEVICES_MAX).map(async (device): Promise<Device> => {
      // Each simctl failure becomes undefined on its own, so a device keeps its line and whichever
      // list did arrive. Only a failure to list the devices rejects the whole read.
      const [apps, running] = await Promise.all([
        runSimctl('listapps', device.id).then(parseUserApps, () => undefined),
        runSimctl('spawn', device.id, 'launchctl', 'list').then(parseRunningBundles, () => undefined),
      ])
      return { ...device, ...(apps && { apps }), ...(running && { running }) }
    })
    return [...(await Promise.all(detailed)), ...devices.slice(DEVICES_MAX)]
  }
  // One shared promise: the device lines and the runtime logs both await it, so simctl is asked
  // once and both see the same devices.
  const devices = readDevices()

  async function runtimeLogs(): Promise<string[]> {
    const targets = (await devices).flatMap(({ id, name, apps = [], running }) =>
      apps
        .filter(({ bundleId, executable }) => running?.has(bundleId) && SAFE_PROCESS.test(executable))
        .map((app) => ({ id, device: name, app })),
    )
    // The limit spans all devices in list order, so three running apps on the first device leave
    // no logs for the second.
    const logs = targets.slice(0, LOGS_MAX).map(async ({ id, device, app }) => {
      // The name becomes part of a quoted predicate. The filter above lets no quote or backslash
      // through, so a name can't end the string early.
      const filter = ['--style', 'compact', '--predicate', `process == "${app.executable}"`]
      const text = await runSimctl('spawn', id, 'log', 'show', '--last', '2m', ...filter).catch(
        () => undefined,
      )
      const head = `${app.name} log on "${device}", last 2 minutes`
      if (text === undefined) return [`${head}: not read.`]
      const { lines, seen, errors } = pickLogLines(text)
      return lines.length === 0
        ? [`${head}: nothing.`]
        : [
            `${head} (${countOf(seen, 'line')}, ${countOf(errors, 'error')}):`,
            ...lines.map((line) => `- ${line}`),
          ]
    })
    return (await Promise.all(logs)).flat()
  }

  async function readBuildLog(): Promise<string[]> {
    const log = await newestBuildLog(os.homeFolder, [project], now())
    // An Xcode log without a result gets a second lookup by its path. Logs of other kinds keep
    // their empty result, which is later worded as not stated.
    const isUnstated = log?.kind === 'Xcode build log' && !log.result
    return buildLogLines(isUnstated ? { ...log, result: await recordedResult(os, log.path) } : log, project)
  }

  // Building this object starts the reads. The keys are the names shown for unread parts, and
  // their order is the order of the report.
  const reads: Record<string, Promise<string[]>> = {
    simulators: devices.then((rows) =>
      rows.length > 0 ? rows.map(deviceLine) : ['Booted simulators: none.'],
    ),
    'build tools': readBuilds(),
    'build logs': readBuildLog(),
    'runtime logs': runtimeLogs(),
    'dev servers': servers().then((rows) => [
      `Dev servers listening: ${rows.map(({ url, cwd, command }) => `${command} at ${url} in ${cwd}`).join(', ') || 'none'}.`,
    ]),
  }
  const names = Object.keys(reads)
  const parts = await Promise.all(
    Object.values(reads).map((read) => settledWithin(read, budgetMs, undefined)),
  )
  // Positions in `names` and `parts` match. An empty array is truthy, so runtime logs with no
  // running app count as read and simply add no line.
  const unread = names.filter((_name, at) => !parts[at])
  const lines = [
    ...parts.flatMap((part) => part ?? []),
    ...(unread.length > 0 ? [`Not read, so nothing is known about them: ${unread.join(', ')}.`] : []),
  ]
  return lines
    .map((line) => {
      // Redaction comes before the cut, because a secret cut in half might no longer match its
      // shape.
      const text = redactSecretShapes(line.replaceAll(os.homeFolder, '~'))
      // Lines of logs can be of any length. Jarn's own sentences stay whole.
      return oneLine(text, line.startsWith('- ') ? LINE_MAX : undefined)
    })
    .join('\n')
}
