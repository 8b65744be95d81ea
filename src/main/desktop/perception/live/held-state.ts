/*
 * Keeps the latest picture of the front window, its rows, display, frame and input, built from the
 * helper's lines. Each line enters through consume, which replaces the matching part and passes
 * signs of change on to the change record. Two counters let readers notice news: sequence for
 * observations, listSequence for anything that outdates a numbered list. A front line must come
 * before the walk of its window, because a new process or window drops the held rows.
 */
import type { Rectangle } from '../../../../platform/screen.ts'
import { type Frame, validFrame } from '../../../../shared/desktop/frame.ts'
import type { PerceptionRow } from '../../../../shared/desktop/helper/eyes.ts'
import { asObject, type JsonObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { sameRectangle } from '../../../surfaces/rectangles.ts'
import { isId } from '../../helper/system-id.ts'
import { parseBounds } from '../geometry.ts'
import { ChangeRecord } from './change-record.ts'
import type { FrontEntry } from './records.ts'

const MAX_ROWS = 5000
const FRONTS_KEPT = 12

/**
 * Only these fields are checked; others pass through as sent. Number.isFinite does not convert, so
 * a numeric string is refused too.
 */
const isRow = (row: JsonObject | null) =>
  row !== null &&
  [row.id, row.label, row.tag].every((text) => typeof text === 'string') &&
  [row.index, row.x, row.y, row.w, row.h].every(Number.isFinite)

/** Returns the rows in walk order, or null when any of them is malformed. */
function parseRows(list: unknown): PerceptionRow[] | null {
  // One malformed row or a 5001st row refuses the whole list; no partial list is kept.
  if (!Array.isArray(list) || list.length > MAX_ROWS || !list.every((row) => isRow(asObject(row))))
    return null
  // With a repeated id the last row wins. Rows a at 3, b at 1 and a at 0 become a at 0, b at 1.
  const byId = new Map((list as PerceptionRow[]).map((row) => [row.id, row]))
  return [...byId.values()].sort((a, b) => a.index - b.index)
}

/**
 * Takes either spelling of the size; w and h win over width and height when both are present.
 */
function parseFocusRect(value: unknown): Frame | null {
  const { x, y, width, height, w = width, h = height } = asObject(value) ?? {}
  return validFrame({ x, y, w, h })
}

/** The helper's time for an event, which may be earlier than the line's arrival. */
const timeOf = (line: JsonObject) => Math.min(numberOr(line.at, Number.POSITIVE_INFINITY), Date.now())

const noFront = () => ({
  pid: 0,
  app: '',
  bundle: '',
  windowId: 0,
  window: '',
  url: '',
  frame: null as Frame | null,
})

/**
 * Built anew each time, because consume changes pending in place and a shared object would carry
 * that over to the next window.
 */
const noWalk = () => ({
  rows: [] as PerceptionRow[],
  /** A whole row list of this window has arrived. */
  valid: false,
  pending: true,
  partial: true,
  cut: false,
  incomplete: undefined as unknown,
  omitted: undefined as unknown,
  focus: null as Frame | null,
  /** When the last finished walk began; 0 before the first. */
  at: 0,
})

/** What the eyes stream has reported so far. */
export class HeldState {
  ready = false
  /** Rises with every new observation and at every reset. */
  sequence = 0
  /** Rises only when the rows change. */
  listSequence = 0
  stateAt = 0
  front = noFront()
  /**
   * Survives a reset, so a later front line for the same display does not count as a change of
   * display.
   */
  bounds: Rectangle = { x: 0, y: 0, width: 0, height: 0 }
  walk = noWalk()
  frame = { usable: false, at: 0 }
  input = { lastInputAt: 0, inputAvailable: false }
  fronts: FrontEntry[] = []
  readonly changes = new ChangeRecord()

  /**
   * True until an accepted list has arrived, and again while a newer walk is pending.
   */
  get listPartial(): boolean {
    return this.walk.partial || !this.walk.valid || this.walk.pending
  }

  /** Forgets everything about the front window. The sequences and the focus history stay. */
  reset(): void {
    this.ready = false
    this.front = noFront()
    // This raises listSequence as well, so both counters move on a reset.
    this.#dropRows()
    this.frame = { usable: false, at: 0 }
    this.input = { lastInputAt: 0, inputAvailable: false }
    this.changes.resetMotion()
    this.sequence++
  }

  noteFront(name: string, bundle: string, pid: number, at = Date.now()): void {
    if (!name && !bundle) return
    const newest = this.fronts.at(-1)
    // Only the newest entry is merged: switching A, B, A leaves three entries, while A, A leaves
    // one with the later time. Beyond twelve the oldest goes.
    if (newest?.pid === pid && newest.name === name) newest.at = at
    else this.fronts = [...this.fronts, { name, bundle, pid, at }].slice(-FRONTS_KEPT)
  }

  /**
   * Kinds without a case, such as "alive", change nothing here.
   */
  consume(line: JsonObject): void {
    switch (line.kind) {
      case 'ready':
        this.ready = true
        break
      case 'front':
        this.#takeFront(line)
        break
      case 'walking':
        this.walk.pending = true
        break
      case 'ax':
        this.#takeWalk(line)
        break
      case 'notify':
        this.changes.note('notify', timeOf(line))
        break
      case 'frame':
        // Stamped with the arrival time, while the change record gets the helper's own time. The
        // sequence rises only if noteFrame reports something.
        this.frame = { usable: line.usable === true, at: Date.now() }
        if (this.changes.noteFrame(line, timeOf(line), this.front.frame, this.walk.focus)) this.#observed()
        break
      case 'input':
        this.input = { lastInputAt: numberOr(line.at, 0), inputAvailable: line.available === true }
    }
  }

  #observed(): void {
    this.sequence++
    this.stateAt = Date.now()
  }

  #dropRows(): void {
    this.walk = noWalk()
    this.listSequence++
  }

  #takeFront(line: JsonObject): void {
    const before = this.front
    this.front = {
      pid: isId(line.pid) ? line.pid : 0,
      app: textOr(line.app, ''),
      bundle: textOr(line.bundle, ''),
      windowId: numberOr(line.windowId, 0),
      window: textOr(line.window, ''),
      url: textOr(line.url, ''),
      frame: validFrame(line.frame),
    }
    const { pid, app, bundle, windowId } = this.front
    if (pid !== before.pid) this.noteFront(app, bundle, pid)
    // A new title or address in the same window keeps the rows and still counts as an observation.
    if (pid !== before.pid || windowId !== before.windowId) {
      this.#dropRows()
      // The first front after the start or a reset has no predecessor and is not noted as a
      // change.
      if (before.pid) this.changes.note('notify', Date.now())
    }
    const bounds = parseBounds(line.bounds)
    // On another display the held frame is stale until the next frame line. The list counter rises
    // although the rows may be the same, since they were numbered for the old display. Unreadable
    // bounds keep the old ones.
    if (bounds && !sameRectangle(bounds, this.bounds)) {
      this.bounds = bounds
      this.frame.usable = false
      this.listSequence++
    }
    this.#observed()
  }

  /**
   * Three cases: accepted rows replace the old ones, absent rows keep both the rows and their
   * validity, and refused rows keep the old ones but mark them invalid.
   */
  #takeWalk(line: JsonObject): void {
    const before = this.walk
    const sent = line.rows !== undefined
    const rows = sent ? parseRows(line.rows) : null
    const at = timeOf(line)
    this.walk = {
      rows: rows ?? before.rows,
      // After a refused list, the held rows no longer describe the window.
      valid: sent ? rows !== null : before.valid,
      pending: line.pending === true,
      partial: line.partial === true,
      cut: line.cut === true,
      incomplete: line.incomplete,
      omitted: line.omitted,
      focus: parseFocusRect(line.focus),
      at,
    }
    if (rows) this.listSequence++
    // The first list of a window fills a gap and is not a change; only replacing a valid list is.
    if (rows && before.valid) this.changes.note('ax', at)
    // A walk without new rows is still news if one was pending, because readers were waiting for
    // it to finish.
    if (rows || before.pending) this.#observed()
  }
}
