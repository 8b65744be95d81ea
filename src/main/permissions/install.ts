import type { Jarn } from '../jarn.ts'
import { createAppActivity } from '../lifecycle/app-activity.ts'
import { reportError } from '../logging/error-reports.ts'
import { devRendererUrl } from '../surfaces/dev-renderer.ts'
import { setPermissionsProfile } from '../telemetry/analytics/permissions-profile.ts'
import { track } from '../telemetry/analytics/track.ts'
import { setPromptVisibleProbe, showsConsentPrompt } from './consent-notice.ts'
import {
  createMediaPermissionRequestHandler,
  createMicDeniedNote,
  isOwnAppPage,
  microphoneAllowed,
} from './microphone-requests.ts'
import { installPermissions } from './permissions.ts'

export function installPermissionServices(jarn: Jarn): void {
  const { platform, helper, surfaces, setup, overlay, character, ptt, relaunchJarn } = jarn
  const { application, os, permissions, windows } = platform
  const services = installPermissions({
    platform,
    helper,
    ...surfaces,
    ...setup,
    ...overlay,
    cancelWorkspacePicker: () => jarn.workspaces.cancelWorkspacePicker(),
    ...character,
    ...ptt,
    axBinaryPath: helper.axBinaryPath,
    liveWindow: surfaces.getCharacterWindow,
    reportError,
    relaunchJarn,
    setPermissionsProfile,
    onAppActive: createAppActivity({ application, windows }),
  })
  jarn.permissions = services
  services.scheduleLaunchPermissionHealth()
  setPromptVisibleProbe(async () => showsConsentPrompt((await jarn.guards.readSystemModal())?.windows ?? []))

  const devUrl = devRendererUrl(process.env, application.packaged)
  const isMedia = (permission: string) => permission === 'media'
  const allow = (permission: string) =>
    !isMedia(permission) || microphoneAllowed(os.name, services.micStatusToken())
  const owns = (address: string) => isOwnAppPage(address, application.paths.application, devUrl)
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
        surfaceCard: () => void services.surfaceMicPermissionCard(),
      }),
      pendingMicPrompt: services.pendingMicPrompt,
    }),
    (page, permission) => page !== null && owns(page.address()) && allow(permission),
  )
}
