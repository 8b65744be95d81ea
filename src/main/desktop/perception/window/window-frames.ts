/*
 * Makes redacted JPEG pictures of single windows and judges whether a window may be pictured at
 * all. A request checks the permissions, picks its window, reads that window's accessibility rows
 * and passes them through `refusalOf`. Only then are pixels fetched, and the rows that were judged
 * go to `encodeCrop` for the redaction. Pixels of the user's window come from the live observation
 * if it can supply them, otherwise from a capture of that region; a window asked for by id is
 * captured by itself. The one piece of state kept between calls is the reason for the last skipped
 * frame.
 */
import type { Rectangle, Screen } from '../../../../platform/screen.ts'
import { centreOf, type Frame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { Accessibility } from '../../accessibility/install.ts'
import type { Apps } from '../../apps/install.ts'
import type { Windows } from '../../windows/install.ts'
import { windowCrop } from '../capture/displays.ts'
import type { PngCapture } from '../capture/png.ts'
import type { ScreenCapture } from '../capture/screen-capture.ts'
import { decodeBase64Image } from '../images/inspect.ts'
import { redactedJpeg } from '../images/redacted-jpeg.ts'
import { fitLongEdge, type Size } from '../images/size.ts'
import type { PerceptionSnapshot } from '../live/records.ts'
import { privateAreas } from '../privacy/private-areas.ts'
import { hasUnplaceableSensitiveRow, isSensitiveRow, showsSecrets } from '../privacy/sensitive-rows.ts'
import {
  addressInRows,
  clearedWithoutUrl,
  identityOf,
  isBrowserApp,
  sensitiveScreen,
} from '../privacy/sensitive-screen.ts'
import { isShown, pickUserWindow, windowIsDistinct } from './user-window.ts'

/**
 * `encodeCrop` spreads this whole object into the options for the JPEG and also builds its `fit`
 * function from `maxLongEdge`. The byte limit comes to 256,000.
 */
const PLANNER_FRAME = { maxLongEdge: 1280, quality: 70, maxBytes: 250 * 1024 }
/**
 * Bounds the wait for the browser's address in `addressOf`, whose fallback is an empty string.
 * `refusalOf` treats that as an unknown address.
 */
const URL_WAIT_MS = 400

/** A JPEG of one window, with its sensitive fields blacked out. */
export interface WindowPicture extends Size {
  /** Base64. */
  data: string
  mediaType: 'image/jpeg'
  /** The area of the screen that it shows. */
  dip: Rectangle
  app: string
}

/**
 * `stream` marks a picture cut from the live observation's screenshot, `capture` one taken afresh
 * for this request.
 */
export type WindowFrame = WindowPicture & { via: 'stream' | 'capture' }
type Refusal = 'sensitive' | 'unplaceable_secure_row' | 'shows_secrets' | 'browser_no_url'
/**
 * Every skip is a plain string, which is how `windowFrame` tells it from a picture.
 */
export type FrameSkip =
  Refusal | 'no_capture' | 'no_window' | 'ambiguous_window' | 'no_rows' | 'capture_failed' | 'encode_failed'

export type WindowByIdFrame =
  | (WindowPicture & { rows: GuideElement[] })
  | { none: 'capture_off' | 'screen_recording' | 'capture_failed' | 'sensitive' | 'shows_secrets' }

/**
 * Only rows from the live observation bring a title and an address. `dumpRows` leaves both out,
 * and `refusalOf` then fills them in.
 */
interface WindowRows {
  rows: GuideElement[]
  title?: string
  url?: string
}

export interface WindowFramesDeps {
  screen: Pick<Screen, 'displayNearest'>
  apps: Pick<Apps, 'getFrontmostAppInfo' | 'isJarnApp' | 'resolveUserFrontmostApp' | 'frontmostBrowserUrl'>
  listWindows: Windows['listWindows']
  elementsAtDetailed: Accessibility['elementsAtDetailed']
  readLive(): PerceptionSnapshot | null
  /** Asks for no permission, because the user may be typing an ask. */
  captureRegionJpeg: ScreenCapture['captureRegionQuietly']
  captureWindowPng: PngCapture['captureWindowPng']
  screenCaptureAllowed(): boolean
  screenRecordingGranted(): boolean
}

/**
 * `crop` is needed when the image shows more than the window, as a screenshot of a display does.
 * The other callers pass an image of the window alone and leave it out. Null means that no JPEG
 * could be made.
 */
async function encodeCrop(image: Uint8Array, dip: Rectangle, rows: GuideElement[], crop?: Rectangle) {
  const fit = (size: Size) => fitLongEdge(size, PLANNER_FRAME.maxLongEdge)
  const jpeg = await redactedJpeg(image, { ...PLANNER_FRAME, fit, crop, rows, covered: dip })
  if (!jpeg) return null
  const { bytes, width, height } = jpeg
  return { data: bytes.toString('base64'), width, height, mediaType: 'image/jpeg', dip } as const
}

/**
 * A matching pid is not enough, because a process can have several windows, so at least one
 * element must belong to this one. A partial observation is turned down because a sensitive row
 * could be among those left out. One without elements fails too.
 */
const storeRowsFitWindow = ({ pid, partial, elements }: PerceptionSnapshot, window: DesktopWindow) =>
  !partial && pid === window.pid && elements.some(({ target }) => target?.windowId === window.id)

/** Pictures of single windows for the planner. A window that may show credentials is refused. */
export function createWindowFrames(deps: WindowFramesDeps) {
  const { apps, screenCaptureAllowed, screenRecordingGranted } = deps
  // Written only by `windowFrame`; `windowByIdFrame` reports its reason in its own result.
  let lastSkip: FrameSkip | undefined

  const listNow = () => deps.listWindows({ quiet: true, fresh: true })
  const windowsNow = async () => (await listNow()).windows
  const isOwn = ({ app, bundle = '' }: DesktopWindow) => apps.isJarnApp(app, bundle)

  // While Jarn is in front, the app that the user was in before is looked up and its name given to
  // `pickUserWindow`. In all other cases, also when that lookup fails, the name is undefined. A
  // failure to list the windows or to read the front app is passed on to the caller.
  async function userWindows() {
    const [all, front] = await Promise.all([windowsNow(), apps.getFrontmostAppInfo({ quiet: true })])
    const jarnInFront = apps.isJarnApp(front.name, front.bundle)
    const before = jarnInFront ? await apps.resolveUserFrontmostApp().catch(() => null) : null
    return { all, target: pickUserWindow(all, before?.name, isOwn) }
  }

  // Reads the focused window of the process, not a window by its id, so the caller must know that
  // its window is that one. A missing pid, a failed read and a partial read all give null, so rows
  // returned from here can be used for redaction.
  async function dumpRows({ pid }: DesktopWindow): Promise<WindowRows | null> {
    const read =
      pid && (await deps.elementsAtDetailed({ focusedWindow: true, pid, quiet: true }).catch(() => null))
    return read && !read.partial ? { rows: read.elements } : null
  }

  /** The rows' own address comes first: the other read may be cached, or be of another window. */
  const addressOf = async (app: string, rows: GuideElement[]) =>
    addressInRows(rows) || settledWithin(apps.frontmostBrowserUrl(app), URL_WAIT_MS, '')

  // The first check that hits names the reason, so a sensitive screen that also shows secrets is
  // reported as `sensitive`.
  async function refusalOf(
    window: DesktopWindow,
    { rows, ...known }: WindowRows,
  ): Promise<Refusal | undefined> {
    const { app, bundle } = identityOf(window)
    const title = known.title || window.title
    // An empty address counts as unknown here, so it too leads to a lookup.
    const url = known.url || (await addressOf(app, rows))
    if (sensitiveScreen({ app, bundle, window: title, url }, rows)) return 'sensitive'
    if (hasUnplaceableSensitiveRow(rows)) return 'unplaceable_secure_row'
    if (showsSecrets(rows)) return 'shows_secrets'
    // Having no address matters only for a browser, whose page could then be anything. It is
    // refused unless the title and the rows clear it.
    return !url && isBrowserApp(app) && !clearedWithoutUrl(title, rows) ? 'browser_no_url' : undefined
  }

  // Yields nothing when there is no screenshot, when the window can't be cut from that display, or
  // when encoding fails. `cut.px` locates the window in the image, `cut.dip` on the screen.
  async function fromStream(live: PerceptionSnapshot, window: DesktopWindow, rows: GuideElement[]) {
    const frame = await live.screenshot()
    const cut = frame && windowCrop(window, frame.displayBounds, frame)
    return cut && encodeCrop(decodeBase64Image(frame.screenshot), cut.dip, rows, cut.px)
  }

  async function fromCapture(window: DesktopWindow, rows: GuideElement[]): Promise<WindowFrame | FrameSkip> {
    const display = deps.screen.displayNearest(centreOf(window))
    const { width, height } = display.bounds
    // The display's bounds also stand in for the image size, so `px` is in the display's own units
    // and the division below gives fractions. On a display 1440 wide, a cut at 360 that is 720
    // wide becomes x 0.25 and w 0.5.
    const cut = windowCrop(window, display.bounds, display.bounds)
    if (!cut) return 'no_window'
    const { px, dip } = cut
    const region = { x: px.x / width, y: px.y / height, w: px.width / width, h: px.height / height }
    const { screenshot } = await deps.captureRegionJpeg(display, region)
    if (!screenshot) return 'capture_failed'
    const picture = await encodeCrop(decodeBase64Image(screenshot), dip, rows)
    return picture ? { ...picture, app: window.app, via: 'capture' } : 'encode_failed'
  }

  /** The user's window, or the reason why it is not pictured. */
  async function userWindowFrame(): Promise<WindowFrame | FrameSkip> {
    if (!screenCaptureAllowed() || !screenRecordingGranted()) return 'no_capture'
    const { target, all } = await userWindows()
    if (!target) return 'no_window'
    if (!windowIsDistinct(target, all)) return 'ambiguous_window'
    const live = deps.readLive()
    // Live rows are used with the title and address observed alongside them, which saves a fresh
    // read. If they don't fit the window, it is read anew.
    const read =
      live && storeRowsFitWindow(live, target)
        ? { rows: live.elements, title: live.window, url: live.url }
        : await dumpRows(target)
    if (!read) return 'no_rows'
    const refusal = await refusalOf(target, read)
    if (refusal) return refusal
    // Getting no picture from the stream is not a skip: the window is then captured directly, with
    // the same rows for the redaction.
    const held = live && (await fromStream(live, target, read.rows))
    return held ? { ...held, app: target.app, via: 'stream' } : fromCapture(target, read.rows)
  }

  return {
    userWindows,
    addressOf,
    /** With `required` it rejects when the windows can't be listed; otherwise there are then no areas. */
    async privateAreasNow({ required = false } = {}): Promise<Frame[]> {
      const { ok, windows } = await listNow()
      if (required && !ok) throw new Error('The windows could not be listed.')
      return privateAreas(windows.filter((window) => !isOwn(window)))
    },

    /** The user's window with all its rows; null when they can't be read whole. `refusal` says why it must not be pictured. */
    async readUserWindow() {
      const { target } = await userWindows()
      const read = target && (await dumpRows(target))
      if (!read) return null
      // The elements are returned even when there is a refusal, so a caller has to look at
      // `refusal` before picturing the window.
      return { ...identityOf(target), elements: read.rows, refusal: await refusalOf(target, read) }
    },

    /**
     * Whether the user's window is private or may show credentials, or the user has paused Jarn's sight. Without rows,
     * its title and address decide.
     */
    async userWindowIsPrivate(): Promise<boolean> {
      if (!screenCaptureAllowed()) return true
      const { target } = await userWindows()
      if (!target) return false
      const read = (await dumpRows(target)) ?? { rows: [] }
      // One sensitive row is enough here, whereas `windowFrame` may still picture such a window
      // with the row blacked out.
      return read.rows.some(isSensitiveRow) || (await refusalOf(target, read)) !== undefined
    },

    /** Why the last `windowFrame` had no picture. */
    lastFrameSkip: () => lastSkip,

    async windowFrame(): Promise<WindowFrame | null> {
      // Cleared first, so that an old reason does not outlast a success or a rejection.
      lastSkip = undefined
      const taken = await userWindowFrame()
      // Asked again after all the waiting: if capture was switched off meanwhile, the finished
      // picture is dropped.
      const frame = screenCaptureAllowed() ? taken : 'no_capture'
      if (typeof frame !== 'string') return frame
      lastSkip = frame
      return null
    },

    /** Pictures a window without raising it. */
    async windowByIdFrame(windowId: number): Promise<WindowByIdFrame> {
      const failed = { none: 'capture_failed' } as const
      if (!screenCaptureAllowed()) return { none: 'capture_off' }
      if (!screenRecordingGranted()) return { none: 'screen_recording' }
      const all = await windowsNow()
      const window = all.find(({ id }) => id === windowId)
      if (!window) return failed
      const { app, pid, x, y, z, w: width, h: height } = window
      // The identity alone is judged before any rows are read, so a sensitive app gets this answer
      // even when its rows are unreadable.
      if (sensitiveScreen(identityOf(window))) return { none: 'sensitive' }
      // Only the rows of a process's front window can be read, and without rows nothing can be blacked out.
      if (all.some((other) => other.pid === pid && other.z < z && isShown(other))) return failed

      const read = await dumpRows(window)
      if (!read) return failed
      const refusal = await refusalOf(window, read)
      // The result type has no names for the finer reasons, so an unplaceable secure row and a
      // browser without an address both become `sensitive`.
      if (refusal) return { none: refusal === 'shows_secrets' ? refusal : 'sensitive' }
      const png = await deps.captureWindowPng(windowId)
      const picture = png && (await encodeCrop(png, { x, y, width, height }, read.rows))
      // Capture may have been switched off during the awaits above. This comes before the result
      // is looked at, so it also takes precedence over a failed capture.
      if (!screenCaptureAllowed()) return { none: 'capture_off' }
      return picture ? { ...picture, app, rows: read.rows } : failed
    },
  }
}
