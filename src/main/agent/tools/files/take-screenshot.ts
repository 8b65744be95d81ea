/*
 * Pictures the whole screen or one window, and returns the PNG bytes with words for what they
 * show. The two permission checks come first, so a call refused there lists no windows and
 * captures nothing. A target other than the screen is resolved by `windowOf` to one open window,
 * which then has to pass the privacy check before it is captured.
 */
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import type { PngCapture } from '../../../desktop/perception/capture/png.ts'
import { identityOf, sensitiveScreen } from '../../../desktop/perception/privacy/sensitive-screen.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import type { Handles } from '../../names/handles.ts'
import type { LoopFront } from '../../situation/readers.ts'
import { Refusal } from './refusal.ts'

const TITLE_MAX = 80

export interface TakeScreenshotDeps extends Pick<PngCapture, 'captureDisplayPng' | 'captureWindowPng'> {
  screenCaptureAllowed(): boolean
  screenRecordingGranted(): boolean
  listWindows: Windows['listWindows']
  handles: Pick<Handles, 'get'>
  userFront(): Promise<LoopFront | null>
}

export type TakeScreenshot = ReturnType<typeof createTakeScreenshot>

/** Pictures the screen or one window at full size, for a file that the user asked for. */
export function createTakeScreenshot(deps: TakeScreenshotDeps) {
  async function windowOf(target: string) {
    const handle = deps.handles.get(target)
    if (handle && handle.kind !== 'window')
      throw new Refusal(
        'not_a_window',
        `${target} is inside a window: focus it first (open), then screenshot front`,
      )
    // If the front cannot be read, `front` is null and the word itself is looked up as an app name
    // below, which normally ends in `no_window`.
    const front = /^front$/i.test(target) ? await deps.userFront().catch(() => null) : null
    const windowId = handle?.windowId ?? front?.windowId
    const name = (front?.app ?? target).toLowerCase()
    const { windows } = await deps.listWindows({ quiet: true, fresh: true })
    // With a window id only that window matches, and an id of 0 counts as none. Otherwise the
    // whole app name must match, ignoring case. The lowest `z` wins: of two Notes windows at 3 and
    // 1, the one at 1 is taken.
    const [window] = windows
      .filter(({ id, app }) => (windowId ? id === windowId : app.toLowerCase() === name))
      .sort((a, b) => a.z - b.z)
    // This also covers a handle whose window is no longer in the list.
    if (!window) throw new Refusal('no_window', `no open window for ${target}`)
    return window
  }

  /** The target is "screen", "front", a handle or an app name. `of` names what was pictured. Throws a `Refusal`. */
  return async function take(target: string): Promise<{ png: Uint8Array; of: string }> {
    if (!deps.screenCaptureAllowed())
      throw new Refusal('capture_off', 'Screen capture is off in Jarn settings')
    if (!deps.screenRecordingGranted())
      throw new Refusal('no_screen_permission', 'macOS has not allowed Jarn to record the screen')
    if (/^(?:screen|desktop|display)$/i.test(target)) {
      const png = await deps.captureDisplayPng()
      if (!png) throw new Refusal('capture_failed', 'the screen could not be pictured')
      return { png, of: 'the screen' }
    }

    const window = await windowOf(target)
    const { app, id, title } = window
    // This has to stay ahead of the capture, so that a window it refuses is not pictured at all.
    if (sensitiveScreen(identityOf(window)))
      throw new Refusal(
        'private_window',
        `${app} is a password app or a private window: Jarn never pictures those`,
      )
    const png = await deps.captureWindowPng(id)
    if (!png) throw new Refusal('capture_failed', `the ${app} window could not be pictured`)
    // An empty title adds nothing, not even quotes: "the Calculator window".
    return { png, of: `the ${app} window${title && ` "${cutCharsSafe(title, TITLE_MAX)}"`}` }
  }
}
