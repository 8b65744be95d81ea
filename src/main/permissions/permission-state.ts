/*
 * Combines what the native helper, the process itself and real capture attempts say about
 * permissions into one state. On a Mac a refresh asks the helper, stores its words in `mirror` and
 * emits the differences; synchronous reads then use that copy, or the process's own view before
 * the first refresh. The microphone is read live and never from the helper. A failed capture is
 * latched separately and masks the screen permission until a later check succeeds. Other systems
 * skip the helper and count all but the microphone as granted.
 */
import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { Permissions } from '../../platform/permissions.ts'
import type {
  MissingPermission,
  PermissionId,
  PermissionState,
  PermissionStatus,
  PermissionValue,
} from '../../shared/ipc/permissions.ts'
import { createListeners } from '../../shared/util/listeners.ts'
import { settledWithin } from '../../shared/util/settled-within.ts'
import { asStatus, type NativePermissions } from './native-permissions.ts'

/**
 * Limits both the wait for the helper and each test of screen capture.
 */
export const PERMISSION_REFRESH_TIMEOUT_MS = 6500
export const CAPTURE_RECOVERY_MIN_INTERVAL_MS = 10_000

export const DEFAULT_SCOPE: readonly PermissionId[] = ['screen', 'ax']

const PERM_META: Record<PermissionId, { name: string; why: string }> = {
  screen: { name: 'Screen Recording', why: 'Jarn needs it to see what is on your screen.' },
  ax: { name: 'Accessibility', why: 'Jarn needs it to click and type for you.' },
  mic: { name: 'Microphone', why: 'Jarn needs it to hear you.' },
}
const MIC_NOT_DETERMINED_WHY = 'Jarn needs it to hear you. macOS asks when you next talk to Jarn.'

const CAPTURE_STUCK =
  'macOS screen capture stopped responding. Jarn will keep retrying. If this does not clear, choose Recheck.'
const CAPTURE_REFUSED =
  'Jarn could not access screen capture for this copy of the app. Review Screen Recording access, then choose Recheck.'

export type PermissionGrant = 'screen' | 'ax' | 'input' | 'mic'

/** The last known status of the permissions that a running process can't re-read. */
type PermissionWords = Record<'screen' | 'ax' | 'input', PermissionStatus>

interface PermissionStateDeps extends Pick<NativePermissions, 'nativePermCheck' | 'invalidatePermCache'> {
  os: Pick<OperatingSystem, 'name'>
  permissions: Pick<Permissions, 'mediaStatus' | 'trustedForAccessibility'>
  screensAvailable(timeoutMs: number): Promise<boolean>
  /**
   * Replaces the clock that spaces out recovery attempts; Date.now by default.
   */
  now?(): number
}

export type PermissionStates = ReturnType<typeof createPermissionState>

/**
 * Serves every permission, not just the microphone. 'restricted' becomes 'denied', since the user
 * is equally without access, and 'not-determined' becomes 'unknown'.
 */
function micStateFromToken(status: PermissionStatus): PermissionValue {
  if (status === 'restricted') return 'denied'
  return status === 'granted' || status === 'denied' ? status : 'unknown'
}

/** The single source of Jarn's permission state. */
export function createPermissionState(deps: PermissionStateDeps) {
  const { os, permissions, nativePermCheck, invalidatePermCache, screensAvailable, now = Date.now } = deps
  const mac = os.name === 'darwin'
  const listeners = createListeners<[grant: PermissionGrant, value: PermissionValue]>(
    '[jarn-desktop] permissions',
  )
  /** The native helper's view; set by the first refresh. */
  let mirror: PermissionWords | undefined
  // The running refresh, shared by callers and cleared when it settles.
  let refresh: Promise<PermissionState> | undefined
  /** The forced refresh that follows the running one. */
  let nextRefresh: Promise<PermissionState> | undefined
  // Stays 'unknown' until a caller reports a result through `noteAutomation`.
  let automation: PermissionValue = 'unknown'

  /** Set while capturing fails although it is granted: the line to show. */
  let screenCaptureError: string | undefined
  // Counts failures, so that a check can tell whether a new one came in while it was waiting.
  let captureFailureRevision = 0
  let captureCheck: Promise<void> | undefined
  // Minus infinity makes the first recovery attempt pass the interval test at any clock value.
  let recoveredAt = Number.NEGATIVE_INFINITY

  function mediaStatus(kind: 'microphone' | 'screen'): PermissionStatus {
    try {
      return asStatus(permissions.mediaStatus(kind))
    } catch {
      // A status that can't be read must not look like a refusal.
      return 'unknown'
    }
  }
  const micStatusToken = () => mediaStatus('microphone')
  const screenAccessStatus = () => mediaStatus('screen')

  function accessibilityStatus(): PermissionStatus {
    try {
      // False asks for the status without raising the system's prompt.
      return permissions.trustedForAccessibility(false) ? 'granted' : 'denied'
    } catch {
      return 'unknown'
    }
  }

  function permissionWords(): PermissionWords {
    if (!mac) return { screen: 'granted', ax: 'granted', input: 'granted' }
    // Once set, `mirror` wins as a whole: an 'unknown' from the helper is not filled in from the
    // process's own status.
    return mirror ?? { screen: screenAccessStatus(), ax: accessibilityStatus(), input: 'unknown' }
  }

  function getPermissionState(): PermissionState {
    const { screen, ax, input } = permissionWords()
    const state: PermissionState = {
      screenRecording: micStateFromToken(screen),
      accessibility: micStateFromToken(ax),
      automation: mac ? automation : 'granted',
      microphone: os.name === 'linux' ? 'granted' : micStateFromToken(micStatusToken()),
      inputMonitoring: micStateFromToken(input),
    }
    // The latched error overrides whatever the helper said, so a granted permission still shows as
    // 'unknown' while capture fails.
    return mac && screenCaptureError ? { ...state, screenRecording: 'unknown', screenCaptureError } : state
  }

  async function readAfresh(): Promise<PermissionState> {
    // A helper that takes too long is treated like one without an answer: all three words become
    // 'unknown'.
    const snapshot = await settledWithin(nativePermCheck(), PERMISSION_REFRESH_TIMEOUT_MS, null)
    const { screen, ax, input } = snapshot ?? { screen: 'unknown', ax: 'unknown', input: 'unknown' }
    const before = mirror
    const next: PermissionWords = { screen, ax, input }
    // Stored before the events go out, so a listener that reads the state already sees the new
    // values.
    mirror = next
    for (const grant of ['ax', 'input', 'screen'] as const) {
      const value = micStateFromToken(next[grant])
      // 'unknown' is never announced, but it is remembered. Going from granted to unknown emits
      // nothing, and going back to granted emits 'granted' again.
      if (value === 'unknown' || (before && value === micStateFromToken(before[grant]))) continue
      listeners.emit(grant, value)
    }
    return getPermissionState()
  }

  // Concurrent callers share one helper check. A forced call that meets a running check waits for
  // it and then starts another, and further forced calls share that follow-up.
  function refreshPermissionState(force = false): Promise<PermissionState> {
    if (!mac) return Promise.resolve(getPermissionState())
    if (refresh === undefined) {
      // Without this, `nativePermCheck` could answer from its cache and the refresh would see no
      // change.
      if (force) invalidatePermCache()
      refresh = readAfresh().finally(() => {
        refresh = undefined
      })
      return refresh
    }
    if (!force) return refresh
    // The running one may have begun before the change that the caller looks for.
    const again = () => {
      // Cleared first, so that a forced call made during the follow-up can queue a further one.
      nextRefresh = undefined
      return refreshPermissionState(true)
    }
    // Passed for both outcomes: the follow-up has to run even if the earlier refresh failed.
    nextRefresh ??= refresh.then(again, again)
    return nextRefresh
  }

  function noteScreenCaptureFailure({ transient = false } = {}): void {
    screenCaptureError = transient ? CAPTURE_STUCK : CAPTURE_REFUSED
    captureFailureRevision += 1
  }

  async function checkCapture(): Promise<void> {
    // Must be read before the wait. If it is 3 here and 4 afterwards, a capture failed in the
    // meantime and the success found here may not clear the error.
    const revision = captureFailureRevision
    const available = await screensAvailable(PERMISSION_REFRESH_TIMEOUT_MS)
    // Read after the wait, as a refresh may have replaced `mirror` by then.
    const granted = mirror?.screen === 'granted'
    // With the permission granted, the failure is described as capture being stuck; otherwise the
    // text points to Screen Recording access.
    if (!available) noteScreenCaptureFailure({ transient: granted })
    else if (revision === captureFailureRevision && granted) screenCaptureError = undefined
  }

  function recheckScreenCapture(): Promise<void> {
    // Callers that come while a check runs get that check's promise, so capture is tested once for
    // all of them.
    captureCheck ??= checkCapture().finally(() => {
      captureCheck = undefined
    })
    return captureCheck
  }

  return {
    micStatusToken,
    screenAccessStatus,
    accessibilityTrusted: () => accessibilityStatus() === 'granted',
    permissionWords,
    /** Returns the cached state plus what the system reports synchronously. */
    getPermissionState,
    /** Asks the native helper first. */
    refreshPermissionState,
    emitPermissionChange: listeners.emit,
    onPermissionChange: listeners.add,

    /** Automation can't be queried, so callers that control another application report the result. */
    noteAutomation(value: PermissionValue): void {
      automation = value
    },
    automationHint: () => automation,

    /** Screen Recording is granted, but this process gets it only after a restart. */
    screenGrantPendingRelaunch: () =>
      mac && mirror?.screen === 'granted' && screenAccessStatus() !== 'granted',

    noteScreenCaptureFailure,
    recheckScreenCapture,
    /** Tests whether capture works again. Returns true when nothing is known to block it. */
    async recoverTransientCaptureFailure(osGrant: string): Promise<boolean> {
      if (!screenCaptureError) return true
      if (!mac || osGrant !== 'granted') return false
      // The pause does not apply while a check is running, because joining it costs no further
      // capture attempt.
      if (now() - recoveredAt < CAPTURE_RECOVERY_MIN_INTERVAL_MS && !captureCheck) return false
      // Set before the first await, so that a caller arriving during the refresh is already held
      // back.
      recoveredAt = now()
      // Has to come before the capture check, which clears the error only if `mirror` says that
      // screen is granted.
      await refreshPermissionState(true)
      await recheckScreenCapture()
      console.log(
        `[jarn-desktop] screen capture recovery: ${screenCaptureError ? 'still unavailable' : 'sources are back, latch cleared'}`,
      )
      return !screenCaptureError
    },

    // Builds the rows from the stored state without asking the helper, so callers that need
    // current values refresh first. The order is screen, ax, mic, whatever the scope's order.
    buildMissingList(scope: readonly PermissionId[] = DEFAULT_SCOPE): MissingPermission[] {
      const state = getPermissionState()
      const missing: MissingPermission[] = []
      const add = (id: PermissionId, rest: Partial<MissingPermission> = {}) => {
        // `rest` is spread last, so its `why` and `action` replace the defaults.
        if (scope.includes(id)) missing.push({ id, ...PERM_META[id], action: 'settings', ...rest })
      }
      // Before the helper has answered, an unreadable permission does not count as missing.
      const lacks = (value: PermissionValue) =>
        value === 'denied' || (value === 'unknown' && mirror !== undefined)
      // A latched error lists the screen even before the first refresh, when 'unknown' alone would
      // not.
      if (lacks(state.screenRecording) || state.screenCaptureError) {
        add('screen', state.screenCaptureError ? { why: state.screenCaptureError } : {})
      }
      if (lacks(state.accessibility)) add('ax')
      if (state.microphone === 'denied') add('mic')
      else if (state.microphone === 'unknown' && os.name !== 'win32') {
        // 'unknown' gets this far only on macOS: Windows is excluded above and Linux always
        // reports 'granted'.
        add('mic', { why: MIC_NOT_DETERMINED_WHY, action: 'prompt' })
      }
      return missing
    },
  }
}
