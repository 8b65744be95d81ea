/*
 * Runs one on-screen choice of windows at a time and turns the user's clicks into a list of
 * applications. `runWorkspacePicker` begins a run, has the listed windows painted on the main
 * overlay and on extra ones, and then waits for the run's answer. Messages from the pages change
 * the selection or finish the run. `current` is the state they share: a run may end by timeout,
 * lost overlay or cancellation while something is awaited, so later steps compare their run with
 * it. `end` is the one place that clears the screen and settles the answer.
 */
import type { MessageEndpoint, MessageEvent } from '../../../../platform/messages.ts'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import type { WindowList } from '../../../../shared/ipc/windows.ts'
import {
  OVERLAY_PICK_CHANNEL,
  OVERLAY_PICK_HIDE_CHANNEL,
  OVERLAY_PICK_SELECTION_CHANNEL,
  PICK_DONE_CHANNEL,
  PICK_TOGGLE_CHANNEL,
} from '../../../../shared/ipc/workspaces.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { createListeners } from '../../../../shared/util/listeners.ts'
import type { AppKey, WorkspacePickResult } from '../../../../shared/workspaces/workspaces.ts'
import { createDomainIpcShim } from '../../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import { createJunkTest } from '../select-apps.ts'
import { applyPickToggle, chosenApps } from './pick-selection.ts'
import {
  createPickSurfaces,
  EXTRA_OVERLAY_LOAD_MS,
  type PickSurface,
  type PickSurfacesDeps,
} from './pick-surfaces.ts'

/** The picker closes after this time. */
export const PICK_TTL_MS = 90_000

export interface WindowPickerDeps extends Omit<PickSurfacesDeps, 'isJunkApp'> {
  os: Pick<OperatingSystem, 'name'>
  messages: MessageEndpoint
  listWindows(options: { fresh: true }): Promise<WindowList>
  /** The overlay that Jarn draws on; null while the application ends. */
  ensureOverlayWindow(): AppWindow | null
  isJarnApp(name: string, bundle: string): boolean
}

export type WindowPicker = ReturnType<typeof createWindowPicker>

/**
 * `cancelledBy` is undefined only when the user has chosen at least one application; the final
 * result derives `cancelled` from that.
 */
type Answer = Pick<WorkspacePickResult, 'apps' | 'names' | 'cancelledBy'>

interface Run {
  surfaces: PickSurface[]
  selection: Set<AppKey>
  answer: Promise<Answer>
  /** The window is destroyed with the run, or at once if that has ended. */
  own(window: AppWindow): void
  /** Removes everything from the screen. Does nothing for a run that has ended. */
  end(answer: Answer): void
}

const overlayDomain = IPC_DOMAIN.overlay
const cancelled = (by: WorkspacePickResult['cancelledBy']): Answer => ({
  apps: [],
  names: [],
  cancelledBy: by,
})
/**
 * `cancelled` is false here, so that a picker that could not be offered differs from one that the
 * user dismissed.
 */
const unavailable: WorkspacePickResult = { available: false, cancelled: false, apps: [], names: [] }

/** Lets the user click the windows that belong to a workspace, on every display. */
export function createWindowPicker(deps: WindowPickerDeps) {
  const { os, messages, screen, listWindows, ensureOverlayWindow, destroyExtraOverlay, isJarnApp } = deps
  let current: Run | null = null
  const ends = createListeners<[]>('workspace picker end')

  const buildSurfaces = createPickSurfaces({ ...deps, isJunkApp: createJunkTest(isJarnApp) })

  const targetsOf = ({ surfaces }: Run) => surfaces.flatMap(({ targets }) => targets)

  // `lost` and the deadline refer to `run` before it is declared, which works because they are
  // called only after `begin` has assigned it.
  function begin(overlay: AppWindow): Run {
    const transients = new Set<AppWindow>()
    const { promise: answer, resolve } = Promise.withResolvers<Answer>()
    const lost = () => run.end(cancelled('system'))
    // A dead page can't handle Escape, and its window would block every click on the screen below.
    const listeners = [overlay.on('closed', lost), overlay.page.on('process-gone', lost)]
    function dropExtraOverlay(dead: AppWindow): void {
      destroyExtraOverlay(dead)
      // The list is empty while the surfaces are still being built, and `every` is true for an
      // empty list. Without the length test, losing one extra page at that stage would end the
      // whole run.
      if (run.surfaces.length > 0 && run.surfaces.every(({ window }) => window.isDestroyed())) lost()
    }
    const deadline = setTimeout(() => run.end(cancelled('timeout')), PICK_TTL_MS)
    // The 90 s timer alone must not keep the process alive.
    deadline.unref()
    const run: Run = {
      surfaces: [],
      selection: new Set(),
      answer,
      own(window) {
        // `end` has already gone through `transients` by now, so a window that arrives late would
        // otherwise stay on the screen.
        if (current !== run) return destroyExtraOverlay(window)
        transients.add(window)
        listeners.push(window.page.on('process-gone', () => dropExtraOverlay(window)))
      },
      end(given) {
        // Clearing `current` before the cleanup lets the first caller win: a later or nested call,
        // such as one from a closing window, returns here and can't replace the answer.
        if (current !== run) return
        current = null
        clearTimeout(deadline)
        // The listeners go first, so that destroying the windows below can't report them as lost.
        for (const stop of listeners) stop()
        for (const window of transients) if (!window.isDestroyed()) destroyExtraOverlay(window)
        overlay.setClickThrough(true, true)
        overlay.setFocusable(false)
        emitDomainEvent(overlay, overlayDomain, OVERLAY_PICK_HIDE_CHANNEL)
        // Resolving only schedules the code that awaits the answer, so `ends.emit()` is called
        // before that code continues.
        resolve(given)
        ends.emit()
      },
    }
    current = run
    return run
  }

  // Every surface takes clicks, but only one gets the keyboard. That is the one on the display
  // with the pointer; if that display has no surface, the first that isn't transient, and failing
  // that the first of all.
  function show({ surfaces }: Run): void {
    const looked = screen.displayNearest(screen.pointer()).id
    const focused =
      surfaces.find(({ display }) => display.id === looked) ??
      surfaces.find(({ transient }) => !transient) ??
      surfaces[0]
    for (const { window, targets, bar } of surfaces) {
      window.setClickThrough(false)
      window.setFocusable(true)
      emitDomainEvent(window, overlayDomain, OVERLAY_PICK_CHANNEL, { targets, bar, ttlMs: PICK_TTL_MS })
    }
    focused?.window.focus()
  }

  function logOffer(run: Run): void {
    const targets = targetsOf(run)
    const apps = new Set(targets.map(({ key }) => key)).size
    console.log(
      `[jarn-workspaces] picker: offering ${targets.length} window(s) across ${apps} app(s) on ${run.surfaces.length} display(s)`,
    )
    if (process.env.JARN_DEBUG !== '1') return
    for (const { window, display, targets: shown } of run.surfaces) {
      const { x, y, width, height } = window.bounds()
      const places = shown.map((target) => `${target.app}:${target.w}x${target.h}@${target.x},${target.y}`)
      console.log(
        `[jarn-workspaces] picker geometry: ${display.label} (${display.scaleFactor}x) overlay ${width}x${height}@${x},${y} → ${places.join(' | ')}`,
      )
    }
  }

  /** The run, when the message comes from one of its pages. */
  const runOf = ({ sender }: MessageEvent) =>
    current?.surfaces.some(({ window }) => window.page.id === sender.id) ? current : null
  const ipc = createDomainIpcShim(messages, overlayDomain)
  const fromOverlay = { callers: ['overlay'] } as const
  ipc.on(PICK_TOGGLE_CHANNEL, fromOverlay, (event, toggle) => {
    const run = runOf(event)
    if (!run || !applyPickToggle(run.selection, toggle, targetsOf(run))) return
    // The page that sent the toggle is left out. The others receive the complete selection instead
    // of the change, so they need no history to agree with it.
    for (const { window } of run.surfaces)
      if (window.page.id !== event.sender.id)
        emitDomainEvent(window, overlayDomain, OVERLAY_PICK_SELECTION_CHANNEL, { apps: [...run.selection] })
  })
  ipc.on(PICK_DONE_CHANNEL, fromOverlay, (event, given) => {
    const run = runOf(event)
    const { apps, cancelled: isCancelled } = asObject(given) ?? {}
    const chosen = run && chosenApps([apps, run.selection], targetsOf(run))
    // A message from a page outside the run changes nothing. An explicit cancel wins even when
    // applications are sent with it, and a choice that leaves no application counts as a cancel by
    // the user.
    run?.end(isCancelled === true || !chosen?.apps.length ? cancelled('user') : chosen)
  })

  /** Offers the windows. Returns false when there are none or the run ended meanwhile. */
  async function offer(run: Run, overlay: AppWindow): Promise<boolean> {
    const { windows } = await listWindows({ fresh: true })
    if (windows.length === 0) return false
    const isReady = await deps.waitForSurface(overlay.page, EXTRA_OVERLAY_LOAD_MS)
    // This comes before the readiness test, so that a run that ended during the wait isn't
    // reported as an overlay failure.
    if (current !== run) return false
    if (!isReady) throw new Error(`The overlay did not come up in ${EXTRA_OVERLAY_LOAD_MS} ms`)
    if (!overlay.isVisible()) overlay.showInactive()
    // `own` can be passed without its object because it reads `run` from the closure and not from
    // `this`.
    run.surfaces = await buildSurfaces(overlay, windows, run.own)
    if (current !== run) return false
    if (run.surfaces.length === 0) {
      console.log(
        `[jarn-workspaces] picker: ${windows.length} window(s) listed, none paintable on the overlay → saving everything`,
      )
      return false
    }
    show(run)
    logOffer(run)
    return true
  }

  return {
    /** Any failure to offer the choice makes it unavailable, and all applications are then saved. */
    async runWorkspacePicker(): Promise<WorkspacePickResult> {
      const overlay = os.name === 'darwin' ? ensureOverlayWindow() : null
      if (!overlay) return unavailable
      // The older run must end before `begin` replaces `current`. Afterwards its `end` would do
      // nothing, and its caller would wait forever.
      current?.end(cancelled('system'))
      const run = begin(overlay)
      const isOffered = await offer(run, overlay).catch((error) => {
        console.warn('[jarn-workspaces] picker: could not be shown —', error)
        return false
      })
      // If the run has already ended, `current` differs and the code goes on to the answer, which
      // is settled by then. A timeout during loading is thus reported as a cancel and not as
      // unavailable.
      if (!isOffered && current === run) {
        run.end(cancelled('system'))
        return unavailable
      }
      const { apps, names, cancelledBy } = await run.answer
      const keys = process.env.JARN_DEBUG === '1' ? ` → ${apps.join(', ')}` : ''
      console.log(
        `[jarn-workspaces] picker: ${cancelledBy ? `cancelled (${cancelledBy})` : `${apps.length} app(s) chosen${keys}`}`,
      )
      const isCancelled = cancelledBy !== undefined
      return { available: true, cancelled: isCancelled, apps, names, ...(isCancelled && { cancelledBy }) }
    },

    cancelWorkspacePicker: () => current?.end(cancelled('system')),
    workspacePickerActive: () => current !== null,
    onWorkspacePickerEnd: ends.add,
  }
}
