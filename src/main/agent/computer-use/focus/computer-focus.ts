/*
 * Reads which app and window have the focus and refuses input when that no longer matches the
 * observation the input was based on. A read goes through a focus cache to the front app and a
 * fresh window listing, with fallbacks for Jarn being in front, a minimized task window and the
 * bare desktop. The guard decides on the owner, while the complete state of the same read explains
 * a refusal and tells whether the run itself caused the change. Listing, pin and guard live in the
 * shared `RunState`, so other parts of the run see the same values. The cached front stays usable
 * only if `start` has been called and `noteAction` follows each input.
 */
import type { ExecActionResult, ObservationRef } from '../../../../shared/ipc/computer-acts.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { createDaemonFocusReads } from '../../../desktop/focus/daemon-focus-reads.ts'
import { FocusCache, focusCacheEnabled } from '../../../desktop/focus/focus-cache.ts'
import { refusalWindowFacts, type WindowOwner } from '../../../desktop/focus/focus-owner.ts'
import { type FocusState, readFocusState } from '../../../desktop/focus/focus-state.ts'
import { type AppRef, sameApp } from '../../../desktop/focus/same-app.ts'
import { selfCausedFrontChange, USER_QUIET_MS } from '../../../desktop/focus/user-idle.ts'
import { noteActionExecuted } from '../../../desktop/input/action-scope.ts'
import type { SeenWindows } from '../../../safety/gate/acts/observation-memory.ts'
import { span } from '../../../telemetry/trace/spans.ts'
import type { Desktop } from '../executor/deps.ts'
import { createHandBack } from './hand-back.ts'
import { isTaskApp } from './pin-rules.ts'
import type { RunState } from './run-state.ts'

export const FOCUS_PAUSE_MS = 75
const UNMINIMIZE_MS = 250
const FINDER: AppRef = { name: 'Finder', bundle: 'com.apple.finder' }
/** The desktop has no window number. This one is outside the system's range. */
const DESKTOP_WINDOW_ID = 2 ** 32

const SELF_CAUSED = {
  guard: 'focus',
  cause: 'self',
  recoverable: true,
  undo: null,
  handBack: false,
  waitFor: null,
} as const

const CAPTURE_REFUSALS = {
  changed:
    'focus-changed: the front app changed while the screen was read. No input was sent; observe it again.',
  unavailable:
    'focus-lost: no window has the focus. No input was sent; activate the app of this task and observe it.',
  'jarn-frontmost':
    'jarn-frontmost: Jarn’s own window is in front. No input was sent; activate the app of this task and observe it.',
}

/**
 * `focusChanged` is set for each of these reasons, which makes `checkComputerFocus` add the fields
 * about a front change that the run caused.
 */
export const computerCaptureRefusal = (reason: keyof typeof CAPTURE_REFUSALS): ExecActionResult => ({
  ok: false,
  focusChanged: true,
  refusal: reason,
  error: CAPTURE_REFUSALS[reason],
})

/**
 * `seenWindows` is present only when the read made a new window listing.
 */
export type ComputerFocusState = FocusState & { seenWindows?: SeenWindows }
export type ComputerFocus = ReturnType<typeof createComputerFocus>

/** Reads which window has the focus, and authorises input only while that is the window that was observed. */
export function createComputerFocus(desktop: Desktop, run: RunState) {
  const { platform, helper, apps, windows, perception } = desktop
  const { pin, guard } = run
  const handBack = createHandBack(desktop, run)
  const cache = new FocusCache({
    enabled: () => focusCacheEnabled(platform.os.name),
    store: () => perception.live.front(),
    daemonReads: createDaemonFocusReads({
      macBackend: () => helper.getMacDaemonStack().backend,
      focusOwnerWindow: apps.focusOwnerWindow,
      selfPid: process.pid,
    }),
  })

  // Besides returning the owner, this replaces `run.lastFocusListing`, and does so before the
  // owner is known. `readComputerFocusState` relies on that to notice that a listing took place,
  // even one that yields no owner.
  async function listOwner(front: AppRef): Promise<WindowOwner | null> {
    const { windows: rows, caps } = await windows.listWindows({ fresh: true, quiet: true, axProbe: false })
    run.lastFocusListing = { rows, titlesReadable: caps.titles, at: Date.now() }
    return apps.focusOwnerWindow(rows, front, process.pid, caps.titles)
  }

  /** Only the task's own app is restored, never one that the user minimized meanwhile. */
  async function restoreMinimized(front: AppRef): Promise<WindowOwner | null> {
    if (!isTaskApp(pin.snapshot(), front)) return null
    const { windows: rows } = await windows.listWindows({ fresh: true, quiet: true })
    const row = rows.find(
      ({ app, bundle = '', minimized }) => minimized && sameApp({ name: app, bundle }, front),
    )
    // Null when no window of the app is minimized or when restoring it failed, so the caller gets
    // an owner only from a listing made afterwards.
    if (!row || !(await windows.unminimizeWindowFrame({ pid: row.pid, id: row.id })).ok) return null
    // The window needs a moment to appear. The rows read above still show it as minimized, hence
    // the second listing after the pause.
    await pause(UNMINIMIZE_MS)
    return listOwner(front)
  }

  // With Finder in front and no ordinary window as owner, the desktop itself can count as the
  // owner, under Finder's pid and a number that no real window has.
  async function surfaceOwner(front: AppRef): Promise<WindowOwner | null> {
    if (!sameApp(front, FINDER)) return null
    const finder = (await apps.runningAppsDetailed()).find(({ name, bundle = '' }) =>
      sameApp({ name, bundle }, FINDER),
    )
    return finder ? { pid: finder.pid, windowId: DESKTOP_WINDOW_ID } : null
  }

  async function readComputerFocusState(attempts?: number): Promise<ComputerFocusState> {
    // Kept to compare by identity below. If the cache answers without listing windows, the object
    // stays the same and the old rows are not passed on as seen by this read.
    const listingBefore = run.lastFocusListing
    const reads = cache.read({
      frontmost: () =>
        span('perception.frontmost', {}, async () => {
          const { name, bundle } = await run.readFront()
          return { name, bundle }
        }),
      windowOwner: (front) =>
        span('perception.windows', {}, () => listOwner(front), {
          endArgs: (owner) => ({ ok: owner !== null }),
        }),
    })
    const state = await readFocusState(
      {
        ...reads,
        guard,
        isJarn: run.isJarn,
        isSpaceSwitchPending: apps.isSpaceSwitchPending,
        // The hand-off can bring another app forward, so what the cache holds about the front is
        // dropped before it starts.
        async handOff() {
          cache.invalidate()
          return handBack()
        },
        pause: () => pause(FOCUS_PAUSE_MS),
        log: console.log,
        workspaceFront() {
          const front = perception.live.front()
          return front && { name: front.app, bundle: front.bundle }
        },
        restoreMinimized,
        surfaceOwner,
      },
      attempts,
    )
    const listing = run.lastFocusListing
    if (!listing || listing === listingBefore) return state
    // Windows that are off screen are left out. Two shown windows of pid 40 and one of pid 52 give
    // the pids 40, 40, 52, so the list can hold duplicates.
    const shown = listing.rows.filter(({ onScreen }) => onScreen).map(({ id, pid }) => ({ id, pid }))
    return { ...state, seenWindows: { windows: shown, pids: shown.map(({ pid }) => pid) } }
  }

  /** Marks a front change as the run's own when nobody has touched the computer since the run's last input. */
  function selfCausedFrontFields(state: FocusState | undefined): Partial<ExecActionResult> {
    // Without a state, or before the first input of the run (`lastActionAt` is 0), no change is
    // ascribed to the run. The result then holds at most the expected front app, if one is set.
    const { name = '', bundle = '', expectedFront } = state ?? {}
    const app =
      run.lastActionAt > 0 &&
      selfCausedFrontChange({
        front: name,
        isJarn: run.isJarn({ name, bundle }),
        expected: expectedFront,
        idle: run.userInputIdle(),
        sinceActionMs: Date.now() - run.lastActionAt,
      })
    if (!app) return expectedFront ? { expectedFront } : {}
    console.log(
      `[jarn-focus] the run's own action brought "${app}" forward with no hand on the machine: re-own it, not a pause`,
    )
    return { expectedFront: app, guard: SELF_CAUSED }
  }

  /** Null authorises the input, or with `captureOnly` a wait. */
  async function checkComputerFocus(
    observationId: unknown,
    captureOnly = false,
  ): Promise<ExecActionResult | null> {
    // Taken before the check runs, so the log shows what the guard held going into it.
    const expected = guard.diagnostic(observationId)
    // The guard receives only the owner; the closure keeps the rest of the state for the refusal
    // below. It stays undefined if the guard refuses without reading, and the log then gives the
    // reason as a mismatch.
    let state: ComputerFocusState | undefined
    const read = async () => {
      state = await readComputerFocusState()
      return state.owner
    }
    const refusal = await guard.check(observationId, read, captureOnly)
    if (!refusal) {
      run.memory.restore(observationId)
      return null
    }
    const { owner: actual = null, bundle: actualApp, reason, seenWindows } = state ?? {}
    const facts = { expected, actual, actualApp, reason: reason ?? 'owner-or-token-mismatch', captureOnly }
    console.log(`[jarn-focus] guard-refused ${JSON.stringify(facts)}`)
    // Logged only if this very read listed the windows, since facts from an older listing could
    // not explain the present refusal.
    if (seenWindows && run.lastFocusListing && (expected.owner || actual)) {
      const { rows, titlesReadable } = run.lastFocusListing
      const windowFacts = refusalWindowFacts(rows, expected.owner, actual, titlesReadable)
      console.log(`[jarn-focus] guard-refused windows ${JSON.stringify(windowFacts)}`)
    }
    // A reason means that the read itself ended without a usable owner, so the next read must not
    // reuse the cache. Its own message also replaces the guard's more general refusal.
    if (reason) cache.invalidate()
    const answer: ExecActionResult = reason ? computerCaptureRefusal(reason) : refusal
    // The added fields are spread last, so a `guard` marked as self-caused overrides one that is
    // already in the answer.
    return answer.focusChanged ? { ...answer, ...selfCausedFrontFields(state) } : answer
  }

  // Strictly `true` on macOS. On other systems, and for requests without the flag, `focusRefusal`
  // answers null without reading the focus.
  const requiresComputerFocus = ({ requireObservation }: ObservationRef) =>
    platform.os.name === 'darwin' && requireObservation === true

  return {
    readComputerFocusState,
    selfCausedFrontFields,
    requiresComputerFocus,

    /** Null also for a request that needs no check. */
    focusRefusal: async (request: ObservationRef, captureOnly = false) =>
      requiresComputerFocus(request) ? checkComputerFocus(request.observationId, captureOnly) : null,

    /** Whether a run that has only a read-only frame may activate its own app. */
    async bootstrapActivationAllowed(observationId: unknown, name: string): Promise<boolean> {
      const wanted = { name, bundle: '' }
      // Both must hold: the read-only frame is still the current one, and the name belongs to the
      // app of the armed task. Any other app is turned down before the front is read.
      if (!guard.bootstrapCurrent(observationId) || !isTaskApp(pin.snapshot(), wanted)) return false
      const front = await run.readFront()
      const { idleMs, source } = run.userInputIdle()
      // Raising the app must not interrupt the user. It is allowed if Jarn or the wanted app is
      // already in front, or if the user has been quiet for at least `USER_QUIET_MS`. An idle time
      // from source `none` is no evidence of quiet, however long it is.
      const allowed =
        run.isJarn(front) || sameApp(front, wanted) || (source !== 'none' && idleMs >= USER_QUIET_MS)
      const verdict = allowed
        ? 'allowed (no input; a fresh capture follows)'
        : `refused (input ${idleMs}ms ago, ${source})`
      console.log(
        `[jarn-focus] read-only frame: "${front.name || '?'}" is in front, not the frame's app; activation of the task's app "${name}" ${verdict}`,
      )
      return allowed
    },

    /** Call after every input, which may bring another window forward. */
    noteAction(): void {
      // The front app is unknown after an input, so both the observed front and the cached reads
      // are given up. `run.lastActionAt` is not set here.
      run.observedFront = null
      apps.noteFrontmostDisturbed()
      cache.noteAction()
      noteActionExecuted()
    },

    start(): void {
      // A raise that is announced, as `run.activate` does before it opens an app, makes the cached
      // front outdated just as an input does.
      apps.focusGuard.onIntendedRaise(() => {
        apps.noteFrontmostDisturbed()
        cache.invalidate()
      })
    },
  }
}
