import { z } from 'zod'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { sleepAbortable } from '../../../shared/util/sleep-abortable.ts'
import type { HelperRunError, RunHelper } from '../helper/run-result.ts'
import type { DesktopState } from './desktop-state.ts'

const SYSMODAL_KILL_MS = 1500
/** A burst of input shares one read. Reading ahead makes two in this time, and each asks every running app. */
const RECENT_MS = 400
/** An input may have opened a dialog, so a read from before it counts for less time. */
const RECENT_BEFORE_INPUT_MS = 150
/** Each read takes the helper's time, so reading ahead ends after this one. */
const READ_AHEAD_MAX_MS = 5000

const words = z.string().catch('')
const numeric = z.number().optional().catch(undefined)
const coordinate = z.number().catch(Number.NaN)
const frame = { x: coordinate, y: coordinate, w: coordinate, h: coordinate }

const ModalWindow = z.object({
  /** The name of its application. */
  owner: words,
  bundle: words,
  pid: numeric,
  /** Below 0 for what lies under the windows that people use. */
  layer: z.number().catch(0),
  ...frame,
})
const ModalElement = z.object({ pid: numeric, subrole: words, title: words, ...frame })

export type ModalWindow = z.output<typeof ModalWindow>

/** A snapshot of what may be system dialogs on the screen. */
export interface SystemModalSnapshot {
  windows: ModalWindow[]
  /** The dialogs from the accessibility tree. */
  ax: z.output<typeof ModalElement>[]
  /** How short of memory the system is: 1 is normal, -1 unknown. */
  pressure: number
  front: { name: string; bundle: string }
  /** On Windows. */
  desktop?: {
    locked: boolean
    secure: boolean
    front: { name: string; blocksInput: boolean; hung: boolean }
  }
}

type Modals = Pick<SystemModalSnapshot, 'windows' | 'ax' | 'pressure'>

const rowsOf = <Row>(type: z.ZodType<Row>, rows: unknown): Row[] =>
  Array.isArray(rows) ? rows.filter(asObject).map((row) => type.parse(row)) : []

/** Parses the helper's reply. Returns null when it is malformed. */
export function parseSystemModal(stdout: string): Modals | null {
  const reply = asObject(parseJson(stdout))
  if (reply?.ok !== true || !Array.isArray(reply.windows)) return null
  return {
    windows: rowsOf(ModalWindow, reply.windows),
    ax: rowsOf(ModalElement, reply.ax),
    pressure: typeof reply.pressure === 'number' ? reply.pressure : -1,
  }
}

/** Prints the windows that the window server shows. */
export const CG_WINDOWS_JXA = `ObjC.import('CoreGraphics')
const shown = $.kCGWindowListOptionOnScreenOnly | $.kCGWindowListExcludeDesktopElements
const windows = ObjC.deepUnwrap(ObjC.castRefToObject($.CGWindowListCopyWindowInfo(shown, $.kCGNullWindowID)))
JSON.stringify(windows.map((window) => ({
  app: window.kCGWindowOwnerName,
  pid: window.kCGWindowOwnerPID,
  layer: window.kCGWindowLayer,
})))`

interface CgWindowRow {
  app: string
  /** 0 when unknown. */
  pid: number
  layer: number
}

export function parseCgWindowRows(stdout: string): CgWindowRow[] {
  const rows = parseJson(stdout)
  if (!Array.isArray(rows)) return []
  return rows
    .filter(asObject)
    .map(({ app, pid, layer }) => {
      return { app: String(app ?? ''), pid: Number(pid) || 0, layer: Number(layer) || 0 }
    })
    .filter(({ app }) => app)
}

export interface SystemModalDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  axControlAllowed(): boolean
  runHelper: RunHelper
  getFrontmostAppInfo(options: { quiet: true }): Promise<{ name: string; bundle: string }>
  listWindows(options: { quiet: true }): Promise<{
    windows: readonly { app: string; pid: number; bundle?: string; exe?: string; onScreen: boolean }[]
  }>
  readDesktopState(): Promise<DesktopState | { applicable: false } | null>
  now?(): number
}

export type SystemModalReader = ReturnType<typeof createSystemModalReader>

/** Looks for dialogs of the system, which input must not reach. */
export function createSystemModalReader(deps: SystemModalDeps) {
  const { os, runHelper, getFrontmostAppInfo, listWindows, readDesktopState, now = Date.now } = deps
  let recent: { snapshot: SystemModalSnapshot; startedAt: number } | undefined
  let running: Promise<SystemModalSnapshot | null> | undefined
  let tellUnsupported: (() => void) | undefined
  let logged = ''

  function fail(why: string, outdated: boolean): null {
    if (why !== logged) console.warn(`[jarn-sysmodal] the helper gave no snapshot: ${why}`)
    logged = why
    if (outdated) {
      tellUnsupported?.()
      tellUnsupported = undefined
    }
    return null
  }

  async function askHelper(): Promise<Modals | null> {
    // The helper reads what the dialogs say.
    if (!deps.axControlAllowed()) return null
    try {
      const { stdout } = await runHelper(['sysmodal'], { timeout: SYSMODAL_KILL_MS })
      const modals = parseSystemModal(stdout)
      if (modals) logged = ''
      return modals ?? fail('no usable answer', asObject(parseJson(stdout))?.error !== 'not-trusted')
    } catch (error) {
      const { code, killed, reason, message } = error as Partial<HelperRunError>
      // An older helper exits on a command that it doesn't know. With a reason, a persistent helper gave no answer.
      return fail(killed ? 'timed out' : String(message), !killed && !reason && typeof code === 'number')
    }
  }

  async function windowServerWindows(): Promise<ModalWindow[]> {
    const args = ['-l', 'JavaScript', '-e', CG_WINDOWS_JXA]
    const { stdout } = await os.run('/usr/bin/osascript', args, { timeoutMs: SYSMODAL_KILL_MS })
    return parseCgWindowRows(stdout).map(({ app, ...row }) => ModalWindow.parse({ owner: app, ...row }))
  }

  /** Without the helper's answer, the windows' owners still identify most dialogs. */
  async function windowsAlone(): Promise<Modals | null> {
    let windows = os.name === 'darwin' ? await windowServerWindows().catch(() => []) : []
    if (windows.length === 0) {
      const listed = await listWindows({ quiet: true })
      windows = listed.windows
        .filter(({ onScreen }) => onScreen)
        .map(({ app, bundle, exe, ...row }) =>
          ModalWindow.parse({ owner: app, bundle: bundle ?? exe, ...row }),
        )
    }
    return windows.length > 0 ? { windows, ax: [], pressure: -1 } : null
  }

  async function read(): Promise<SystemModalSnapshot | null> {
    const [modals, front, state] = await Promise.all([
      askHelper().then((answer) => answer ?? windowsAlone().catch(() => null)),
      getFrontmostAppInfo({ quiet: true }).catch(() => ({ name: '', bundle: '' })),
      readDesktopState(),
    ])
    const known = state?.applicable ? state : undefined
    // A locked screen or a password manager in front may be the only known fact.
    if (!modals && !known && !front.name && !front.bundle) return null
    return {
      windows: modals?.windows ?? [],
      ax: modals?.ax ?? [],
      pressure: modals?.pressure ?? -1,
      front: { name: front.name, bundle: front.bundle },
      ...(known && {
        desktop: {
          locked: known.locked,
          secure: known.secure === true,
          front: {
            name: front.name,
            blocksInput: known.foreground.blocksInput === true,
            hung: known.foreground.hung,
          },
        },
      }),
    }
  }

  function startRead(): Promise<SystemModalSnapshot | null> {
    const startedAt = now()
    const own = read().then((snapshot) => {
      // A read that a fresh one has replaced may show a dialog that is closed by now.
      if (running === own) [running, recent] = [undefined, snapshot ? { snapshot, startedAt } : undefined]
      return snapshot
    })
    running = own
    return own
  }

  return {
    /**
     * Returns null when nothing is known. `fresh` bypasses the cache after acting on a dialog, and `inputAt` is when
     * the last input was sent.
     */
    async readSystemModal({ fresh = false, inputAt = 0 } = {}): Promise<SystemModalSnapshot | null> {
      if (fresh) [running, recent] = [undefined, undefined]
      const maxAgeMs = recent && recent.startedAt <= inputAt ? RECENT_BEFORE_INPUT_MS : RECENT_MS
      return recent && now() - recent.startedAt < maxAgeMs ? recent.snapshot : (running ?? startRead())
    },

    /**
     * Call when the model begins to write input. Reads again before the recent read expires, so that the input need not
     * wait for one.
     */
    async keepSystemModalRead(signal: AbortSignal): Promise<void> {
      // A dialog may have come up while the model was thinking.
      running = recent = undefined
      const deadline = now() + READ_AHEAD_MAX_MS
      while (!signal.aborted && now() < deadline)
        await Promise.all([running ?? startRead(), sleepAbortable(RECENT_MS / 2, signal)])
    },

    /** Emitted once when the helper is too old to detect dialogs. */
    onSysmodalUnsupported(listener: () => void): void {
      tellUnsupported = listener
    },
  }
}
