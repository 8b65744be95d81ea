/*
 * Builds the overlay's set of reads, mostly by handing on functions of the modules in deps. It
 * keeps no state; its own part is to set the quiet options, to unwrap replies and to add page rows
 * to accessibility rows.
 */
import type { GuideElement } from '../../shared/desktop/guide-element.ts'
import type { OverlayDesktop } from '../surfaces/overlay/desktop.ts'
import type { Accessibility } from './accessibility/install.ts'
import type { Apps } from './apps/install.ts'
import { canonicalBrowserApp } from './focus/browsers.ts'
import type { Helper } from './helper/install.ts'
import type { Input } from './input/install.ts'
import { inspectImageDimensions } from './perception/images/inspect.ts'
import type { Windows } from './windows/install.ts'

interface OverlayReadsDeps
  extends Pick<OverlayDesktop, 'captureScreenJpeg' | 'lastElements' | 'screenshotFrame'> {
  helper: Helper
  windows: Windows
  apps: Apps
  input: Input
  accessibility: Accessibility
  /** Adds the controls of a browser's page to its accessibility rows. */
  withPageRows(rows: GuideElement[], app: string): Promise<GuideElement[]>
}

/** The reads with which the overlay follows a target. They repeat several times a second, so none of them logs. */
export function createOverlayReads(deps: OverlayReadsDeps): OverlayDesktop {
  const { helper, windows, apps, input, accessibility, captureScreenJpeg, lastElements, screenshotFrame } =
    deps
  return {
    frontApp: () => apps.getFrontmostAppInfo({ quiet: true }),
    lastUserApp: apps.getLastUserFrontmostApp,
    isJarnApp: apps.isJarnApp,
    // Asks for a fresh list, as a stale one would make the overlay lag behind a moving window, and
    // for no accessibility probe.
    listWindows: async () =>
      (await windows.listWindows({ fresh: true, quiet: true, axProbe: false })).windows,
    // An app that isn't a known browser gets an empty address at once, without a call.
    frontTabUrl: async (app) => (canonicalBrowserApp(app) ? apps.frontmostBrowserUrl(app) : ''),
    // The accessibility rows must come first because the page rows are added to them. The partial
    // flag speaks of the accessibility read alone and isn't changed by the page rows.
    async readElements({ name, pid }) {
      const { elements, partial } = await accessibility.elementsAtDetailed({
        quiet: true,
        frontApp: name,
        pid,
      })
      return { elements: await deps.withPageRows(elements, name), partial }
    },
    lastElements,
    screenshotFrame,
    lastSynthInputAt: input.lastSynthInputAt,
    captureScreenJpeg,
    imageSize: inspectImageDimensions,
    runHelper: helper.runHelper,
  }
}
