import { createReadStream } from 'node:fs'
import { open, readdir, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { createGunzip } from 'node:zlib'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { type LogSummary, summarizeActivityLog, summarizeTextLog } from './log-summary.ts'
import { type LogFile, newestFirst, projectLogs } from './project-logs.ts'
import { recordedResult } from './recorded-result.ts'

const BUILD_LOG_MAX_AGE_MS = 7 * 24 * 60 * 60_000
const PROJECTS_MAX = 80
const NAMES_MAX = 400
const TRIED_MAX = 4
const GYM_LOGS_MAX = 2
const MAX_ACTIVITY_LOG = 32 * 1024 * 1024
const MAX_TEXT_LOG_TAIL = 1024 * 1024
const PLUTIL_LIMITS = { timeoutMs: 800, maxBytes: 4096 }
/** Other programs of a project write logs too. */
const XCODEBUILD_MARK_RE = /\bxcodebuild\b|\*\* (?:BUILD|CLEAN|TEST|ARCHIVE|ANALYZE) [A-Z]+ \*\*/

export interface BuildLogSummary extends LogSummary, LogFile {
  kind: 'xcode' | 'gym' | 'project'
  /** It belongs to one of the wanted projects. */
  isWanted: boolean
  /** The part that was read, when that is not all of it. */
  part?: 'first' | 'last'
}

type Candidate = Pick<BuildLogSummary, 'path' | 'endedAt' | 'isWanted' | 'kind'>

interface BuildLogDeps {
  os: Pick<OperatingSystem, 'run' | 'homeFolder'>
  /** False for folders that the user has closed to Jarn, and for those that the system would ask the user about. */
  mayRead(folder: string): boolean
}

interface LogText {
  text: string
  isWhole: boolean
}

async function readGunzip(path: string): Promise<LogText> {
  const chunks: Buffer[] = []
  let bytes = 0
  const file = createReadStream(path)
  const stream = file.pipe(createGunzip())
  file.on('error', (error) => stream.destroy(error))
  try {
    for await (const chunk of stream) {
      chunks.push(chunk)
      bytes += chunk.length
      if (bytes >= MAX_ACTIVITY_LOG) break
    }
  } catch (error) {
    // A build that is running has not finished its file.
    if (bytes === 0) throw error
  } finally {
    file.destroy()
  }
  return { text: Buffer.concat(chunks).toString(), isWhole: bytes < MAX_ACTIVITY_LOG }
}

async function readTail(path: string): Promise<LogText> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const length = Math.min(size, MAX_TEXT_LOG_TAIL)
    const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length)
    return { text: buffer.toString(), isWhole: length === size }
  } finally {
    await file.close()
  }
}

async function newestFiles(folder: string, ending: string, limit: number): Promise<LogFile[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(ending))
  const files = names.slice(0, NAMES_MAX).map(async (name) => {
    const path = join(folder, name)
    const entry = await stat(path).catch(() => undefined)
    return entry?.isFile() ? [{ path, endedAt: entry.mtimeMs }] : []
  })
  return (await Promise.all(files)).flat().sort(newestFirst).slice(0, limit)
}

/** The logs in the project that a folder of Xcode's DerivedData was made for. */
async function logsOfWorkspace({ os, mayRead }: BuildLogDeps, derived: string, now: number) {
  const args = ['-extract', 'WorkspacePath', 'raw', '-o', '-', join(derived, 'info.plist')]
  const { code, stdout } = await os.run('/usr/bin/plutil', args, PLUTIL_LIMITS)
  const workspace = stdout.trim()
  const root = dirname(workspace)
  return code === 0 && /^\/.+$/.test(workspace) && mayRead(root) ? projectLogs(root, now) : []
}

async function candidates(
  deps: BuildLogDeps,
  wanted: ReadonlySet<string>,
  now: number,
): Promise<Candidate[]> {
  const { homeFolder } = deps.os
  const derivedData = join(homeFolder, 'Library/Developer/Xcode/DerivedData')
  const folders = (await readdir(derivedData).catch(() => []))
    .flatMap((name) => {
      const project = /^(.+)-[a-z]{20,}$/.exec(name)?.[1]
      return project ? [{ folder: join(derivedData, name), isWanted: wanted.has(project.toLowerCase()) }] : []
    })
    .sort((a, b) => Number(b.isWanted) - Number(a.isWanted))
    .slice(0, PROJECTS_MAX)

  const ofProjects = folders.map(async ({ folder, isWanted }) => {
    const [xcode, project] = await Promise.all([
      newestFiles(join(folder, 'Logs/Build'), '.xcactivitylog', 1),
      isWanted ? logsOfWorkspace(deps, folder, now).catch(() => []) : [],
    ])
    return [
      ...xcode.map((log) => ({ ...log, isWanted, kind: 'xcode' as const })),
      ...project.map((log) => ({ ...log, isWanted, kind: 'project' as const })),
    ]
  })
  const gym = await newestFiles(join(homeFolder, 'Library/Logs/gym'), '.log', GYM_LOGS_MAX)
  const ofGym = gym.map((log) => {
    const [name = ''] = basename(log.path, '.log').toLowerCase().split('-')
    return { ...log, isWanted: wanted.has(name), kind: 'gym' as const }
  })
  return [...(await Promise.all(ofProjects)).flat(), ...ofGym]
}

async function summarize(os: BuildLogDeps['os'], candidate: Candidate): Promise<BuildLogSummary | undefined> {
  const { path, kind } = candidate
  if (kind === 'xcode') {
    const { text, isWhole } = await readGunzip(path)
    const summary = summarizeActivityLog(text)
    const result = summary.result || (await recordedResult(os, path))
    return { ...candidate, ...summary, result, ...(!isWhole && { part: 'first' }) }
  }
  const { text, isWhole } = await readTail(path)
  if (kind === 'project' && !XCODEBUILD_MARK_RE.test(text)) return undefined
  return { ...candidate, ...summarizeTextLog(text), ...(!isWhole && { part: 'last' }) }
}

/** The newest build log of the last week, those of the wanted projects first. Null when there is none. */
export async function newestBuildLog(
  deps: BuildLogDeps,
  wantedNames: readonly string[],
  now: number,
): Promise<BuildLogSummary | null> {
  const wanted = new Set(wantedNames.map((name) => name.toLowerCase()).filter(Boolean))
  const recent = (await candidates(deps, wanted, now))
    .filter(({ endedAt }) => now - endedAt < BUILD_LOG_MAX_AGE_MS)
    .sort((a, b) => Number(b.isWanted) - Number(a.isWanted) || newestFirst(a, b))
  for (const candidate of recent.slice(0, TRIED_MAX)) {
    const summary = await summarize(deps.os, candidate).catch(() => undefined)
    if (summary) return summary
  }
  return null
}
