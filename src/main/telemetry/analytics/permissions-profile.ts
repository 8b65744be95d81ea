/*
 * Turns repeated permission checks into grant events and profile properties. Each check is
 * compared with the remembered state, which survives restarts; a change from off to on is tracked,
 * and the new state is remembered. The summary then goes through `setChangedProps`, so an
 * unchanged check sends nothing new.
 */
import { PERMISSION_NAMES } from '../../../shared/analytics/events.ts'
import { remember, withAnalytics } from './client.ts'
import { setChangedProps } from './person.ts'
import { track } from './track.ts'

type Permission = keyof typeof PERMISSION_NAMES

/** Reports the current permission grants. May be called on every check. */
export function setPermissionsProfile(grants: Record<Permission, boolean>): void {
  withAnalytics((client) => {
    const seen = { ...client.permissionsSeen }
    const names = Object.entries(PERMISSION_NAMES) as [Permission, string][]
    // A permission that was never seen is undefined, which differs from false too, so the first
    // check stores all of them.
    const changed = names.filter(([key]) => seen[key] !== (grants[key] === true))
    for (const [key, permission] of changed) {
      // The first check can't tell when the permission was granted.
      if (seen[key] === false) track('permission_granted', { permission, source: 'status_poll' })
      // A withdrawn permission is stored as false, so granting it again is tracked again.
      seen[key] = grants[key] === true
    }
    if (changed.length > 0) remember(client, { permissionsSeen: seen })

    const granted = names.filter(([key]) => seen[key]).length
    setChangedProps({
      permission_mic: seen.mic,
      permission_screen: seen.screen,
      permission_accessibility: seen.ax,
      permission_input_monitoring: seen.input,
      permissions_granted: granted === names.length ? 'all' : granted === 0 ? 'none' : 'partial',
    })
  })
}
