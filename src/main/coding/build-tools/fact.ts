/*
 * Turns a snapshot of the developer tools into sentences and counts. devToolsLines words whatever
 * the snapshot holds at that moment, so it also works while reads are still pending; a field that
 * is undefined adds no line, and the pending names are listed last. devToolsFact puts an
 * instruction before those lines and caps the whole text, or returns an empty fact when nothing
 * was found. Names, paths and log lines go through one helper that redacts them and limits their
 * length.
 */
import type { DevToolsCounts } from '../../../shared/coding/dev-tools.ts'
import { redactSecretShapes } from '../../../shared/redaction/scrub/shapes.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { agoPhrase } from '../../projects/git/latest-commit-lines.ts'
import type { BuildLogSummary } from './build-log.ts'
import { type DevToolsSnapshot, MAX_DEVICES } from './gather.ts'

/**
 * Caps the whole fact, instruction included. The lines end with the dev servers and pending reads,
 * so those are the first to be lost in a long text.
 */
const MAX_FACT = 6000
const APPS_SHOWN = 8
const LINE_MAX = 300
const PATH_MAX = 200
const LOG_SOURCES: Record<BuildLogSummary['kind'], string> = {
  xcode: 'Xcode build log',
  gym: 'fastlane gym log',
  project: 'build output log',
}

/** "1h 2m" */
export function spoken(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  // Each number is the full duration in that unit, not a remainder; the remainders are taken
  // below. 93,784 seconds give 1563 minutes, 26 hours and 1 day, so "1d 2h".
  const [minutes, hours, days] = [60, 3600, 86_400].map((unit) => Math.floor(whole / unit)) as [
    number,
    number,
    number,
  ]
  if (minutes === 0) return `${whole}s`
  if (hours === 0) return `${minutes}m ${whole % 60}s`
  return days === 0 ? `${hours}h ${minutes % 60}m` : `${days}d ${hours % 24}h`
}

/** Says in sentences what a snapshot holds. `project` is the name of the project whose build log was wanted. */
export function devToolsLines(snapshot: DevToolsSnapshot, now: number, home: string, project = ''): string[] {
  const { devices, apps, running, buildTools, buildLog, logs, servers, pending } = snapshot
  // The order matters: the home folder is shortened and secrets are redacted on the full text, and
  // only then is it cut, since half a secret might escape the pattern.
  const cleanLine = (text: string, max = LINE_MAX) =>
    oneLine(redactSecretShapes(text.replaceAll(home, '~')), max)
  const rows = (lines: readonly string[]) => lines.map((line) => `- ${cleanLine(line)}`)

  function deviceLine({ udid, name, runtime, deviceType }: NonNullable<typeof devices>[number]): string {
    const about = [runtime, deviceType].filter(Boolean).join(', ')
    const line = `Booted simulator: "${cleanLine(name, 80)}"${about && ` (${about})`}.`
    const installed = apps.get(udid)
    // A missing entry means that the list was not read, so nothing is said about apps. An empty
    // list is a real finding and gets its own sentence.
    if (!installed) return line
    if (installed.length === 0) return `${line} No user apps installed.`
    const shown = installed
      .slice(0, APPS_SHOWN)
      .map((app) => `${cleanLine(app.name, 60)} (${cleanLine(app.bundleId, 80)})`)
    const more = installed.length > APPS_SHOWN ? `, and ${installed.length - APPS_SHOWN} more` : ''
    // Undefined when the running apps could not be read. The return below then leaves the sentence
    // out instead of claiming that none is running.
    const open = running.get(udid)
    const active = installed
      .filter(({ bundleId }) => open?.has(bundleId))
      .map((app) => cleanLine(app.name, 60))
    const runs =
      active.length > 0
        ? ` Running now: ${active.join(', ')} (which one is on screen is not known from here).`
        : ' None of them is running.'
    return `${line} User apps installed: ${shown.join(', ')}${more}.${open ? runs : ''}`
  }

  function buildLogLines(log: BuildLogSummary): string[] {
    const source = LOG_SOURCES[log.kind]
    // Applies only when a project was named and the log found isn't its own, so that the reader
    // doesn't take it for that project's build.
    const heading =
      project && !log.isWanted
        ? `No build log is named after "${project}". Newest ${source} of all`
        : `Newest ${source}`
    const written = `last written ${new Date(log.endedAt).toISOString()} (${agoPhrase(log.endedAt, now)})`
    const title = log.title && `, "${cleanLine(log.title, 160)}"`
    const result = log.result || 'not stated in the log (it may still be running or was cut off)'
    const part = log.part ? ` in the ${log.part} part of the log` : ''
    return [
      `${heading}: ${cleanLine(log.path, PATH_MAX)}, ${written}${title}. Result: ${result}; ${log.errorCount} error line(s), ${log.warningCount} warning line(s)${part}.`,
      ...(log.errors.length > 0 ? ['Errors:', ...rows(log.errors)] : []),
      ...(log.warnings.length > 0 ? ['First warnings:', ...rows(log.warnings)] : []),
    ]
  }

  function runtimeLogLines({ app, device, lines, seen, errors }: NonNullable<typeof logs>[number]): string[] {
    const head = `${cleanLine(app, 60)} log on "${cleanLine(device, 80)}"`
    // Undefined lines mean that the read failed; an empty array means that the log was read and
    // had no entries.
    if (!lines) return [`${head}: not read.`]
    if (lines.length === 0) return [`${head}: nothing in the last 2 minutes.`]
    return [
      `${head}, last 2 minutes, simulator local time (${seen} line(s), ${errors} error or fault line(s); newest ${lines.length}, oldest first):`,
      ...rows(lines),
    ]
  }

  // Stays undefined when the processes were not read, which differs from an empty list: the first
  // adds no line, the second says "none".
  const tools = buildTools?.map(({ label, seconds }) => `${label} for ${spoken(seconds)}`)
  const listeners = servers?.map(
    ({ command, port, project: name, status }) =>
      `${command} on port ${port}${name && ` (${cleanLine(name, 60)})`}${status ? ` [${status}]` : ''}`,
  )
  // With five booted devices four are listed, the fourth without app details, as those are read
  // for the first three. For the build log, null states that there is none, while undefined stays
  // silent. Pending names are sorted so that the text doesn't depend on the order in which reads
  // end.
  return [
    ...(devices?.slice(0, MAX_DEVICES + 1).map(deviceLine) ?? []),
    ...(devices?.length === 0 ? ['Booted simulators: none.'] : []),
    ...(tools
      ? [
          `Build tools running now: ${tools.join('; ') || 'none (no xcodebuild, fastlane or gradlew process)'}.`,
        ]
      : []),
    ...(buildLog ? buildLogLines(buildLog) : []),
    ...(buildLog === null
      ? ['Build logs: none written in the last 7 days (DerivedData, fastlane gym).']
      : []),
    ...(logs?.flatMap(runtimeLogLines) ?? []),
    ...(listeners ? [`Dev servers listening: ${listeners.join(', ') || 'none'}.`] : []),
    ...(pending.size > 0 ? [`Not read in time: ${[...pending].sort().join(', ')}.`] : []),
  ]
}

/**
 * Unread parts count as zero here, so `missed` is what tells "nothing there" from "not known".
 * `simulators` counts all the devices in the snapshot, also those that devToolsLines leaves out.
 */
export function countsOf(snapshot: DevToolsSnapshot): DevToolsCounts {
  const { devices = [], apps, buildTools = [], buildLog, logs = [], servers = [], pending } = snapshot
  return {
    simulators: devices.length,
    apps: [...apps.values()].flat().length,
    buildLogs: buildLog ? 1 : 0,
    buildTools: buildTools.length,
    logLines: logs.flatMap(({ lines = [] }) => lines).length,
    servers: servers.length,
    missed: pending.size,
  }
}

/** The facts that an answer about developer tools rests on. Empty when there is nothing to report. */
export function devToolsFact(
  snapshot: DevToolsSnapshot,
  now: number,
  home: string,
): { fact: string; counts: DevToolsCounts } {
  const counts = countsOf(snapshot)
  const { simulators, buildLogs, buildTools, servers, logLines } = counts
  // Pending reads don't make a fact by themselves: if nothing was found the text is empty, and the
  // caller can still see `missed` in the counts.
  if (simulators + buildLogs + buildTools + servers + logLines === 0) return { fact: '', counts }
  const text = [
    "[Observed dev tools] Read just now from this Mac's developer tools, read only (nothing was opened, built or changed). Answer from these facts; say what is not known instead of guessing.",
    ...devToolsLines(snapshot, now, home),
  ].join('\n')
  return { fact: ellipsize(text, MAX_FACT), counts }
}
