/*
 * Collects one observation's window, front app, display, frame and accessibility rows. It first
 * tries the live feed, whose snapshot must pass several checks and whose held frame races a direct
 * capture. If the snapshot or its frame is unusable, both rows and frame are read anew, so the two
 * sources are not mixed. The run state supplies the front app and the time of the last action,
 * which decides whether a snapshot is too old.
 */
import type { Display } from '../../../../../platform/screen.ts'
import type { Frame } from '../../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import type { FrontmostAppInfo } from '../../../../../shared/ipc/apps.ts'
import type { AxCompleteness } from '../../../../desktop/accessibility/completeness.ts'
import { isSameName } from '../../../../desktop/apps/app-names.ts'
import { emptyFrame, type ScreenFrame } from '../../../../desktop/perception/capture/screen-frame.ts'
import { centreOnDisplay } from '../../../../desktop/perception/geometry.ts'
import type { PerceptionSnapshot } from '../../../../desktop/perception/live/records.ts'
import { sameRectangle } from '../../../../surfaces/rectangles.ts'
import { span } from '../../../../telemetry/trace/spans.ts'
import type { RunState } from '../../focus/run-state.ts'
import type { Desktop } from '../deps.ts'

/**
 * Menu rows don't count towards this number: 5 buttons and 30 menu items make a thin list, while 6
 * buttons do not.
 */
const THIN_ROWS = 6
const MENU_TAGS = ['menubar', 'menuitem']

/** The frame and the accessibility rows of one observation. */
export interface CaptureStage {
  /** When the reads began. */
  at: number
  /**
   * Chosen from the front window's rectangle. The frame, the row filter and the pixel rows all
   * refer to its bounds.
   */
  display: Display
  window: Frame | null
  front: FrontmostAppInfo
  capture: ScreenFrame
  elements: GuideElement[]
  partial: boolean
  completeness?: AxCompleteness
  pixelSource: 'none' | 'helper' | 'desktopCapturer'
}

/** Keeps the menus and the rows on the display, numbered from 0. */
export const filterElementsToActiveDisplay = (
  rows: readonly GuideElement[],
  bounds: Display['bounds'],
): GuideElement[] =>
  rows
    .filter(({ tag, bbox }) => MENU_TAGS.includes(tag) || centreOnDisplay(bbox, bounds))
    .map((row, index) => ({ ...row, index }))

/** Whether the rows show little more than a window's frame. */
export const isThinList = (rows: readonly GuideElement[]): boolean =>
  rows.filter(({ tag }) => !MENU_TAGS.includes(tag)).length < THIN_ROWS

/**
 * Figures for the trace. The size is the length of the screenshot string, so 2048 characters give
 * 2, and a null frame gives 0.
 */
export const screenshotArgs = (frame: ScreenFrame | null) => ({
  available: !!frame?.screenshot,
  kb: Math.round((frame?.screenshot.length ?? 0) / 1024),
})

/** Returns the reader of the screen, which uses the live feed while that is complete and current. */
export function createCaptureStage({ accessibility, perception, permissions }: Desktop, run: RunState) {
  const { live, capture } = perception

  const captureNow = (display: Display) =>
    span(
      'perception.screenshot',
      { via: 'desktopCapturer', thumb: false },
      () => capture.captureScreenJpeg({ display, route: 'computer', quietly: true }),
      { endArgs: screenshotArgs },
    )

  function usableSnapshot(front: FrontmostAppInfo, display: Display): PerceptionSnapshot | null {
    const store = live.read()
    // A snapshot must be newer than the last action, since an older one may show the screen before
    // it took effect. With an action at 1000, a snapshot at 1000 is dropped and one at 1001 can
    // pass.
    if (!store || store.partial || isThinList(store.elements) || store.at <= run.lastActionAt) return null
    if (isSameName(store.app, front.name))
      return sameRectangle(store.displayBounds, display.bounds) ? store : null
    console.log('[jarn-perception] store skipped: the feed is behind the front app')
    return null
  }

  async function racedFrame(store: PerceptionSnapshot, display: Display) {
    // Does nothing until store.screenshot hands over a real cancel function, so the call after the
    // race works even if none has arrived.
    let cancelHeld = () => {}
    const onCancel = (cancel: () => void) => {
      cancelHeld = cancel
    }
    const held = span(
      'perception.screenshot',
      { via: 'helper', thumb: false },
      () => store.screenshot(onCancel),
      {
        endArgs: screenshotArgs,
      },
    )
    // The direct capture turns an empty picture into null, so that it is not offered to the race
    // as a frame.
    const { frame, via } = await live.raceFrame(held, async () => {
      const fresh = await captureNow(display)
      return fresh.screenshot ? fresh : null
    })
    // The direct capture has won, so the request to the helper is no longer needed.
    if (via === 'capture') cancelHeld()
    // The winner may still show another display. Its rows and coordinates would then not fit the
    // picture, so null sends the caller to a full read.
    if (frame && sameRectangle(frame.displayBounds, display.bounds))
      return {
        capture: frame,
        pixelSource: via === 'capture' ? ('desktopCapturer' as const) : ('helper' as const),
      }
    console.log(`[jarn-perception] store frame ${frame ? 'is of another display' : 'unavailable'}, capturing`)
    return null
  }

  return async function captureStage(textOnly: boolean, guarded: boolean): Promise<CaptureStage> {
    // Taken before the reads, so that the observation never claims to be newer than what it shows.
    const at = Date.now()
    live.start()
    const [window, front] = await Promise.all([accessibility.frontWindowRect(), run.readFront()])
    const { display } = capture.resolveActiveDisplay(window, [])
    const base = { at, display, window, front }
    const noFrame = emptyFrame(display.bounds)

    const store = usableSnapshot(front, display)
    // Text-only requests need no frame, so they take the snapshot's rows without a race.
    const held =
      store &&
      (textOnly ? { capture: noFrame, pixelSource: 'none' as const } : await racedFrame(store, display))
    if (store && held)
      return { ...base, ...held, elements: store.elements, partial: false, completeness: store.completeness }

    const { width, height } = display.bounds
    // The read is narrowed to the focused window just for guarded text-only requests; one with a
    // picture reads without that limit.
    const readRows = () =>
      accessibility.elementsAtDetailed({ focusedWindow: guarded && textOnly, frontApp: front.name })
    // Picture and rows are read side by side so that they lie close together in time. A failed
    // accessibility read does not fail the observation: it leaves no rows and marks the result as
    // partial.
    const [frame, dump] = await Promise.all([
      textOnly ? { ...noFrame, width, height } : captureNow(display),
      span('perception.ax', {}, readRows, {
        endArgs: ({ elements, partial, ms }) => ({ rows: elements.length, partial, ms }),
      }).catch(() => undefined),
    ])
    const elements = filterElementsToActiveDisplay(dump?.elements ?? [], display.bounds)
    // Only a window that can't be read needs a picture. Without Accessibility, none can be read.
    if (!textOnly && !frame.screenshot && isThinList(elements) && permissions.accessibilityTrusted())
      capture.askScreenAccess()
    return {
      ...base,
      capture: frame,
      elements,
      partial: dump?.partial ?? true,
      completeness: dump?.completeness,
      pixelSource: frame.screenshot ? 'desktopCapturer' : 'none',
    }
  }
}
