import {
  closeSync,
  fstatSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
  write,
  writeSync,
} from 'node:fs'
import { dirname } from 'node:path'
import { errorCode, isDiskFullError } from '../storage/disk-full.ts'
import { reportPersistence } from '../storage/persistence-events.ts'

const MEGABYTE = 1024 * 1024
const LOG_MAX_BYTES = 10 * MEGABYTE
const LOG_KEEP_ROTATED = 3
/** The backlog's limit while writes fail. Beyond it the oldest lines are dropped. */
const LOG_BACKLOG_MAX_LINES = 5000
const LOG_BACKLOG_MAX_BYTES = MEGABYTE
/** Enough for the whole backlog and the line that announces it. */
const BATCH_LINES = LOG_BACKLOG_MAX_LINES + 1
const REOPEN_AFTER_MS = 5000
/** How long the flush at exit waits for a write in progress. */
const LAST_WRITE_WAIT_MS = 250

const rotatedPath = (path: string, number: number) => path.replace(/(\.\w+)?$/, `.${number}$1`)

function renameIfThere(from: string, to: string): void {
  try {
    renameSync(from, to)
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
  }
}

/** "a.log" becomes "a.1.log", that one "a.2.log" and so on; the last one is deleted. */
function rollFiles(path: string): void {
  for (let number = LOG_KEEP_ROTATED; number > 1; number--) {
    renameIfThere(rotatedPath(path, number - 1), rotatedPath(path, number))
  }
  renameIfThere(path, rotatedPath(path, 1))
}

function closeQuietly(file: number): void {
  try {
    closeSync(file)
  } catch {
    // Nothing more can be written to it either way.
  }
}

/** Formats one log line. Line breaks in the text are replaced. */
export function formatLine(at: number, source: string, level: string, text: string): string {
  return `${new Date(at).toISOString()} [${source}] ${level}: ${text.replace(/[\r\n]+[ \t]*/g, ' | ')}\n`
}

export interface LogFileOptions {
  path: string
  /** Reports the log's own failures, which can't go into the log. */
  complain: (line: string) => void
  maxBytes?: number
  now?: () => number
  write?: typeof write
}

/**
 * The live log file and its rotated ones. Lines are written in call order without blocking the caller. Each
 * is held until it is written, so a full disk only delays them.
 */
export class LogFile {
  readonly path: string
  /** The log message when the file was rotated at start-up. */
  readonly rotatedAtStart: string | undefined
  readonly #complain: (line: string) => void
  readonly #maxBytes: number
  readonly #now: () => number
  readonly #write: typeof write
  readonly #held: Buffer[] = []
  /**
   * The write in progress: the first lines of `#held`. The file then ends at `end`, including other threads'
   * lines.
   */
  #batch: { data: Buffer; end: number } | undefined
  #file: number | undefined
  #size = 0
  #retryAfter = 0
  #outage: { since: number; code: string; dropped: number } | undefined
  /** The held line that announces the end of the outage. It is removed if the next write fails. */
  #resumed: Buffer | undefined
  /** The file ends within a line. */
  #torn = false

  constructor({
    path,
    complain,
    maxBytes = LOG_MAX_BYTES,
    now = Date.now,
    write: put = write,
  }: LogFileOptions) {
    this.path = path
    this.#complain = complain
    this.#maxBytes = maxBytes
    this.#now = now
    this.#write = put
    const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
    if (size >= maxBytes) this.rotatedAtStart = this.#roll(`at startup (${Math.round(size / MEGABYTE)}MB)`)
    this.#open()
  }

  /** Takes a whole line with its line feed. */
  append(line: string): void {
    if (this.#file === undefined && this.#now() >= this.#retryAfter) this.#open()
    this.#held.push(Buffer.from(line))
    if (this.#file === undefined) this.#dropOldest()
    else this.#writeNext()
  }

  /** Writes all held lines synchronously, for process exit. */
  flush(): void {
    const last = this.#batch
    this.#batch = undefined
    if (this.#file === undefined) this.#open()
    if (this.#file === undefined) return
    try {
      if (last) {
        // A thread of the pool is writing the batch, and continues while this one waits.
        const deadline = performance.now() + LAST_WRITE_WAIT_MS
        while (fstatSync(this.#file).size < last.end && performance.now() < deadline);
        if (fstatSync(this.#file).size >= last.end) this.#settle(last.data.length)
      }
      const rest = Buffer.concat(this.#held)
      for (let done = 0; done < rest.length; ) done += writeSync(this.#file, rest, done)
      this.#settle(rest.length)
      this.#recover()
    } catch (error) {
      this.#fail(error, 'unknown')
    }
  }

  /** Deletes all lines, also those of the rotated files. */
  erase(): void {
    for (let number = 1; number <= LOG_KEEP_ROTATED; number++)
      rmSync(rotatedPath(this.path, number), { force: true })
    this.flush()
    if (this.#file === undefined) return
    ftruncateSync(this.#file)
    this.#size = 0
  }

  #open(): void {
    try {
      mkdirSync(dirname(this.path), { recursive: true, mode: 0o700 })
      this.#file = openSync(this.path, 'a', 0o600)
      this.#size = fstatSync(this.#file).size
    } catch (error) {
      this.#fail(error, 'open')
      return
    }
    if (!this.#outage) return
    const { since, code, dropped } = this.#outage
    const seconds = Math.floor((this.#now() - since) / 1000)
    const lost = dropped > 0 ? `, ${dropped} older line(s) were dropped` : ''
    this.#resumed = this.#announce(
      `[jarn-logger] log writes resumed after ${seconds}s (${code}); ${this.#held.length} held line(s) follow${lost}`,
    )
  }

  /** Inserts one of the logger's own lines before the held ones. */
  #announce(text: string): Buffer {
    const line = Buffer.from(`${this.#torn ? '\n' : ''}${formatLine(this.#now(), 'main', 'info', text)}`)
    this.#held.unshift(line)
    return line
  }

  #writeNext(): void {
    if (this.#batch || this.#file === undefined || this.#held.length === 0) return
    const data = Buffer.concat(this.#held.slice(0, BATCH_LINES))
    try {
      this.#batch = { data, end: fstatSync(this.#file).size + data.length }
    } catch (error) {
      this.#fail(error, 'unknown')
      return
    }
    this.#writeFrom(this.#file, data, 0)
  }

  #writeFrom(file: number, data: Buffer, start: number): void {
    this.#write(file, data, start, data.length - start, null, (error, count) => {
      if (this.#batch?.data !== data) return
      const done = start + (error ? 0 : count)
      if (!error && done < data.length) return this.#writeFrom(file, data, done)
      this.#batch = undefined
      this.#settle(done)
      if (error) return this.#fail(error, 'unknown')
      this.#recover()
      if (this.#size >= this.#maxBytes) this.#rotate(file)
      this.#writeNext()
    })
  }

  /** Marks this many bytes of the held lines as written. */
  #settle(bytes: number): void {
    let lines = 0
    let rest = bytes
    while (lines < this.#held.length && rest >= this.#held[lines]!.length) rest -= this.#held[lines++]!.length
    this.#held.splice(0, lines)
    this.#size += bytes
    if (bytes > 0) this.#torn = rest > 0
  }

  #recover(): void {
    if (!this.#outage) return
    this.#outage = undefined
    this.#resumed = undefined
    reportPersistence({ store: 'log', ok: true, diskFull: false, path: this.path })
  }

  #fail(error: unknown, unnamed: string): void {
    const code = errorCode(error)
    if (this.#file !== undefined) closeQuietly(this.#file)
    this.#file = undefined
    this.#retryAfter = this.#now() + REOPEN_AFTER_MS
    this.#outage ??= { since: this.#now(), code: code ?? unnamed, dropped: 0 }
    if (this.#resumed && this.#held[0] === this.#resumed) this.#held.shift()
    this.#resumed = undefined
    this.#dropOldest()
    const diskFull = isDiskFullError(error)
    reportPersistence({ store: 'log', ok: false, diskFull, ...(code && { code }), path: this.path })
    this.#complain(`[jarn-logger] write failed (${code ?? 'unknown'}); retrying on a later log line`)
  }

  #dropOldest(): void {
    let first = this.#held.length
    let bytes = 0
    while (first > 0 && this.#held.length - first < LOG_BACKLOG_MAX_LINES) {
      bytes += this.#held[first - 1]!.length
      if (bytes > LOG_BACKLOG_MAX_BYTES) break
      first--
    }
    this.#held.splice(0, first)
    if (this.#outage) this.#outage.dropped += first
  }

  #rotate(file: number): void {
    closeQuietly(file)
    this.#file = undefined
    const outcome = this.#roll('(size)')
    this.#open()
    // If rotation failed, it is retried after another `maxBytes`, not at every line.
    this.#size = 0
    this.#announce(outcome)
  }

  #roll(when: string): string {
    try {
      rollFiles(this.path)
    } catch (error) {
      return `[jarn-logger] the log could not be rotated (${errorCode(error) ?? error})`
    }
    const cap = Math.round(this.#maxBytes / MEGABYTE)
    return `[jarn-desktop] log rotated ${when} — cap ${cap}MB, keeping ${LOG_KEEP_ROTATED} rotated file(s)`
  }
}
