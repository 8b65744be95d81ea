import { createReadStream } from 'node:fs'
import { open, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { createGunzip } from 'node:zlib'

const MAX_AGE_MS = 7 * 24 * 60 * 60_000
const PROJECTS_MAX = 80
const TRIED_MAX = 4
const ACTIVITY_MAX_BYTES = 32 * 1024 * 1024
const TEXT_MAX_BYTES = 1024 * 1024
const ERRORS_MAX = 6
const WARNINGS_MAX = 3

const ERROR = /(?:^|[\s:])(?:fatal )?error: |^error[: ]|❌|\*\* \w+ FAILED \*\*|^ld: (?!warning)/i
const WARNING = /(?:^|[\s:])warning: /i
const ACTIVITY_RESULT =
  /^(?:Build|Clean|Test|Archive|Analyze) (?:succeeded|failed|cancell?ed|stopped|interrupted)$/i
const TEXT_RESULT = /\*\* ((?:BUILD|CLEAN|TEST|ARCHIVE|ANALYZE) (?:SUCCEEDED|FAILED|INTERRUPTED)) \*\*/g
const TITLE = /^Building (?:project|workspace) .+ with scheme .+/

export interface BuildLog {
  path: string
  /** When the log was last written. */
  endedAt: number
  kind: 'Xcode build log' | 'fastlane gym log'
  /** It belongs to one of the wanted projects. */
  isWanted: boolean
  /** The part that was read, when that is not all of it. */
  part?: 'first' | 'last'
  title: string
  /** Empty when the log doesn't state it. */
  result: string
  errors: string[]
  errorCount: number
  warnings: string[]
  warningCount: number
}

type Summary = Omit<BuildLog, 'path' | 'endedAt' | 'kind' | 'isWanted' | 'part'>

function diagnosticsOf(lines: readonly string[]) {
  const errors = new Set<string>()
  const warnings = new Set<string>()
  for (const line of lines)
    if (ERROR.test(line)) errors.add(line.trim())
    else if (WARNING.test(line)) warnings.add(line.trim())
  return {
    ...{ errors: [...errors].slice(0, ERRORS_MAX), errorCount: errors.size },
    ...{ warnings: [...warnings].slice(0, WARNINGS_MAX), warningCount: warnings.size },
  }
}

/** The texts in Xcode's log, each of which follows its length, counted in UTF-16 units. */
function* textsOf(log: string): Generator<string> {
  const length = /(\d{1,9})"/g
  for (let found = length.exec(log); found; found = length.exec(log)) {
    const end = length.lastIndex + Number(found[1])
    if (end > log.length || Number(found[1]) === 0) continue
    yield log.slice(length.lastIndex, end)
    length.lastIndex = end
  }
}

export function summarizeActivityLog(log: string): Summary {
  const texts = [...textsOf(log)]
  return {
    title: texts.find((text) => TITLE.test(text)) ?? '',
    result: texts.findLast((text) => ACTIVITY_RESULT.test(text)) ?? '',
    ...diagnosticsOf(texts.flatMap((text) => text.split(/[\r\n]+/))),
  }
}

function summarizeTextLog(log: string): Summary {
  const lines = log.split(/[\r\n]+/)
  return {
    title: lines.find((line) => TITLE.test(line)) ?? '',
    result: [...log.matchAll(TEXT_RESULT)].at(-1)?.[1]?.toLowerCase() ?? '',
    ...diagnosticsOf(lines),
  }
}

async function unpacked(path: string): Promise<{ text: string; isWhole: boolean }> {
  const chunks: Buffer[] = []
  let bytes = 0
  const file = createReadStream(path)
  const stream = file.pipe(createGunzip())
  file.on('error', (error) => stream.destroy(error))
  try {
    for await (const chunk of stream) {
      chunks.push(chunk)
      bytes += chunk.length
      if (bytes >= ACTIVITY_MAX_BYTES) break
    }
  } catch (error) {
    // A build that is running has not finished its file.
    if (bytes === 0) throw error
  } finally {
    file.destroy()
  }
  return { text: Buffer.concat(chunks).toString(), isWhole: bytes < ACTIVITY_MAX_BYTES }
}

async function endOf(path: string): Promise<{ text: string; isWhole: boolean }> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const length = Math.min(size, TEXT_MAX_BYTES)
    const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length)
    return { text: buffer.toString(), isWhole: length === size }
  } finally {
    await file.close()
  }
}

interface Candidate {
  path: string
  endedAt: number
  isWanted: boolean
  kind: BuildLog['kind']
}

async function newestIn(
  folder: string,
  ending: string,
): Promise<{ path: string; endedAt: number } | undefined> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(ending))
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name)
      const endedAt = await stat(path).then(
        ({ mtimeMs }) => mtimeMs,
        () => 0,
      )
      return { path, endedAt }
    }),
  )
  return files.sort((a, b) => b.endedAt - a.endedAt)[0]
}

async function candidates(home: string, wanted: ReadonlySet<string>): Promise<Candidate[]> {
  const derived = join(home, 'Library/Developer/Xcode/DerivedData')
  const folders = (await readdir(derived).catch(() => []))
    .flatMap((name) => {
      const project = /^(.+)-[a-z]{20,}$/.exec(name)?.[1]
      return project ? [{ name, isWanted: wanted.has(project.toLowerCase()) }] : []
    })
    .sort((a, b) => Number(b.isWanted) - Number(a.isWanted))
    .slice(0, PROJECTS_MAX)
  const xcode = folders.map(async ({ name, isWanted }) => {
    const log = await newestIn(join(derived, name, 'Logs/Build'), '.xcactivitylog')
    return log && { ...log, isWanted, kind: 'Xcode build log' as const }
  })
  const gym = newestIn(join(home, 'Library/Logs/gym'), '.log').then((log) => {
    const name = /([^/]+?)(?:-[^/]*)?\.log$/.exec(log?.path ?? '')?.[1] ?? ''
    return log && { ...log, isWanted: wanted.has(name.toLowerCase()), kind: 'fastlane gym log' as const }
  })
  return (await Promise.all([...xcode, gym])).flatMap((found) => found ?? [])
}

/** The newest build log of the last week, those of the wanted projects first. Null when there is none. */
export async function newestBuildLog(
  home: string,
  wantedNames: readonly string[],
  now: number,
): Promise<BuildLog | null> {
  const wanted = new Set(wantedNames.map((name) => name.toLowerCase()))
  const recent = (await candidates(home, wanted))
    .filter(({ endedAt }) => now - endedAt < MAX_AGE_MS)
    .sort((a, b) => Number(b.isWanted) - Number(a.isWanted) || b.endedAt - a.endedAt)
  for (const { path, endedAt, kind, isWanted } of recent.slice(0, TRIED_MAX)) {
    const isXcode = kind === 'Xcode build log'
    const log = await (isXcode ? unpacked : endOf)(path).catch(() => undefined)
    if (!log) continue
    const summary = isXcode ? summarizeActivityLog(log.text) : summarizeTextLog(log.text)
    return {
      path,
      endedAt,
      kind,
      isWanted,
      ...summary,
      ...(!log.isWhole && { part: isXcode ? 'first' : 'last' }),
    }
  }
  return null
}
