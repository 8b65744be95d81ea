/*
 * Merges two views of the permissions into one answer for onboarding: the statuses this process
 * sees, and those a native probe reports. The own statuses are read first, then the probe is
 * awaited, and the merged booleans go to analytics before they are returned with the detailed
 * statuses.
 */
import type { PermissionGrants, PermissionStatus } from '../../shared/ipc/permissions.ts'
import type { NativePermissions } from './native-permissions.ts'
import type { PermissionStates } from './permission-state.ts'

export interface PermissionGrantsDeps {
  states: Pick<PermissionStates, 'accessibilityTrusted' | 'micStatusToken' | 'screenAccessStatus'>
  nativePermCheck: NativePermissions['nativePermCheck']
  hideSettingsPointer(): void
  countedApp(): string
  /** Reports the grants to analytics. */
  setPermissionsProfile(grants: Record<'mic' | 'screen' | 'ax' | 'input', boolean>): void
}

/** The helper sees changes that this process doesn't, so its status takes precedence. */
function mergeScreenStatus(native: PermissionStatus | undefined, own: PermissionStatus): PermissionStatus {
  // With own `denied` and native `granted` the result is `granted`; an own `granted` stands
  // whatever the helper says.
  if (own === 'granted' || native === undefined || native === 'unknown') return own
  return native
}

/** Reads the permissions for the onboarding pages. */
export async function readPermissionGrants(deps: PermissionGrantsDeps): Promise<PermissionGrants> {
  const { states, nativePermCheck, hideSettingsPointer, setPermissionsProfile } = deps
  const ownAccessibility = states.accessibilityTrusted()
  const micStatus = states.micStatusToken()
  const ownScreen = states.screenAccessStatus()
  // A failed probe becomes null instead of rejecting: the own statuses then decide, `input` counts
  // as granted, and `nativeProbe` tells the caller so.
  const native = await nativePermCheck().catch(() => null)

  const screenStatus = mergeScreenStatus(native?.screen, ownScreen)
  const grants = {
    mic: micStatus === 'granted',
    screen: screenStatus === 'granted',
    ax: ownAccessibility || native?.ax === 'granted',
    input: native === null || native.input === 'granted',
  }
  // The microphone plays no part in this condition.
  if (grants.screen && grants.ax && grants.input) hideSettingsPointer()
  setPermissionsProfile(grants)
  return {
    ...grants,
    micStatus,
    screenStatus,
    screenNeedsRelaunch: native?.screen === 'granted' && ownScreen !== 'granted',
    nativeProbe: native !== null,
    ...(deps.countedApp() !== 'Jarn' && { countedApp: deps.countedApp() }),
  }
}
