import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { PermissionPane } from '../../shared/ipc/permissions.ts'

const PRIVACY_URL = 'x-apple.systempreferences:com.apple.preference.security'

/** The pages of System Settings, on a Mac. */
export const PANE_URL: Record<PermissionPane, string> = {
  screen: 'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture',
  ax: 'x-apple.systempreferences:com.apple.preference.security?Privacy_Accessibility',
  mic: 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone',
  automation: 'x-apple.systempreferences:com.apple.preference.security?Privacy_Automation',
  input: 'x-apple.systempreferences:com.apple.preference.security?Privacy_ListenEvent',
}
const WINDOWS_MIC_URL = 'ms-settings:privacy-microphone'

const OPEN = '/usr/bin/open'
const OPEN_TIMEOUT_MS = 5000

export interface OpenedPane {
  /** Whether any settings window opened. */
  opened: boolean
  /** Whether it is the one that was asked for. */
  exact: boolean
}

export function isPermissionPane(value: unknown): value is PermissionPane {
  return typeof value === 'string' && Object.hasOwn(PANE_URL, value)
}

/** Opens a permission's page in the system's settings, or the closest page that opens. */
export async function launchPermissionPane(
  os: Pick<OperatingSystem, 'name' | 'run' | 'openAddress'>,
  pane: PermissionPane,
): Promise<OpenedPane> {
  const nothing = { opened: false, exact: false }
  if (os.name === 'win32' && pane === 'mic') {
    return os.openAddress(WINDOWS_MIC_URL).then(
      () => ({ opened: true, exact: true }),
      () => nothing,
    )
  }
  if (os.name !== 'darwin') return nothing
  for (const target of [[PANE_URL[pane]], [PRIVACY_URL], ['-b', 'com.apple.systempreferences']]) {
    try {
      const { code } = await os.run(OPEN, target, { timeoutMs: OPEN_TIMEOUT_MS })
      if (code === 0) return { opened: true, exact: target[0] === PANE_URL[pane] }
    } catch {
      // The next address is tried.
    }
  }
  return nothing
}
