import type { Permissions } from '../program/back.ts'
import type { MacSystem } from './system/functions.ts'
import type { Objects } from './system/objects.ts'

const wordOf = (granted: boolean) => (granted ? 'granted' : 'denied')

/** The system remembers its answers for the life of a process, so Jarn checks in a fresh one. */
export function createPermissions({ functions: mac, constant }: MacSystem, objects: Objects): Permissions {
  const askForAccessibility = () =>
    objects.release(() => {
      const options = objects.dictionary([[constant('kAXTrustedCheckOptionPrompt'), objects.yes()]])
      return mac.AXIsProcessTrustedWithOptions(options)
    })

  const requests = {
    ax: askForAccessibility,
    screen: () => mac.CGRequestScreenCaptureAccess(),
    input: () => mac.CGRequestListenEventAccess(),
  }

  return {
    check: () => ({
      ax: wordOf(mac.AXIsProcessTrusted()),
      screen: wordOf(mac.CGPreflightScreenCaptureAccess()),
      input: wordOf(mac.CGPreflightListenEventAccess()),
      mic: 'unknown',
    }),
    async request(permission) {
      // The helper doesn't record, and the application asks for itself.
      if (permission === 'mic') return { granted: false, status: 'unknown' }
      const granted = requests[permission]()
      return { granted, status: wordOf(granted) }
    },
  }
}
