import { join } from 'node:path'
import { inspect } from 'node:util'
import type { AppWindow } from '../../platform/windows.ts'
import { errorCode } from '../storage/disk-full.ts'
import { reportPersistence } from '../storage/persistence-events.ts'
import { LogFile } from './log-file.ts'
import { createLogWriter } from './log-writer.ts'
import { classifyRejection, rejectionHead } from './rejections.ts'

interface FileLoggingDeps {
  /** The platform's folder for this application's logs. */
  folder: string
  version: string
  scrubDiagLine: (message: string) => string | undefined
  logAppLaunch: () => void
  pruneDiagBundles: () => void
}

/** Available before the log is open, because a launch that exits at once prints it too. */
export function logPathIn(folder: string): string {
  return join(folder, 'jarn-desktop.log')
}

const CONSOLE_LEVELS = ['log', 'info', 'warn', 'error'] as const

let file: LogFile | undefined
let writeLine: ReturnType<typeof createLogWriter> | undefined
let exiting = false

/** The original console, which is not mirrored into the log. */
const complain = console.error.bind(console)

const seenRejections = new Set<string>()

const CAUSES_MAX = 4

function fmt(part: unknown, depth = 0): string {
  if (part instanceof Error) return errorText(part, depth)
  return typeof part === 'string' ? part : inspect(part, { depth: 4, breakLength: Number.POSITIVE_INFINITY })
}

/**
 * An error's other fields are left out. Those of a failed tool are its arguments and its output, which hold what the
 * user types and reads.
 */
function errorText(error: Error, depth: number): string {
  const { name, message, stack = '', cause } = error
  const code = errorCode(error)
  const text = `${stack.includes(message) ? stack : `${name}: ${message}\n${stack}`}${code ? ` (${code})` : ''}`
  const causes = [cause ?? [], error instanceof AggregateError ? error.errors : []].flat()
  if (depth >= CAUSES_MAX) return text
  return [text, ...causes.map((each) => `cause: ${fmt(each, depth + 1)}`)].join('\n')
}

function write(source: string, level: string, message: string): void {
  try {
    writeLine?.(source, level, message)
    if (exiting) flushLog()
  } catch (error) {
    complain('[jarn-logger] a line could not be logged:', error)
  }
}

/** Opens the log file and mirrors the console into it. Without a file, the console is all there is. */
export function initFileLogging(deps: FileLoggingDeps): void {
  // A closed pipe or a full disk behind the console would throw for every line, including the one that
  // reports it.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  process.on('uncaughtException', (error) => console.error(`uncaughtException: ${fmt(error)}`))
  process.on('unhandledRejection', handleUnhandledRejection)
  process.on('exit', () => {
    exiting = true
    flushLog()
  })
  try {
    file = new LogFile({ path: logPathIn(deps.folder), complain })
    writeLine = createLogWriter({ file, scrubDiagLine: deps.scrubDiagLine })
    write('main', 'info', `=== jarn-desktop started (v${deps.version}) ===`)
    if (file.rotatedAtStart) write('main', 'info', file.rotatedAtStart)
    for (const level of CONSOLE_LEVELS) {
      const print = console[level].bind(console)
      console[level] = (...parts: unknown[]) => {
        print(...parts)
        write('main', level, parts.map((part) => fmt(part)).join(' '))
      }
    }
    deps.logAppLaunch()
    deps.pruneDiagBundles()
  } catch (error) {
    complain('[jarn-logger] the log did not start:', error)
  }
}

/** Logs the first occurrence of an unhandled rejection. */
function handleUnhandledRejection(reason: unknown): void {
  const kind = classifyRejection(reason)
  const signature = `${kind}|${rejectionHead(reason).slice(0, 200)}`
  if (seenRejections.has(signature)) return
  seenRejections.add(signature)
  console[kind === 'network' ? 'warn' : 'error'](`unhandledRejection class=${kind}: ${fmt(reason)}`)
  if (kind === 'disk-full') {
    reportPersistence({ store: 'main-process', ok: false, diskFull: true, code: 'ENOSPC' })
  }
}

/** Mirrors the console of a window's page into the log. */
export function attachRendererLogging({ page }: Pick<AppWindow, 'page'>, name: string): void {
  try {
    page.on('console', ({ level, message, line, source }) =>
      write(`renderer:${name}`, level, `${message} (${source}:${line})`),
    )
  } catch (error) {
    complain(`[jarn-logger] the console of ${name} is not logged:`, error)
  }
}

/** Writes all logged lines to disk synchronously. Runs automatically when the process exits. */
function flushLog(): void {
  file?.flush()
}

/** Deletes the log, which quotes what was said. */
export function eraseLog(): void {
  file?.erase()
}

/** The live file; undefined while there is none. */
export function getLogPath(): string | undefined {
  return file?.path
}

export function describeProcessAge(): string {
  const seconds = Math.floor(process.uptime())
  const minutes = Math.floor(seconds / 60)
  const started = new Date(Date.now() - seconds * 1000).toISOString()
  const up = `${Math.floor(minutes / 60)}h${String(minutes % 60).padStart(2, '0')}m`
  return `pid ${process.pid}, started ${started} (up ${up})`
}
