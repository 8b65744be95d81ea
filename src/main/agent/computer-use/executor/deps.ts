import type { Platform } from '../../../../platform/platform.ts'
import type { Point } from '../../../../platform/screen.ts'
import type { HighlightResult } from '../../../../shared/ipc/overlay.ts'
import type { Browsers } from '../../../browsers/install.ts'
import type { Accessibility } from '../../../desktop/accessibility/install.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import type { AppScriptRunner } from '../../../desktop/guards/app-script-runner.ts'
import type { Guards } from '../../../desktop/guards/install.ts'
import type { Helper } from '../../../desktop/helper/install.ts'
import type { Input } from '../../../desktop/input/install.ts'
import type { Menus } from '../../../desktop/menus/install.ts'
import type { Perception } from '../../../desktop/perception/install.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import type { ActGateDeps } from '../../../safety/gate/acts/act-gate.ts'
import type { ChangeEvidence } from '../../../safety/gate/acts/stale-void.ts'
import type { ForegroundPointer } from '../../../surfaces/overlay/agent-pointer/foreground-pointer.ts'

/** The system's feed of screen changes. */
interface ChangeFeed extends ChangeEvidence {
  keepWatching(): unknown
  /** Only the Windows feed is held for a run. */
  release?(reason: string): unknown
}

/** The areas through which the computer actions reach the desktop. */
export interface Desktop {
  platform: Platform
  helper: Helper
  windows: Windows
  apps: Apps
  input: Input
  accessibility: Accessibility
  guards: Guards
  appScripts: AppScriptRunner
  appMenus: Menus
  perception: Pick<Perception, 'live' | 'capture' | 'settle' | 'pixelRows' | 'userIdle'>
  browsers: Pick<Browsers, 'withBrowserDom' | 'browserAct'>
  permissions: {
    screenAccessStatus(): string
    accessibilityTrusted(): boolean
    /** Leads the user to the setting if it is off. */
    checkAccessibility(reason: string): unknown
    checkScreenAccess(reason: string): unknown
    surfacePermissionCard(options: { relaunch: boolean; relaunchFor: 'helper'; reason: string }): unknown
  }
  overlay: {
    pointer: ForegroundPointer
    /** Takes a highlight off the screen until its target is found again. */
    hlVeil(why: string): void
    /** Moves the character beside the point for a moment. */
    showActionCompanion(point: Point): void
    highlightTargets(targets: readonly object[]): Promise<HighlightResult>
  }
  /** Says a line to the user during the running step. */
  say(line: string): void
  setup: { isOnboardingOpen(): boolean }
  /** Returns the sequence number that a verdict about this observation must carry. */
  noteVerdictObservation(id: string): number
  changeFeed(): ChangeFeed | null
  /** The coding agents' sessions that are running. */
  liveAgentSessions(): readonly { agent: string; hostApp: string }[]
  loopGate: ActGateDeps['loopGate']
}
