import { isCredentialApp } from '../apps/app-classes.ts'
import { isTerminalTarget } from '../focus/app-keys.ts'

type MenuAppRefusal = 'app-unknown' | 'terminal-app-denied' | 'credential-app-denied'

/** Returns why an application's menus may not be used. `bundle` is the executable on Windows. */
export function menuAppRefusal(app: { name: string; bundle: string }): MenuAppRefusal | null {
  if (!app.bundle) return 'app-unknown'
  // A terminal's menus paste commands and run them, a password manager's copy passwords.
  if (isTerminalTarget(app.name, app.bundle)) return 'terminal-app-denied'
  return isCredentialApp(app) ? 'credential-app-denied' : null
}
