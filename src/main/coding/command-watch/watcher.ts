import type { TerminalWatchRecord } from '../../../shared/coding/terminal-watch.ts'
import { type OperationOutcome, type OperationReport, operationId } from '../../../shared/daily/operations.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { runSteps } from '../../../shared/util/run-steps.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { capitalised } from '../../../shared/util/words.ts'
import { ttyHostOf } from '../../desktop/terminals/tabs/tty-io.ts'
import { isOpenEnded, jobOfCommand } from './command-kind.ts'
import { outputOf } from './command-output.ts'
import { type Counts, finishLine } from './finish-line.ts'
import { verdictOf } from './verdict.ts'

const WATCH_MAX_MS = 2 * 60 * 60_000
const MAX_WATCHES = 24
/** Longer than a meeting can hold a line back. */
const FINISHED_KEEP_MS = 2 * 60 * 60_000
const MEETING_RECHECK_MS = 30_000
const MEETING_HOLD_MAX_MS = 90 * 60_000
/** A page that takes a line acknowledges it at once. */
const ANNOUNCE_EXPIRY_MS = 3 * 60_000
const POLL_MS = 4000
const LATE_POLL_MS = 15_000
const LATE_AFTER_MS = 10 * 60_000
/** A single failed read of the processes doesn't mean that the terminal is closed. */
const UNKNOWN_READS = 3
/** A test runner has ended its run, but not its process. */
const STAYS_OPEN =
  /\b(?:waiting|watching) for file changes\b|\bWatch Usage\b|\bServing HTML report at\b|\bJest did not exit\b/i
/** What the terminal shows for Ctrl+C. */
const INTERRUPTED = /\^C\s*$/m
const END_CHARS = 300

export interface StartedCommand {
  /** The terminal that runs it. */
  tty: string
  app: string
  command: string
  /** The name of the folder that it runs in; empty when it is unknown. */
  project: string
  startedAt: number
}

export interface TerminalReads {
  text(tty: string, app: string): Promise<string | null>
  state(tty: string): Promise<'idle' | 'busy' | 'unknown'>
  /** The process id of the tab's first shell, where it can be read. */
  shell?(tty: string): Promise<number | undefined>
  /** The exit code of the last command, where the terminal records it. */
  exitCode?(tty: string): Promise<number | null>
}

export interface CommandWatcherDeps {
  terminals: TerminalReads
  inMeeting(): Promise<boolean>
  operations: {
    publish(report: OperationReport): OperationOutcome | null
    deliver(ids: readonly string[], state: 'away'): unknown
  }
  onChange(records: TerminalWatchRecord[]): void
}

const endOf = (text: string) => text.trimEnd().slice(-END_CHARS)

interface Watch extends StartedCommand {
  record: TerminalWatchRecord
  job: string
  endedAt: number
  unknownReads: number
  shell?: number
  timer?: NodeJS.Timeout
}

export type CommandWatcher = ReturnType<typeof createCommandWatcher>

/** Follows the commands that Jarn started in the user's terminals, and reports how each ended. */
export function createCommandWatcher({ terminals, inMeeting, operations, onChange }: CommandWatcherDeps) {
  const watches = new Map<string, Watch>()
  let started = 0

  const log = ({ record }: Watch, text: string) => console.log(`[jarn-termwatch] ${record.id} ${text}`)
  const list = () => [...watches.values()].map(({ record }) => ({ ...record }))
  const emit = () => runSteps('a change of the watched commands', () => onChange(list()))

  function later(watch: Watch, ms: number, step: () => unknown): void {
    clearTimeout(watch.timer)
    watch.timer = setTimeout(() => runSteps('a watched command', step), ms)
    unrefTimer(watch.timer)
  }

  function publish({ record, job }: Watch): OperationOutcome | null {
    const { id, status, line, where } = record
    const isUnsure = status === 'uncertain' || status === 'timeout'
    const report: OperationReport = {
      id: operationId('terminal', id),
      kind: 'terminal-command',
      status: status === 'gone' ? 'canceled' : isUnsure ? 'completed' : status,
      title: capitalised(job),
      label: where,
      voice: 'external',
      ...(status === 'gone' && { announce: false }),
      ...(line && { result: line, spoken: line }),
      ...(status === 'failed' && { error: line }),
      ...(isUnsure && { check: true }),
    }
    return attempt(() => operations.publish(report)) ?? null
  }

  /** Offers the line to the page, after the meeting if the user is in one. */
  async function release(watch: Watch, outcome: OperationOutcome | null): Promise<void> {
    const isHeld = Date.now() - watch.endedAt < MEETING_HOLD_MAX_MS && (await inMeeting().catch(() => false))
    if (!watches.has(watch.record.id)) return
    if (isHeld) {
      later(watch, MEETING_RECHECK_MS, () => release(watch, outcome))
      return
    }
    watch.record.announce = true
    if (outcome) later(watch, ANNOUNCE_EXPIRY_MS, () => operations.deliver([outcome.id], 'away'))
    emit()
  }

  function settle(
    watch: Watch,
    status: Exclude<TerminalWatchRecord['status'], 'running'>,
    counts: Counts = { failed: 0, passed: 0, errors: 0 },
  ): void {
    const { record, job } = watch
    clearTimeout(watch.timer)
    watch.endedAt = Date.now()
    record.status = status
    record.line = finishLine(job, status, counts)
    log(watch, `${status} after ${Math.round((watch.endedAt - watch.startedAt) / 1000)}s`)
    const outcome = publish(watch)
    emit()
    if (record.line) void release(watch, outcome)
  }

  async function poll(watch: Watch): Promise<void> {
    const { tty, app, command, record } = watch
    // In this order, so that the text of an idle terminal is complete.
    const state = await terminals.state(tty).catch(() => 'unknown' as const)
    const shell = await terminals.shell?.(tty).catch(() => undefined)
    const text = await terminals.text(tty, app).catch(() => null)
    const exitCode = state === 'idle' ? await terminals.exitCode?.(tty).catch(() => null) : null
    if (record.status !== 'running' || !watches.has(record.id)) return
    watch.unknownReads = state === 'unknown' ? watch.unknownReads + 1 : 0
    if (watch.unknownReads >= UNKNOWN_READS) return settle(watch, 'gone')
    // A new tab can get the tty of a closed one.
    watch.shell ??= shell
    if (shell !== watch.shell && shell !== undefined) return settle(watch, 'gone')

    const output = text === null ? null : outputOf(text, command)
    // iTerm2 returns the visible lines only, which a long run fills.
    const shown = output?.text ?? (ttyHostOf(app) === 'iterm' && text ? text : '')
    const hasEnded = state === 'idle' || output?.hasPrompt || STAYS_OPEN.test(endOf(shown))
    const age = Date.now() - watch.startedAt
    if (!hasEnded) {
      if (age >= WATCH_MAX_MS) return settle(watch, 'timeout')
      return later(watch, age < LATE_AFTER_MS ? POLL_MS : LATE_POLL_MS, () => poll(watch))
    }
    if (INTERRUPTED.test(endOf(shown))) return settle(watch, 'gone')
    const verdict = verdictOf(shown)
    const hasFailed = typeof exitCode === 'number' ? exitCode !== 0 : verdict.result === 'failure'
    const hasWorked = exitCode === 0 || verdict.result === 'success'
    settle(watch, hasFailed ? 'failed' : hasWorked ? 'completed' : 'uncertain', verdict)
  }

  function drop(watch: Watch): void {
    clearTimeout(watch.timer)
    watches.delete(watch.record.id)
  }

  function trim(): void {
    const finished = [...watches.values()].filter(({ record }) => record.status !== 'running')
    const excess = watches.size - MAX_WATCHES
    for (const [index, watch] of finished.entries())
      if (index < excess || Date.now() - watch.endedAt >= FINISHED_KEEP_MS) drop(watch)
  }

  return {
    list,

    /** Follows a command that is running, or has just ended, unless it runs until someone closes it. */
    watch(given: StartedCommand): void {
      const command = given.command.replace(/\s+/g, ' ').trim()
      if (!command || isOpenEnded(command)) return
      // A shell runs one command at a time.
      for (const earlier of watches.values())
        if (earlier.tty === given.tty && earlier.record.status === 'running') settle(earlier, 'gone')
      const id = `tw-${Date.now().toString(36)}-${(++started).toString(36)}`
      const record: TerminalWatchRecord = {
        id,
        status: 'running',
        line: '',
        announce: false,
        where: given.project || given.app,
      }
      const watch: Watch = {
        ...given,
        command,
        record,
        job: jobOfCommand(command),
        endedAt: 0,
        unknownReads: 0,
      }
      watches.set(id, watch)
      trim()
      log(watch, `watching ${watch.job} in ${record.where}`)
      publish(watch)
      emit()
      void poll(watch)
    },

    /** The page has said the line, or keeps it for later. Returns false when it was not offered. */
    acknowledge(id: string): boolean {
      const watch = watches.get(id)
      if (!watch?.record.announce) return false
      clearTimeout(watch.timer)
      watch.record.announce = false
      emit()
      return true
    },

    /** Forgets every command. */
    clear(): void {
      for (const watch of watches.values()) {
        if (watch.record.status === 'running') settle(watch, 'gone')
        drop(watch)
      }
      emit()
    },
  }
}
