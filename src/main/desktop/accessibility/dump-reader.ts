import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { Point } from '../../../platform/screen.ts'
import { AX_TEXT_TAGS, CONTROL_LABEL_MAX, type GuideElement } from '../../../shared/desktop/guide-element.ts'
import { cutCharsSafe, trimmedText } from '../../../shared/util/cut-text.ts'
import { numberOr, textOr } from '../../../shared/util/json.ts'
import { pause } from '../../../shared/util/pause.ts'
import type { HelperRunError } from '../helper/run-result.ts'
import { isId } from '../helper/system-id.ts'
import { AX_CONTROL_CAP, AX_TEXT_ROW_CAP, type AxCompleteness, axCompleteness } from './completeness.ts'
import { type AxDump, parseAxDump } from './dump.ts'
import type { ReadHelper } from './helper-reads.ts'
import { type DumpClock, HungApps } from './hung-apps.ts'
import { type AxDumpRow, type AxDumpWindow, axRowElsewhere, axWinRowFields } from './row-fields.ts'

const MAX_DUMP_BYTES = 8 * 1024 * 1024
/** Windows with fewer rows than this may not have built their content yet. */
const SPARSE_MAX_ROWS = 6
const SPARSE_MAX_BROWSER_ROWS = 40
const LOOK_AGAIN_MS = 250
/** A long page takes more than the usual time, and that doesn't mean that the application hangs. */
const WHOLE_PAGE_CLOCK: DumpClock = { budgetMs: 2500, totalMs: 3000, killMs: 4000, short: false }
/** On a Mac, the helper reports for at most 4 s that an application is still building its pages. */
const MAX_LOOKS_AT_PAGES = 20

interface DumpReaderDeps {
  os: Pick<OperatingSystem, 'name'>
  readHelper: ReadHelper
  /** Whether the system lets Jarn read other applications. */
  accessibilityTrusted(): boolean
  isBrowser(app: string): boolean
  /** The pointer's position. When there are too many rows, those around it are kept. */
  pointer(): Point
  now?(): number
}

interface DumpOptions {
  /** Reads the focused or front window only. */
  focusedWindow?: boolean
  pid?: number
  /** A window's handle, on Windows. */
  hwnd?: number
  /** The maximum length of an editor's document, and on macOS of the text that the helper returns. */
  textMax?: number
  /** Also what is scrolled out of view. */
  scrolled?: boolean
  /** Writes no line to the log. */
  quiet?: boolean
  /** The name of the application that is read. */
  frontApp?: string | Promise<string>
}

interface DumpRead {
  elements: GuideElement[]
  partial: boolean
  ms: number
  completeness: AxCompleteness
}

const OWN_PID = process.pid

const isText = ({ tag = '' }: AxDumpRow) => AX_TEXT_TAGS.has(tag)

/** Returns the rows nearest to the anchor, in their order. Vertical distance weighs more than horizontal. */
export function windowRowsAround(
  rows: readonly AxDumpRow[],
  cap: number,
  anchor?: Partial<Point>,
): AxDumpRow[] {
  const { x, y } = anchor ?? {}
  if (rows.length <= cap || !Number.isFinite(x) || !Number.isFinite(y)) return rows.slice(0, cap)
  const away = (start = Number.NaN, size = Number.NaN, to: number) => {
    const distance = Math.abs(start + size / 2 - to)
    return Number.isFinite(distance) ? distance : Number.POSITIVE_INFINITY
  }
  const distances = rows.map((row) => 4 * away(row.y, row.h, y!) + away(row.x, row.w, x!))
  const ranked = [...rows.keys()].sort((a, b) =>
    distances[a] === distances[b] ? a - b : distances[a]! - distances[b]!,
  )
  return ranked
    .slice(0, cap)
    .sort((a, b) => a - b)
    .map((index) => rows[index]!)
}

/** Whether the rows are only a window's frame, whose content the application hasn't built yet. */
export function looksLikeLazyBrowserShell(rows: readonly AxDumpRow[], browser: boolean): boolean {
  if (rows.length === 0 || rows.length >= (browser ? SPARSE_MAX_BROWSER_ROWS : SPARSE_MAX_ROWS)) return false
  if (rows.some(({ tag }) => tag === 'textarea' || tag === 'webarea')) return false
  return browser || !rows.some(isText)
}

function elementOf(
  row: AxDumpRow,
  index: number,
  windows: AxDumpWindow[] | undefined,
  textMax = 0,
): GuideElement {
  const { target } = row
  const label = textOr(row.label, '')
  const element: GuideElement = {
    index,
    label: isText(row) ? label : cutCharsSafe(label, CONTROL_LABEL_MAX),
    tag: textOr(row.tag, ''),
    bbox: { x: numberOr(row.x, 0), y: numberOr(row.y, 0), w: numberOr(row.w, 0), h: numberOr(row.h, 0) },
    inViewport: numberOr(row.w, 0) > 0 && numberOr(row.h, 0) > 0,
  }
  const { value, ax } = axWinRowFields(row)
  // An editor's document is read as text, with its lines.
  if (value) element.value = textMax && row.tag === 'textarea' ? trimmedText(row.value, textMax) : value
  if (ax) element.ax = ax
  if (target?.source === 'ax') element.target = target
  const elsewhere = axRowElsewhere(row, windows, OWN_PID)
  if (elsewhere) element.ax = { ...element.ax, elsewhere }
  return element
}

const axDumpArgs = ({ budgetMs, totalMs }: DumpClock) => [
  'dump',
  `--budget-ms=${budgetMs}`,
  `--total-ms=${totalMs}`,
]

export function createDumpReader(deps: DumpReaderDeps) {
  const { os, readHelper, accessibilityTrusted, isBrowser, pointer, now = Date.now } = deps
  const hungApps = new HungApps(now)

  async function dump(options: DumpOptions, app: string): Promise<AxDump & { ms: number }> {
    const { focusedWindow, pid, hwnd, textMax, scrolled, quiet } = options
    const clock = scrolled ? WHOLE_PAGE_CLOCK : hungApps.clockFor(app)
    const aim = os.name === 'win32' && isId(hwnd) ? 'hwnd' : isId(pid) ? 'pid' : undefined
    const args = [
      ...axDumpArgs(clock),
      ...(focusedWindow ? ['--focused-window'] : []),
      ...(aim ? [`--${aim}=${options[aim]}`] : []),
      ...(os.name === 'darwin' && textMax ? [`--text-max=${textMax}`] : []),
      ...(scrolled ? ['--scrolled'] : []),
    ]
    const started = now()
    const log = (ok: boolean, rows = 0, partial = false) => {
      if (quiet) return
      const via = aim ?? (focusedWindow ? 'focused-window' : 'front')
      console.log(
        `[jarn-ax-dump] ok=${Number(ok)} ms=${now() - started} rows=${rows} partial=${Number(partial)} via=${via} platform=${os.name}`,
      )
    }
    try {
      const limits = { timeout: clock.killMs, maxBuffer: MAX_DUMP_BYTES }
      const read = parseAxDump(await readHelper(args, limits))
      // Without the Accessibility permission, the helper sees an empty window.
      if (read.rows.length === 0 && !accessibilityTrusted()) throw new Error('not-trusted')
      const ms = read.ms ?? now() - started
      if (ms < clock.totalMs) hungApps.clear(app)
      else if (!scrolled) hungApps.mark(app)
      log(true, read.rows.length, read.partial)
      return { ...read, ms }
    } catch (error) {
      const { killed, reason } = error as Partial<HelperRunError>
      // A persistent helper is not killed by a timeout, so the reason is checked too.
      if (killed || reason === 'timeout') {
        hungApps.mark(app)
        hungApps.noteKill()
      }
      log(false)
      throw error
    }
  }

  /** Reads again when the first read only made the application build its content. */
  async function wholeDump(options: DumpOptions, app: string) {
    let read = await dump(options, app)
    const lookAgain = async () => {
      await pause(LOOK_AGAIN_MS)
      read = await dump(options, app).catch(() => read)
    }
    if (os.name === 'darwin') {
      const isBuilding = () => read.incomplete?.includes('tree-unhealthy')
      for (let looks = 1; looks < MAX_LOOKS_AT_PAGES && isBuilding(); looks++) await lookAgain()
      return read
    }
    const isShell = () => looksLikeLazyBrowserShell(read.rows, isBrowser(app))
    if (!isShell()) return read
    await lookAgain()
    return isShell() ? { ...read, incomplete: [...(read.incomplete ?? []), 'tree-unhealthy'] } : read
  }

  return {
    /** How many reads of any application were killed in the last minute. */
    recentDumpKills: () => hungApps.recentKills(),

    /** Reads the elements of the application in front, or of the one named. Rejects when they can't be read. */
    async elementsAtDetailed(options: DumpOptions = {}): Promise<DumpRead> {
      const app = await Promise.resolve(options.frontApp).catch(() => '')
      const { rows, partial, ms, incomplete, omitted, windows } = await wholeDump(
        options,
        app || `${options.pid ?? ''}`,
      )
      const texts = rows.filter(isText)
      const controls = rows.filter((row) => !isText(row))
      let shown = rows
      if (controls.length > AX_CONTROL_CAP || texts.length > AX_TEXT_ROW_CAP) {
        const kept = new Set([
          ...windowRowsAround(controls, AX_CONTROL_CAP, pointer()),
          ...windowRowsAround(texts, AX_TEXT_ROW_CAP, pointer()),
        ])
        shown = rows.filter((row) => kept.has(row))
      }
      return {
        elements: shown.map((row, index) => elementOf(row, index, windows, options.textMax)),
        partial,
        ms,
        completeness: axCompleteness({
          partial,
          incomplete,
          omitted,
          controls: controls.length,
          textRows: texts.length,
        }),
      }
    },
  }
}
