import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { SystemName } from '../../platform/operating-system.ts'
import { asObject, type JsonObject, numberOr, textOr } from '../../shared/util/json.ts'
import { removeQuietly, writeFileAtomicSync } from '../storage/atomic-files.ts'
import { errorCode } from '../storage/disk-full.ts'

/** The ways in which Jarn exits deliberately. */
const QUIT_PATHS = [
  'menu_quit',
  'tray_quit',
  'windows_closed',
  'setup_closed',
  'relaunch',
  'session_end',
  'update_install',
  'other',
] as const
export type QuitPath = (typeof QUIT_PATHS)[number]

const EXIT_STATES = ['running', 'quit_requested', 'session_ending'] as const
type ExitState = (typeof EXIT_STATES)[number]

/** The file that a running process keeps on disk, so that the next launch can tell how it ended. Times are in ms. */
export interface ExitMarker {
  pid: number
  startedAt: number
  /** When the process was last known to be alive. */
  seenAt: number
  hadTask: boolean
  active: boolean
  /** When the island became active with a task; 0 while it is not. */
  taskStartedAt: number
  state: ExitState
  version: string
}

interface CleanExitNote {
  startedAt: number
  closedAt: number
  quitPath: QuitPath
}

interface ExitMarkersDeps {
  folder: string
  version: string
  pid?: number
  isAlive?: (pid: number) => boolean
  now?: () => number
}

interface SessionWindow {
  on(event: 'query-session-end' | 'session-end', listener: () => void): unknown
}

const MARKER_ALIVE_MS = 15_000
const MARKER_STALE_MS = 60_000
const MAX_CLEAN_EXITS = 4
const MARKER_FILE = /^running-\d+\.json$/
const CLEAN_EXIT_FILE = /^clean-exit-\d+\.json$/

export function isProcessAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return errorCode(error) === 'EPERM'
  }
}

function oneOf<T extends string>(list: readonly T[], value: unknown, otherwise: T): T {
  return list.find((known) => known === value) ?? otherwise
}

/** The file's record; undefined when it does not hold one. */
function readRecord(path: string): JsonObject | undefined {
  try {
    return asObject(JSON.parse(readFileSync(path, 'utf8'))) ?? undefined
  } catch {
    return undefined
  }
}

export type ExitMarkers = ReturnType<typeof createExitMarkers>

/** File errors are ignored: a missing marker only reduces what the next launch can report. */
export function createExitMarkers({
  folder,
  version,
  pid = process.pid,
  isAlive = isProcessAlive,
  now = Date.now,
}: ExitMarkersDeps) {
  const markerPath = join(folder, `running-${pid}.json`)
  const notePath = join(folder, `clean-exit-${pid}.json`)
  let marker: ExitMarker | undefined
  let closed: ExitMarker | undefined
  let cutOffTask = false
  let timer: NodeJS.Timeout | undefined

  function filesLike(pattern: RegExp): string[] {
    if (!existsSync(folder)) return []
    return readdirSync(folder)
      .filter((name) => pattern.test(name))
      .map((name) => join(folder, name))
  }

  function write(): void {
    try {
      writeFileAtomicSync(markerPath, JSON.stringify(marker), { flush: false })
    } catch {}
  }

  function start(next: ExitMarker): void {
    marker = next
    write()
    timer ??= setInterval(() => {
      if (!marker) return
      marker.seenAt = now()
      write()
    }, MARKER_ALIVE_MS).unref()
  }

  /** Returns the newest marker of a dead process, and deletes all such markers. */
  function takeUnclean(): ExitMarker | undefined {
    let previous: ExitMarker | undefined
    try {
      for (const path of filesLike(MARKER_FILE)) {
        const found = readRecord(path)
        if (!found) {
          rmSync(path)
          continue
        }
        if (typeof found.pid !== 'number' || found.pid === pid) continue
        const seenAt = numberOr(found.seenAt, 0)
        // After a restart of the system, another program may have the process id.
        if (now() - seenAt < MARKER_STALE_MS && isAlive(found.pid)) continue
        if (!previous || seenAt > previous.seenAt) {
          previous = {
            pid: found.pid,
            startedAt: numberOr(found.startedAt, 0),
            seenAt,
            hadTask: found.hadTask === true,
            active: found.active === true,
            taskStartedAt: numberOr(found.taskStartedAt, 0),
            state: oneOf(EXIT_STATES, found.state, 'running'),
            version: textOr(found.version, ''),
          }
        }
        rmSync(path)
      }
    } catch {}
    return previous
  }

  function noteExitState(state: ExitState): void {
    if (!marker) return
    marker.state = state
    write()
  }

  function closeExitMarker(quitPath: QuitPath = 'other'): void {
    const ending = marker
    marker = undefined
    clearInterval(timer)
    timer = undefined
    removeQuietly(markerPath)
    if (!ending) return
    closed = ending
    const note: CleanExitNote = { startedAt: ending.startedAt, closedAt: now(), quitPath }
    try {
      writeFileAtomicSync(notePath, JSON.stringify(note), { mkdir: false })
    } catch {}
  }

  return {
    /** Call once, early at start-up. Returns the marker of a run that did not exit cleanly. */
    openExitMarker(): ExitMarker | undefined {
      const previous = takeUnclean()
      cutOffTask = Boolean(previous?.active && previous.hadTask)
      const startedAt = now()
      start({
        pid,
        startedAt,
        seenAt: startedAt,
        hadTask: false,
        active: false,
        taskStartedAt: 0,
        state: 'running',
        version,
      })
      return previous
    },

    noteExitState,
    closeExitMarker,

    /** Whether the previous run ended in the middle of a task. False until `openExitMarker`. */
    didCutOffTask: (): boolean => cutOffTask,

    /** Reopens the marker after a cancelled exit, such as an update that failed to install. */
    reopenExitMarker(): void {
      if (marker || !closed) return
      removeQuietly(notePath)
      start({ ...closed, seenAt: now(), state: 'running' })
    },

    /** The island's task line, and whether the island is active. */
    noteIslandState(task: string, active: boolean): void {
      const hadTask = task.trim() !== ''
      if (!marker || (marker.hadTask === hadTask && marker.active === active)) return
      const at = now()
      Object.assign(marker, { hadTask, active, seenAt: at, taskStartedAt: active && hadTask ? at : 0 })
      write()
    },

    /** Returns the latest clean exits, oldest first, and deletes their files. */
    takeCleanExits(): CleanExitNote[] {
      const notes: CleanExitNote[] = []
      try {
        for (const path of filesLike(CLEAN_EXIT_FILE)) {
          const found = readRecord(path)
          const startedAt = numberOr(found?.startedAt, 0)
          const closedAt = numberOr(found?.closedAt, 0)
          if (startedAt > 0 && closedAt >= startedAt)
            notes.push({ startedAt, closedAt, quitPath: oneOf(QUIT_PATHS, found?.quitPath, 'other') })
          rmSync(path)
        }
      } catch {}
      return notes.sort((a, b) => a.closedAt - b.closedAt).slice(-MAX_CLEAN_EXITS)
    },

    /** Windows tells every window that the user's session ends; the first one closes the marker. */
    closeMarkerOnSessionEnd(window: SessionWindow, system: SystemName): void {
      if (system !== 'win32') return
      window.on('query-session-end', () => noteExitState('session_ending'))
      window.on('session-end', () => {
        if (marker) {
          console.log(
            '[jarn-desktop] Windows is ending the session (shutdown, restart or sign-out): closing the exit marker',
          )
        }
        closeExitMarker('session_end')
      })
    },
  }
}

export function describeUncleanExit(marker: ExitMarker | undefined): string | undefined {
  if (!marker) return undefined
  const { pid, startedAt, seenAt, taskStartedAt, active, hadTask } = marker
  const ranMs = startedAt && seenAt ? seenAt - startedAt : 0
  const seconds = Math.floor(ranMs / 1000)
  const ran =
    ranMs > 0 ? `up ${Math.floor(seconds / 60)}m${String(seconds % 60).padStart(2, '0')}s` : 'up unknown'
  const taskMs = taskStartedAt ? seenAt - taskStartedAt : 0
  const into = taskMs > 0 ? `${Math.round(taskMs / 1000)}s into` : 'during'
  const doing = active && hadTask ? `${into} a running task` : 'idle, no task running'
  return `previous session (pid ${pid}, ${ran}) ended WITHOUT a clean quit — ${doing}`
}
