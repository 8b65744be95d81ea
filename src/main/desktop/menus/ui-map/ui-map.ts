/*
 * Scans the windows of a process through the helper on macOS, turns the returned rows into
 * controls and remembers the named ones. A scan goes through the permission checks, askHelper,
 * readScanReply and look; its outcome goes to the caller, to the store if there is a key for the
 * application, and to lastScans, a map in memory with one entry per pid. The second bridge method
 * answers from the store alone and never asks the helper. Refusals and helper errors come back as
 * values with empty lists, so callers test ok instead of catching them.
 */
import type { SystemName } from '../../../../platform/operating-system.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { HelperInputs } from '../../../../shared/desktop/helper/commands.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { AxRunOptions, RunHelper } from '../../helper/run-result.ts'
import { isId } from '../../helper/system-id.ts'
import { requestHelper } from '../helper-requests.ts'
import { groupKind, groupName, isNamedChrome, isUnnamedChrome, roleTag } from './control-names.ts'
import {
  cleanUiMapKey,
  learnedControl,
  relativeFrame,
  type UiMapControl,
  type UiMapKey,
} from './learned-control.ts'
import { joinPackControl, type PackControl } from './pack-controls.ts'
import { readScanReply, type UiMapScan, type UiMapScanRow } from './scan-reply.ts'
import type { UiMapStore } from './ui-map-store.ts'

const UI_MAP_SCAN_TIMEOUT_MS = 6000
const LAST_SCANS_MAX = 8
const ERROR_MAX = 40

export interface UiMapDeps {
  os: { name: SystemName }
  runHelperOnce: RunHelper
  axControlAllowed(): boolean
  /** Both are empty when the process isn't known. */
  appOf(pid: number): Promise<{ name: string; bundle: string }>
  /** Empty when unknown. */
  appVersion(bundleId: string): Promise<string>
  /** Looks up a label in the application's documentation. */
  packControls(app: string, label: string): readonly PackControl[]
  store: UiMapStore
  now?(): number
}

interface FoundControl {
  /** Valid only in this scan. */
  id: number
  /** Empty when it has no name. */
  label: string
  role: string
  group: string
  groupKind: string
  order: number
  /**
   * The position within the window, so that it can be compared between scans, while frame below is
   * as the scan gave it.
   */
  rel: Frame
  frame: Frame
  unnamed: boolean
  pack?: string
  identifier?: string
  /**
   * Set only when the scan says the control is disabled; its absence doesn't prove that the
   * control is enabled.
   */
  enabled?: false
}

type UiMapScanResult =
  | {
      ok: true
      app: string
      bundleId: string
      version: string
      windowClass: string
      controls: FoundControl[]
      /** Everything that is known of this version of the application. */
      learned: UiMapControl[]
      partial: boolean
    }
  | { ok: false; error: string; controls: []; learned: [] }

/** The result of a process's last scan. A tooltip scan names its rows. */
interface LastScan extends UiMapScan {
  at: number
  app: string
  /** Absent when nothing can be learned of the application. */
  key: UiMapKey | undefined
}

type Answer = { reply: JsonObject } | { error: string }

/** Finds the buttons and fields around the content of applications' windows, and remembers where they are. */
export function createUiMap(deps: UiMapDeps) {
  const { os, runHelperOnce, axControlAllowed, appOf, appVersion, packControls, store, now = Date.now } = deps
  const lastScans = new Map<number, LastScan>()

  // A string from requestHelper is the error itself, and an object counts as success only when ok
  // is exactly true. Anything else becomes an error of at most 40 characters, with helper-failed
  // standing in for one that is missing, empty or not a string.
  async function askHelper(
    request: HelperInputs['uimap'],
    options: Pick<AxRunOptions, 'timeout' | 'signal' | 'allowed'>,
  ): Promise<Answer> {
    const answer = await requestHelper(runHelperOnce, 'uimap', request, options)
    if (typeof answer === 'string') return { error: answer }
    if (answer?.ok === true) return { reply: answer }
    const error = typeof answer?.error === 'string' ? answer.error.slice(0, ERROR_MAX) : ''
    return { error: error || 'helper-failed' }
  }

  // A failed lookup counts as an unknown version, so it doesn't make the scan fail.
  const versionOf = (bundleId: string) => appVersion(bundleId).catch(() => '')

  /** What the documentation calls the control that the texts are about. */
  const packLabel = (app: string, label: string, help = '') =>
    app ? joinPackControl([label, help], packControls(app, label)) : undefined

  // Makes a control of one row, or undefined when the row has no usable relative frame or is
  // neither named nor unnamed chrome. Only a named control gets a label, a pack name, an
  // identifier and an entry to learn, because an unnamed one has nothing to be recognised by
  // later.
  function look(row: UiMapScanRow, { window }: UiMapScan, app: string, at: number) {
    const { id, role, group, frame, enabled, identifier } = row
    const named = isNamedChrome(row, window.title ?? '')
    const rel = relativeFrame(frame, window.frame)
    if (!rel || !(named || isUnnamedChrome(row))) return undefined
    const label = named ? oneLine(row.label) : ''
    const pack = named ? packLabel(app, label, row.help) : undefined
    const control: FoundControl = {
      id,
      label,
      role: roleTag(role),
      group: groupName(group.label, window.title),
      groupKind: groupKind(group),
      order: row.order,
      rel,
      frame,
      unnamed: !named,
      ...(pack && { pack }),
      ...(named && identifier && { identifier }),
      ...(enabled === false && { enabled }),
    }
    return { control, learned: named ? learnedControl(row, window, label, 'ax', pack, at) : undefined }
  }

  return {
    askHelper,
    packLabel,
    lastScan: (pid: number) => lastScans.get(pid),

    async uiMapScanBridge({ pid }: { pid?: unknown }): Promise<UiMapScanResult> {
      const refuse = (error: string): UiMapScanResult => ({ ok: false, error, controls: [], learned: [] })
      // The pid comes in as unknown, so it is checked before anything uses it, and the refusals
      // that need no lookup come before the first await.
      if (!isId(pid)) return refuse('invalid-request')
      if (os.name !== 'darwin') return refuse('unsupported-platform')
      if (!axControlAllowed()) return refuse('ax-control-off')
      const { name: app, bundle: bundleId } = await appOf(pid)
      // An empty bundle id gives an empty version without a lookup.
      const version = bundleId && (await versionOf(bundleId))

      // The permission is passed as a function and not as the value read above, so that it can be
      // asked again while the request is under way.
      const limits = { timeout: UI_MAP_SCAN_TIMEOUT_MS, allowed: axControlAllowed }
      const answer = await askHelper({ op: 'scan', pid }, limits)
      if ('error' in answer) return refuse(answer.error)
      const scan = readScanReply(answer.reply)
      if (!scan) return refuse('no-window')
      const at = now()
      const { window, rows, partial } = scan
      const windowClass = window.subrole ?? window.role
      const key = cleanUiMapKey({ bundleId, version, windowClass })
      // The empty array makes flatMap drop the rows that look turned down.
      const found = rows.flatMap((row) => look(row, scan, app, at) ?? [])
      const controls = found.map(({ control }) => control)
      const named = found.flatMap(({ learned }) => learned ?? [])
      // Without a key nothing is stored and the count is 0, but the controls found are still
      // returned.
      const recorded = key ? store.record(key, named) : 0
      // Kept even without a key, so that lastScan can serve applications of which nothing can be
      // learned.
      setNewest(lastScans, pid, { ...scan, at, app, key }, LAST_SCANS_MAX)
      console.log(
        `[jarn-uimap] scan pid=${pid} rows=${rows.length} chrome=${named.length} unnamed=${controls.length - named.length} recorded=${recorded}${partial ? ' partial' : ''}`,
      )
      // Read after the recording, so that the answer can include what this scan has just added.
      const learned = key ? store.controlsFor(key) : []
      return { ok: true, app, bundleId, version, windowClass, controls, learned, partial }
    },

    /** Returns what is known of a process's application without scanning it. */
    async uiMapLearnedBridge({
      pid,
    }: {
      pid?: unknown
    }): Promise<{ ok: true; learned: UiMapControl[]; app: string } | { ok: false; learned: [] }> {
      // The same conditions as for a scan, but a refusal has no reason here: the empty bundle id
      // leads to a plain ok: false.
      const isAsked = isId(pid) && os.name === 'darwin' && axControlAllowed()
      const { name: app, bundle: bundleId } = isAsked ? await appOf(pid) : { name: '', bundle: '' }
      if (!bundleId) return { ok: false, learned: [] }
      // Unlike the key of a scan, this one has no windowClass, since no window has been looked at.
      return { ok: true, learned: store.controlsFor({ bundleId, version: await versionOf(bundleId) }), app }
    },
  }
}

export type UiMap = ReturnType<typeof createUiMap>
