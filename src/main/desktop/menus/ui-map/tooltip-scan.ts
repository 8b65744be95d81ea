/*
 * Names a window's nameless controls by having the helper hover over them and read their tooltips.
 * A scan of the same process must come first: its rows supply the points to visit, and its window
 * the title and frame that a tooltip's control is judged against. The helper answers by position
 * in the list of points, which leads back to the row. A text that passes as a name is written into
 * that shared row, returned to the caller and, if the scan has a key, recorded in the store.
 */
import type { SystemName } from '../../../../platform/operating-system.ts'
import type { Point } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { cutValue } from '../../../../shared/util/cut-text.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { isId } from '../../helper/system-id.ts'
import { isNamedChrome, isUnnamedChrome } from './control-names.ts'
import { learnedControl, type UiMapControl } from './learned-control.ts'
import type { UiMapScanRow } from './scan-reply.ts'
import type { UiMap } from './ui-map.ts'
import type { UiMapStore } from './ui-map-store.ts'

/** Windows and their controls move. */
const SCAN_FRESH_MS = 60_000
const TOOLTIP_SCAN_MAX_CONTROLS = 12
/** Tooltips wait for the pointer to rest. */
const TOOLTIP_SCAN_PER_MS = 1200
/**
 * Twelve controls at 1200 ms take 14,400 ms, so a full request fits with 1600 ms to spare.
 */
const TOOLTIP_SCAN_TOTAL_MS = 16_000
/**
 * Makes the call's timeout 18,500 ms, so a helper that uses up its 16,000 ms can still reply.
 */
const TOOLTIP_HELPER_SLACK_MS = 2500
const TOOLTIP_MAX = 120

interface TooltipScanDeps {
  os: { name: SystemName }
  axControlAllowed(): boolean
  /** Aborted by every stop. */
  inputSignal(): AbortSignal
  map: Pick<UiMap, 'askHelper' | 'packLabel' | 'lastScan'>
  store: UiMapStore
  now?(): number
}

interface ReadTooltip {
  /** The control's id in the last scan. */
  id: number
  label: string
  /** How the helper came to read it. */
  via: string
  frame: Frame
  pack?: string
}

interface TooltipCounts {
  learned: ReadTooltip[]
  /** Tooltips that appeared and couldn't be read. */
  drawnOnly: number
  hovered: number
  /** The pointer is back where the user had it. */
  restored: boolean
}

/**
 * A result with `stopped` is still a success: what the reply holds is learned and recorded just
 * the same.
 */
type TooltipScanResult = TooltipCounts & ({ ok: true; stopped?: string } | { ok: false; error: string })

const centreOf = ({ x, y, w, h }: Frame): Point => ({ x: Math.round(x + w / 2), y: Math.round(y + h / 2) })

/** Returns the requested controls of a scan that a tooltip could name. */
function tooltipTargets(
  { rows }: { rows: readonly UiMapScanRow[] },
  ids: readonly unknown[],
): UiMapScanRow[] {
  // Ids are converted before duplicates are dropped, so '2' and 2 ask for one control.
  const asked = new Set(ids.map(Number))
  // The limit applies last, so unknown ids and controls that have names take up no place in it.
  // The order stays that of the request.
  return [...asked]
    .flatMap((id) => rows.find((row) => row.id === id) ?? [])
    .filter(isUnnamedChrome)
    .slice(0, TOOLTIP_SCAN_MAX_CONTROLS)
}

/** Returns a function that names the unnamed controls of the last scan by their tooltips. */
export function createTooltipScan(deps: TooltipScanDeps) {
  const { os, axControlAllowed, inputSignal, map, store, now = Date.now } = deps

  return async function runTooltipScan({
    pid,
    ids,
  }: {
    pid?: unknown
    ids?: unknown
  }): Promise<TooltipScanResult> {
    // Refusals happen before anything is learned, so the counts are empty. `restored: false` then
    // says no more than that no return of the pointer was reported.
    const refuse = (error: string): TooltipScanResult => {
      return { ok: false, error, learned: [], drawnOnly: 0, hovered: 0, restored: false }
    }
    if (!isId(pid) || !Array.isArray(ids)) return refuse('invalid-request')
    if (os.name !== 'darwin') return refuse('unsupported-platform')
    if (!axControlAllowed()) return refuse('input-unavailable')
    const scan = map.lastScan(pid)
    // A scan that is exactly 60,000 ms old is already refused. Ids and points mean nothing outside
    // their scan, so an old one can't be used in part.
    if (!scan || now() - scan.at >= SCAN_FRESH_MS)
      return refuse('no-fresh-scan: run find_command again first')
    const targets = tooltipTargets(scan, ids)
    // Must stay parallel to `targets`: the `i` of a result is an index into both.
    const points = targets.map(({ frame }) => centreOf(frame))
    if (points.length === 0)
      return refuse('nothing-to-read: those controls already have names, or are not in the last scan')

    const signal = inputSignal()
    const answer = await map.askHelper(
      { op: 'tooltip', pid, points, perMs: TOOLTIP_SCAN_PER_MS, totalMs: TOOLTIP_SCAN_TOTAL_MS },
      { timeout: TOOLTIP_SCAN_TOTAL_MS + TOOLTIP_HELPER_SLACK_MS, signal, allowed: axControlAllowed },
    )
    if ('error' in answer) return refuse(answer.error)

    const { app, key, window } = scan
    const counts: TooltipCounts = {
      learned: [],
      drawnOnly: 0,
      hovered: 0,
      restored: answer.reply.restored === true,
    }
    // Collected here and recorded once after the loop, because each recording reads and rewrites
    // the application's whole list.
    const controls: UiMapControl[] = []
    const results = Array.isArray(answer.reply.results) ? answer.reply.results : []
    for (const result of results) {
      const { i, text, window: drawn, via, skipped } = asObject(result) ?? {}
      // An `i` beyond the list gives undefined too, and the result is passed over.
      const row = typeof i === 'number' ? targets[i] : undefined
      if (!row || (typeof skipped === 'string' && skipped)) continue
      counts.hovered++
      const label = oneLine(cutValue(text, TOOLTIP_MAX))
      // Has to be counted before the check below, which drops empty labels.
      if (!label && drawn === true) counts.drawnOnly++
      // The source must change with the label: under a row's old 'none', nameVerdict would call
      // even a good label unnamed.
      const named = { ...row, label, labelSource: 'tooltip' as const }
      if (!isNamedChrome(named, window.title ?? '')) continue
      const pack = map.packLabel(app, label)
      // Undefined when the control lies outside the window. Its row then stays unnamed and can be
      // asked for again.
      const control = learnedControl(row, window, label, 'tooltip', pack, now())
      if (!control) continue
      controls.push(control)
      // The next tooltip scan skips it.
      Object.assign(row, named)
      const { id, frame } = row
      counts.learned.push({ id, label, via: cutValue(via, 20), frame, ...(pack && { pack }) })
    }
    // Without a key nothing is stored, but the names are still returned and remain in the scan's
    // rows.
    const recorded = key ? store.record(key, controls) : 0
    const { learned, drawnOnly, hovered, restored } = counts
    const stopped = cutValue(answer.reply.stopped, 30)
    console.log(
      `[jarn-uimap] tooltip pid=${pid} asked=${targets.length} hovered=${hovered} named=${learned.length} drawn-only=${drawnOnly} recorded=${recorded}${stopped && ` stopped=${stopped}`} restored=${restored}`,
    )
    return { ok: true, ...counts, ...(stopped && { stopped }) }
  }
}
