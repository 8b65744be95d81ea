import type { MenuRow } from '../../platform/menus.ts'
import type { Platform } from '../../platform/platform.ts'
import { reportError } from '../logging/error-reports.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

/** The user's preference. */
const KEY_ENABLED = 'openAtLogin'
/** True once the default was applied. */
const KEY_ADOPTED = 'openAtLoginAdopted'
const DEFAULT_OPEN_AT_LOGIN = true

interface LoginItemState {
  openAtLogin: boolean
  /** The system's status text; "unavailable" when it did not answer. */
  status: string
  wasOpenedAtLogin: boolean
}

interface LoginItemInput {
  adopted: boolean
  stored: boolean | null
  osStatus: string
  osOpenAtLogin: boolean
  /** This launch runs another version than the last one. */
  versionChanged: boolean
}

interface LoginItemDecision {
  action: 'apply-default' | 'keep' | 'reassert' | 'adopt-os'
  /** The preference in effect. */
  value: boolean
}

/** Decides which side wins when the user's preference and the system's registration differ. */
function decideLoginItem(input: LoginItemInput): LoginItemDecision {
  const { adopted, stored, osStatus, osOpenAtLogin, versionChanged } = input
  const wish = stored ?? DEFAULT_OPEN_AT_LOGIN
  // The user may have decided in a copy that could not register itself.
  if (!adopted) return { action: 'apply-default', value: wish }
  if (osStatus === 'unavailable' || osOpenAtLogin === wish) return { action: 'keep', value: wish }
  if (wish && versionChanged) return { action: 'reassert', value: true }
  return { action: 'adopt-os', value: osOpenAtLogin }
}

interface LoginItemDeps {
  platform: Pick<Platform, 'application' | 'loginItem' | 'os'>
  settings: KeyValueStore
  /** The version that ran last; empty when unknown. */
  lastRunVersion(): string
}

export type LoginItem = ReturnType<typeof createLoginItem>

/** Starts Jarn at login according to the user's preference. */
export function createLoginItem({ platform, settings, lastRunVersion }: LoginItemDeps) {
  const { application, loginItem, os } = platform
  const loginItemPlatform = os.name !== 'linux'
  /** A development build can't be started at login. */
  const available = loginItemPlatform && application.packaged
  const systemName = os.name === 'win32' ? 'Windows' : 'macOS'
  let openAtLogin = false

  /** Only a copy in a permanent location may register itself. */
  function cannotApplyReason(): string | undefined {
    if (!application.packaged) return 'not a packaged build'
    const { executable } = application.paths
    if (executable.startsWith('/Volumes/') || executable.includes('/AppTranslocation/')) {
      return 'not in the Applications folder'
    }
    return undefined
  }

  function readStored(key: string): unknown {
    try {
      return settings.get(key)
    } catch {
      return undefined
    }
  }
  function store(key: string, value: boolean): void {
    try {
      settings.set(key, value)
    } catch {
      // The next launch decides again.
    }
  }

  function osSettings(): LoginItemState {
    try {
      const settings = loginItem.read()
      return { ...settings, status: settings.status ?? 'unknown' }
    } catch {
      return { openAtLogin: false, status: 'unavailable', wasOpenedAtLogin: false }
    }
  }

  function apply(wish: boolean, why: string): void {
    const obstacle = cannotApplyReason()
    if (obstacle) {
      console.log(
        `[jarn-desktop] login item: NOT applied (${obstacle}) — preference recorded as openAtLogin=${wish}`,
      )
      return
    }
    try {
      loginItem.write(wish)
    } catch (error) {
      console.warn('[jarn-desktop] login item: the system refused the registration', error)
      reportError(error, { where: 'login_item.apply', data: { requested: String(wish), why } })
      return
    }
    const { openAtLogin: value, status } = osSettings()
    console.log(
      `[jarn-desktop] login item → requested openAtLogin=${wish} (${why}) | ${os.name} reports openAtLogin=${value} status=${status}`,
    )
    // macOS reports an item that awaits the user's approval as off, which is not a failure.
    if (wish && status === 'requires-approval') {
      reportError('login item registered but macOS is holding it for user approval', {
        where: 'login_item.requires_approval',
        level: 'warning',
        data: { osStatus: status, why },
      })
    } else if (value !== wish) {
      reportError('login item registration did not take effect; Jarn will not launch at login', {
        where: 'login_item.apply',
        data: { requested: String(wish), osOpenAtLogin: String(value), osStatus: status, why },
      })
    }
  }

  function setOpenAtLogin(wish: boolean): void {
    store(KEY_ENABLED, wish)
    openAtLogin = wish
    apply(wish, 'user')
  }

  return {
    getOpenAtLogin: () => openAtLogin,
    setOpenAtLogin,

    /** Reconciles the preference with the system. Call it before the running version is recorded. */
    initLoginItem(): void {
      if (!loginItemPlatform) return
      const enabled = readStored(KEY_ENABLED)
      const stored = typeof enabled === 'boolean' ? enabled : null
      if (cannotApplyReason()) {
        openAtLogin = stored ?? DEFAULT_OPEN_AT_LOGIN
        return
      }
      const { openAtLogin: osOpenAtLogin, status } = osSettings()
      const [previous, running] = [lastRunVersion(), application.version]
      const { action, value } = decideLoginItem({
        adopted: readStored(KEY_ADOPTED) === true,
        stored,
        osStatus: status,
        osOpenAtLogin,
        versionChanged: previous !== '' && running !== '' && previous !== running,
      })
      openAtLogin = value
      if (action === 'apply-default') {
        store(KEY_ADOPTED, true)
        store(KEY_ENABLED, value)
        apply(value, 'first-run')
      } else if (action === 'reassert') {
        console.log(
          `[jarn-desktop] login item: preference is ${value} but ${systemName} says ${osOpenAtLogin} (status ${status}) right after ${previous} → ${running} — the update dropped the registration; re-asserting it`,
        )
        apply(value, 'version-change')
      } else if (action === 'adopt-os') {
        store(KEY_ENABLED, value)
        console.log(
          `[jarn-desktop] login item: preference said ${stored ?? DEFAULT_OPEN_AT_LOGIN}, ${systemName} says ${value} (status ${status}) — adopting the OS value`,
        )
      }
    },

    /** The line about the login item in the log's banner. */
    describeLoginItem(): string {
      if (!loginItemPlatform) return `login item n/a (${os.name})`
      const { openAtLogin: value, status, wasOpenedAtLogin } = osSettings()
      const obstacle = cannotApplyReason()
      return [
        `login openAtLogin=${openAtLogin}`,
        `${os.name} openAtLogin=${value} status=${status}`,
        `wasOpenedAtLogin=${wasOpenedAtLogin}`,
        ...(obstacle ? [`${obstacle}: NOT applied to ${os.name}`] : []),
      ].join(' | ')
    },

    available: () => available,

    /** The tray's toggle. `rebuild` redraws the menu. */
    loginItemRow(rebuild: () => void): MenuRow[] {
      if (!available) return []
      const row: MenuRow = {
        kind: 'checkbox',
        label: 'Start Jarn at login',
        checked: openAtLogin,
        click(checked) {
          setOpenAtLogin(checked)
          rebuild()
        },
      }
      return [{ kind: 'separator' }, row, { kind: 'separator' }]
    },
  }
}
