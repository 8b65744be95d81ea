/*
 * Opens apps, files, settings pages and addresses, and ties the result to the run. On Windows a
 * name is tried as a path, then as a settings page, then as an installed app; elsewhere the run
 * activates the app by its name. Outside Windows, and for addresses from `handleOpenUrl`, the
 * opened app becomes the expected front and the pin, but only if the arm epoch is the same as
 * before the open. The app inventory is invalidated after an attempt, since an open can change
 * what is running.
 */
import { access } from 'node:fs/promises'
import type { ExecActionResult, OpenUrlRequest } from '../../../../shared/ipc/computer-acts.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { APP_NAME_MAX } from '../../../desktop/apps/app-identity.ts'
import { winLaunchNames } from '../../../desktop/apps/windows-apps.ts'
import { runsOnOpen } from '../../../desktop/apps/windows-files.ts'
import { winSettingsUri } from '../../../desktop/apps/windows-settings.ts'
import { ANY_FRONT } from '../../../desktop/focus/computer-focus-guard.ts'
import type { Checks } from '../executor/checks.ts'
import type { Desktop } from '../executor/deps.ts'

const WIN_LAUNCH_WINDOW_WAIT_MS = 4000
/**
 * Matches a drive path such as "C:\" or "c:/", and two leading slashes of either kind. Network
 * paths are matched too, so that they meet the refusal for files and are not looked up as app
 * names.
 */
const WIN_PATH_RE = /^(?:[a-z]:[\\/]|[\\/]{2})/i

export interface OpenAppResult extends ExecActionResult {
  /** Undoes the pin when the run has ended meanwhile. */
  pin?: number
  /**
   * Set only when the launched target was a path that ends in ".exe".
   */
  exe?: string
}

function logged<Result extends ExecActionResult>(what: string, result: Result): Result {
  console.log(`[jarn-desktop] openApp ${what} → ${result.ok ? 'ok' : `FAILED: ${result.error}`}`)
  return result
}

/** Opens apps and addresses, and makes what a run opens its pinned app. */
export function createOpenOps({ platform, apps, windows }: Desktop, { run, focus }: Checks) {
  const { pin, guard } = run

  // Normalises the slashes first, so that one test covers both spellings:
  // "//server/share/notes.txt" is refused as a network share. That refusal must stay ahead of
  // `access`, which would contact the other computer.
  async function openWindowsFile(given: string): Promise<OpenAppResult> {
    const path = given.replaceAll('/', '\\')
    if (path.startsWith('\\\\'))
      return { ok: false, error: 'network-share: opening a file on another computer needs the user' }
    if (runsOnOpen(path))
      return { ok: false, error: 'executable: running a program or script needs the user' }
    const exists = await access(path).then(
      () => true,
      () => false,
    )
    if (!exists) return { ok: false, error: `no file at "${path}"` }
    return logged(
      `(file) "${path}"`,
      await apps.launchWindowsTarget({ kind: 'path', value: path, via: 'file' }),
    )
  }

  async function openOnWindows(name: string): Promise<OpenAppResult> {
    if (WIN_PATH_RE.test(name)) return openWindowsFile(name)
    const uri = winSettingsUri(name)
    if (uri)
      return logged(
        `(settings) "${name}"`,
        await apps.launchWindowsTarget({ kind: 'uri', value: uri, via: 'protocol' }),
      )
    const target = await apps.resolveWindowsApp(name)
    if (!target) {
      console.log(
        `[jarn-desktop] openApp "${name}" → FAILED: no app by that name is installed on this machine`,
      )
      return { ok: false, error: `no Windows app named "${name}"` }
    }
    const { kind, value, via } = target
    const launched = logged(`"${name}" → ${kind}:${value} (${via})`, await apps.launchWindowsTarget(target))
    if (!launched.ok) return launched
    // Waits up to four seconds for the window, but only logs what came of it. An app that started
    // without coming to the front still counts as opened.
    const raised = await windows.winRaiseAppWindow(
      { names: winLaunchNames(name, target) },
      WIN_LAUNCH_WINDOW_WAIT_MS,
    )
    const [outcome, detail] = raised.ok ? ['up and in front', raised.method] : ['not raised', raised.error]
    console.log(`[jarn-desktop] openApp "${name}" → window ${outcome} after ${raised.waitedMs}ms (${detail})`)
    return kind === 'path' && /\.exe$/i.test(value) ? { ...launched, exe: value } : launched
  }

  return {
    openOnWindows,

    async handleOpenApp(given: unknown): Promise<OpenAppResult> {
      const name = trimmedText(given, APP_NAME_MAX)
      if (!name) return { ok: false, error: 'empty' }
      // Read before anything is awaited, to be compared once the app is open.
      const epoch = pin.armEpoch()
      if (platform.os.name === 'win32') return openOnWindows(name).finally(apps.invalidateInventory)

      const error = await run.activate({ name })
      const result = logged(`"${name}"`, error ? { ok: false, error } : { ok: true })
      apps.invalidateInventory()
      if (error) return result
      // A changed epoch means that a pin set now would land on a run that did not ask for this
      // app. The open itself still succeeded, so its result is returned.
      if (pin.armEpoch() !== epoch) {
        console.log(
          `[jarn-desktop] openApp "${name}" → the run it was for ended or another began during the open; not pinned`,
        )
        return result
      }
      guard.setExpectedFront(name)
      // The token is handed out only if the pin was accepted, so a caller has nothing to undo
      // otherwise.
      return pin.pin({ name }, 'open') ? { ok: true, pin: pin.pinToken() } : result
    },

    /** For a link that the user clicked in one of Jarn's pages. A run that is under way keeps its app. */
    handleOpenLink({ url }: Partial<OpenUrlRequest>): Promise<ExecActionResult> {
      apps.focusGuard.intendedRaise()
      // Only the address is passed on. An `appName` in the request does not choose which app opens
      // the link.
      return apps.openExternalUrl(textOr(url, '')).finally(apps.invalidateInventory)
    },

    async handleOpenUrl(request: Partial<OpenUrlRequest>): Promise<ExecActionResult> {
      const epoch = pin.armEpoch()
      // The check comes before the raise is announced, so a refused request leaves the focus guard
      // as it was.
      const refusal = await focus.focusRefusal(request)
      if (refusal) return refusal
      apps.focusGuard.intendedRaise()
      const appName = trimmedText(request.appName, APP_NAME_MAX)
      const result = await apps.openExternalUrl(textOr(request.url, ''), appName, {
        newWindow: request.newWindow === true,
      })
      if (result.ok && pin.armEpoch() === epoch) {
        // The app that really opened the address outranks the requested one. If neither is known,
        // any front app is accepted and the old pin is released, because the run can no longer be
        // held to its earlier app.
        const name = result.app || appName
        guard.setExpectedFront(name || ANY_FRONT)
        if (name) pin.pin({ name }, 'open')
        else pin.release()
      }
      apps.invalidateInventory()
      return result
    },
  }
}
