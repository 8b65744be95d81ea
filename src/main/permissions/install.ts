/*
 * Connects the permission services with the rest of the app and decides which permissions a page
 * gets. The services are built at once from functions of the other areas, while the work that
 * needs a started app is left to a start callback. That callback schedules the launch check, sets
 * the probe for consent dialogs, installs the rules for page requests and passes two surface
 * events on to the services.
 */
import type { Platform } from '../../platform/platform.ts'
import type { PttHealth } from '../../shared/voice/ptt-notice.ts'
import type { Guards } from '../desktop/guards/install.ts'
import type { Helper } from '../desktop/helper/install.ts'
import type { WorkspaceServices } from '../desktop/workspaces/install.ts'
import { createAppActivity } from '../lifecycle/app-activity.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { reportError } from '../logging/error-reports.ts'
import { devRendererUrl } from '../surfaces/dev-renderer.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { setPermissionsProfile } from '../telemetry/analytics/permissions-profile.ts'
import { track } from '../telemetry/analytics/track.ts'
import { setPromptVisibleProbe, showsConsentPrompt } from './consent-notice.ts'
import {
  createMediaPermissionRequestHandler,
  createMicDeniedNote,
  isOwnAppPage,
  microphoneAllowed,
} from './microphone-requests.ts'
import type { PermissionServices } from './permissions.ts'
import { installPermissions } from './permissions.ts'
import type { StepAsideDeps } from './step-aside.ts'

/**
 * From `setup`, `overlay` and `ptt` only the methods used here are required, so a partial
 * implementation of those areas will do.
 */
interface PermissionServicesDeps {
  platform: Platform
  lifecycle: Lifecycle
  surfaces: Surfaces
  helper: Helper
  guards: Guards
  workspaces: WorkspaceServices
  setup: { isOnboardingOpen(): boolean }
  overlay: Pick<
    StepAsideDeps,
    'getOverlayWindow' | 'stopRingTracker' | 'hlClear' | 'hideSettingsPointer' | 'stopSnow'
  >
  ptt: { getPttHealth(): PttHealth }
  relaunchJarn(why: string): void
}

/** What the pages use beside the microphone: they copy text. */
const ALLOWED: readonly string[] = ['clipboard-sanitized-write']

/** Only Jarn's own pages get a permission, and the microphone only if the system allows it. */
function decidePageRequests(platform: Platform, services: PermissionServices): void {
  const { application, os, permissions } = platform
  const devUrl = devRendererUrl(process.env, application.packaged)
  const isMedia = (permission: string) => permission === 'media'
  // The microphone status is read anew for each decision, so a change in the system's settings
  // counts without reinstalling the rules. Any other permission must be in the list:
  // `clipboard-sanitized-write` passes, `geolocation` doesn't.
  const allow = (permission: string) =>
    isMedia(permission) ? microphoneAllowed(os.name, services.micStatusToken()) : ALLOWED.includes(permission)
  const owns = (address: string) => isOwnAppPage(address, devUrl)
  // The request handler and the synchronous check after it share the same ownership and allow
  // tests, so change them together. The check refuses when there is no page.
  permissions.decide(
    createMediaPermissionRequestHandler({
      isMedia,
      owns: (page) => owns(page.address()),
      allow,
      noteDenied: createMicDeniedNote({
        system: os.name,
        packaged: application.packaged,
        status: services.micStatusToken,
        track,
        // The result is dropped, so noting a denial doesn't wait for the card.
        surfaceCard: () => void services.surfaceMicPermissionCard(),
      }),
      pendingMicPrompt: services.pendingMicPrompt,
    }),
    (page, permission) => page !== null && owns(page.address()) && allow(permission),
  )
}

/** The system's permissions: their state, the cards that ask for them, and the pages' requests. */
export function installPermissionServices(deps: PermissionServicesDeps): PermissionServices {
  const { platform, lifecycle, surfaces, helper, guards, workspaces, setup, overlay, ptt } = deps
  // Methods are handed over as bare references and lose their object, so they must not rely on
  // `this`.
  const services = installPermissions({
    platform,
    memoryPath: lifecycle.keep('permissions'),
    helper,
    axBinaryPath: helper.axBinaryPath,
    liveWindow: surfaces.getCharacterWindow,
    getIslandWindow: surfaces.getIslandWindow,
    showIsland: surfaces.showIsland,
    whenIslandShown: surfaces.whenIslandShown,
    updateIsland: surfaces.updateIsland,
    cancelWorkspacePicker: workspaces.cancelWorkspacePicker,
    isOnboardingOpen: setup.isOnboardingOpen,
    getOverlayWindow: overlay.getOverlayWindow,
    stopRingTracker: overlay.stopRingTracker,
    hlClear: overlay.hlClear,
    hideSettingsPointer: overlay.hideSettingsPointer,
    setCoachRingActive: surfaces.setCoachRingActive,
    stopSnow: overlay.stopSnow,
    setOutlineCompanionPosition: surfaces.setOutlineCompanionPosition,
    exitTextInputMode: surfaces.exitTextInputMode,
    setCharacterEngaged: surfaces.setCharacterEngaged,
    getPttHealth: ptt.getPttHealth,
    reportError,
    relaunchJarn: deps.relaunchJarn,
    setPermissionsProfile,
    onAppActive: createAppActivity(platform),
  })

  // Until this callback has set the probe, `announceIfPromptVisible` has nothing to ask and shows
  // no notice.
  lifecycle.onStart('permissions', () => {
    services.scheduleLaunchPermissionHealth()
    // No modal counts as an empty list of windows, so the probe answers false. If the reading
    // fails, the rejection reaches `announceIfPromptVisible`, which catches it and shows no
    // notice.
    setPromptVisibleProbe(async () => showsConsentPrompt((await guards.readSystemModal())?.windows ?? []))
    decidePageRequests(platform, services)
    surfaces.onHoverSummon(services.recheckOnReturn)
    surfaces.onIslandUpdate(({ task, thinking }) => {
      // Later patches of the ask have only one of these.
      if (task && thinking) services.noteAskBegun()
    })
  })
  return services
}
