/*
 * Wires the demo cues to the platform and to the app's installed parts, picking out only the
 * functions that the beats use. The same site goes to the code that opens the page and to the code
 * that finds its tabs, so the tabs looked up are those of the host that was opened.
 */
import type { Platform } from '../../../platform/platform.ts'
import { createScriptRunner } from '../../browsers/apple-events/osascript.ts'
import type { Accessibility } from '../../desktop/accessibility/install.ts'
import type { Apps } from '../../desktop/apps/install.ts'
import type { Input } from '../../desktop/input/install.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import { createDemoCues } from './demo-cues.ts'
import { createSiteTabs } from './site-tabs.ts'

const CODING_SITE = 'https://replit.com'

interface DemoCuesInstallDeps {
  platform: Platform
  surfaces: Surfaces
  apps: Apps
  accessibility: Accessibility
  input: Input
  /** Moves the welcome video out of the way. */
  parkVideo(): void
}

export function installDemoCues(deps: DemoCuesInstallDeps) {
  const { platform, surfaces, apps, accessibility, input, parkVideo } = deps
  const { os, clipboard, screen } = platform
  const { getFrontmostAppInfo } = apps
  const { frontWindowRect } = accessibility
  const { pressKeyCombo, pressKeyComboOpen, typeText } = input
  // The default applies only when the variable is unset.
  const site = process.env.JARN_DEMO_SITE ?? CODING_SITE
  // `surfaces` is spread first, so the keys written out below win over any of the same name.
  return createDemoCues({
    ...surfaces,
    desktop: {
      os,
      clipboard,
      getFrontmostAppInfo,
      frontWindowRect,
      pressKeyCombo,
      pressKeyComboOpen,
      typeText,
    },
    environment: process.env,
    site,
    siteTabs: createSiteTabs(createScriptRunner(os, axControlAllowed), site),
    screen,
    parkVideo,
  })
}
