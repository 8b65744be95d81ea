/*
 * Records changes of the front application and moves of the pointer while a crew works, each with
 * a verdict on its likely cause. Front changes come from helper events or, while the helper is
 * silent, from a poll, and wait in unsettled for the guard to take them back. Pointer samples are
 * joined to moves first. Both paths meet in record, which classifies the change by the noted
 * actions, inputs and refronts, keeps it in memory and appends it to the file. A change is suspect
 * only near an action passed to noteAction, so callers must report actions as they happen.
 */
import { mkdirSync } from 'node:fs'
import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Point } from '../../../../platform/screen.ts'
import type { CrewFocusReport, FocusChange } from '../../../../shared/crews/focus-report.ts'
import type { FocusGuardEvent } from '../../../../shared/desktop/helper/streams.ts'
import { attempt } from '../../../../shared/util/attempt.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { createSerialQueue } from '../../../../shared/util/serial-queue.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import type { FocusGuardController } from '../../../desktop/focus/focus-guard.ts'
import type { FocusWatch, StartFocusStealWatch } from '../../contract/focus-watch.ts'
import { createPointerMoves } from './pointer-moves.ts'
import {
  createRecentCauses,
  FOCUS_WATCH_NEAR_MS,
  RESTORE_MS,
  type UnclassifiedChange,
} from './recent-causes.ts'

const FILE = 'focus-watch.jsonl'
const SAMPLE_MS = 100
const FRONT_POLL_MS = 2000
/** The helper reports changes only, so one that is silent may have ended. */
const FRONT_POLL_HELPER_FRESH_MS = 10_000
/**
 * A refront at the very end of the guard's time must be noted before the change is classified,
 * hence 1500 + 100 = 1600 ms.
 */
const FRONT_SETTLE_MS = RESTORE_MS + 100
/**
 * Later events still go to the file, but the report and its counts cover the first 200.
 */
const MAX_EVENTS = 200
const ERROR_CHARS = 120

interface FocusWatchDeps {
  focusGuard: Pick<FocusGuardController, 'onEvent' | 'arm' | 'disarm' | 'watchActivity'>
  /** May throw. */
  pointer(): Point
  frontApp(): Promise<{ name: string }>
  now?(): number
}

const pointText = ({ x, y }: Point) => `${Math.round(x)},${Math.round(y)}`

function changeLine({ verdict, kind, from, to, nearAction }: FocusChange): string {
  const { workerId, tool, action } = nearAction ?? {}
  const after = nearAction ? ` after ${[workerId, tool, action].filter(Boolean).join(' ')}` : ''
  return `${verdict} ${kind} change "${from}" -> "${to}"${after}`
}

/** Returns a function that appends lines to the file in the order of its calls, and one that waits for them. */
function createRecordFile(path: string) {
  const enqueue = createSerialQueue()
  return {
    write(type: string, fields: object): void {
      const line = `${JSON.stringify({ type, ...fields })}\n`
      // The failure is caught here, so a line that cannot be written costs a warning and does not
      // stop the watch.
      enqueue(() => appendFile(path, line, { mode: 0o600 })).catch((error) => {
        const reason = messageOf(error).slice(0, ERROR_CHARS)
        console.warn(`[jarn-focus-watch] could not write the record: ${reason}`)
      })
    },
    // An empty job, whose turn comes after the writes queued before it.
    written: () => enqueue(() => {}),
  }
}

/** Returns the function that watches whether a crew takes the user's focus or pointer. It keeps the focus guard armed. */
export function createStartFocusStealWatch(deps: FocusWatchDeps): StartFocusStealWatch {
  const { focusGuard, frontApp, now = Date.now } = deps

  return (crewId, folder): FocusWatch => {
    const guardKey = `crew:${crewId}`
    const path = join(folder, FILE)
    const { write, written } = createRecordFile(path)
    const startedAt = now()
    const causes = createRecentCauses(now)
    const events: FocusChange[] = []
    /** The changes that the guard may still take back. */
    const unsettled = new Map<UnclassifiedChange, NodeJS.Timeout>()
    let endedAt: number | undefined
    let samples = 0
    let front = ''
    // Minus infinity lets the first poll's answer count, and below it makes the helper count as
    // silent until it is heard.
    let frontReportedAt = Number.NEGATIVE_INFINITY
    let helperHeardAt = Number.NEGATIVE_INFINITY
    let isPolling = false
    let stopping: Promise<CrewFocusReport> | undefined

    function record(change: UnclassifiedChange): void {
      const event = causes.classifyFocusChange(change)
      if (events.length < MAX_EVENTS) events.push(event)
      write('event', event)
      if (event.verdict === 'suspect' || event.verdict === 'unexplained')
        console.warn(`[jarn-focus-watch] crew ${crewId}: ${changeLine(event)}`)
    }

    function settle(change: UnclassifiedChange): void {
      // Reached from the timer or from stop. Clearing both the timer and the entry keeps a change
      // from being recorded twice.
      clearTimeout(unsettled.get(change))
      unsettled.delete(change)
      record(change)
    }

    function frontChanged(to: string, at: number): void {
      // Set even when the application is the same, because pollFront uses it to tell that its own
      // answer is outdated.
      frontReportedAt = now()
      const from = front
      if (!to || to === from) return
      front = to
      // The first application known is the starting point and not a change.
      if (!from) return
      const change: UnclassifiedChange = { at, kind: 'frontmost', from, to }
      const timer = setTimeout(() => settle(change), FRONT_SETTLE_MS)
      unrefTimer(timer)
      unsettled.set(change, timer)
    }

    function hear(event: FocusGuardEvent): void {
      const heardAt = now()
      // A report without a usable time is dated to when it was heard.
      const timeOf = ({ at }: { at: number }) => (Number.isFinite(at) ? at : heardAt)
      if (event.event === 'ready') helperHeardAt = heardAt
      else if (event.event === 'input') causes.noteInput({ kind: event.kind, at: timeOf(event) })
      else if (event.event === 'front') {
        helperHeardAt = heardAt
        frontChanged(event.app || event.bundle || String(event.pid), timeOf(event))
      } else if (event.event === 'refront') {
        const { app, bundle, pid, toApp, to = '', restored } = event
        // Names fall back from app to bundle to pid as for a front event, because the causes match
        // the two by equality.
        const refront = { app: app || bundle || String(pid), toApp: toApp || String(to), restored }
        causes.noteRefront({ ...refront, at: heardAt })
        write('guard', { event: 'refront', app, toApp, restored, at: heardAt })
      }
    }

    async function pollFront(): Promise<void> {
      // A slow answer may outlast the interval, so a new poll is skipped while one is open.
      if (isPolling || endedAt !== undefined) return
      isPolling = true
      const askedAt = now()
      // A failed query becomes null, so that isPolling is reset and the next poll can run.
      const app = await frontApp().catch(() => null)
      isPolling = false
      if (!app) return
      samples++
      // What the helper has reported meanwhile is newer.
      if (endedAt === undefined && frontReportedAt < askedAt) frontChanged(app.name, now())
    }

    const moves = createPointerMoves(attempt(deps.pointer), ({ at, from, to }) =>
      record({ at, kind: 'cursor', from: pointText(from), to: pointText(to) }),
    )
    function samplePointer(): void {
      const point = attempt(deps.pointer)
      if (!point) return
      samples++
      moves.sample(point, now())
    }

    function counts() {
      const countOf = (kind: FocusChange['kind'], verdict: FocusChange['verdict']) =>
        events.filter((event) => event.kind === kind && event.verdict === verdict).length
      return {
        suspectFrontmost: countOf('frontmost', 'suspect'),
        suspectCursor: countOf('cursor', 'suspect'),
        unexplainedFrontmost: countOf('frontmost', 'unexplained'),
        unexplainedCursor: countOf('cursor', 'unexplained'),
      }
    }

    const report = (): CrewFocusReport => ({
      crewId,
      startedAt,
      samples,
      path,
      ...(endedAt !== undefined && { endedAt }),
      events: structuredClone(events),
      ...counts(),
    })

    async function stop(): Promise<CrewFocusReport> {
      // The order matters: the sources are closed first, then waiting changes and an open pointer
      // move are recorded, and only then are the counts taken, so that they include them.
      for (const timer of timers) clearInterval(timer)
      unsubscribe()
      for (const change of [...unsettled.keys()]) settle(change)
      moves.finish()
      // From here on noteAction does nothing, and a poll still in flight drops its answer.
      endedAt = now()
      focusGuard.watchActivity(false)
      focusGuard.disarm(guardKey)
      const found = counts()
      write('end', { at: endedAt, samples, events: events.length, ...found })
      // The end line has had its turn before the promise resolves, so the file can be read then.
      await written()
      console.log(
        `[jarn-focus-watch] crew ${crewId} stopped: ${events.length} change(s), ${found.suspectFrontmost} suspect frontmost, ${found.suspectCursor} suspect cursor, ${found.unexplainedFrontmost} unexplained frontmost, ${found.unexplainedCursor} unexplained cursor`,
      )
      return report()
    }

    attempt(() => mkdirSync(folder, { recursive: true, mode: 0o700 }))
    write('start', { crewId, at: startedAt, intervalMs: SAMPLE_MS, nearMs: FOCUS_WATCH_NEAR_MS })
    const unsubscribe = focusGuard.onEvent(hear)
    focusGuard.arm(guardKey)
    focusGuard.watchActivity(true)
    const timers = [
      setInterval(samplePointer, SAMPLE_MS),
      setInterval(() => {
        // While ready or front events keep coming less than 10 seconds apart, no poll is needed.
        // Before the first of them, one is due every 2 seconds.
        if (now() - helperHeardAt >= FRONT_POLL_HELPER_FRESH_MS) void pollFront()
      }, FRONT_POLL_MS),
    ]
    for (const timer of timers) unrefTimer(timer)
    // Asks at once, since a change can be recorded only when the application before it is known.
    void pollFront()

    return {
      noteAction({ workerId, tool, action }) {
        if (endedAt !== undefined) return
        const noted = { workerId, tool, ...(action && { action }), at: now() }
        causes.noteAction(noted)
        write('action', noted)
      },
      report,
      // Later calls share the first promise, so they get the same report and write no second end
      // line.
      stop: () => (stopping ??= stop()),
    }
  }
}
