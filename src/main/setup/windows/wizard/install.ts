/*
 * Connects the wizard window with the welcome video, the walkthrough, the island and the overlay.
 * The video knows nothing of the wizard; the callbacks given here pass control between them, so
 * that playing it moves the wizard aside and its end opens the wizard again. Opening the wizard
 * also ends the walkthrough and hides the island, and closing it lets the island show by itself
 * again. The message handlers are registered only when the lifecycle starts.
 */
import type { Platform } from '../../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import type { Lifecycle } from '../../../lifecycle/lifecycle.ts'
import type { Surfaces } from '../../../surfaces/install.ts'
import type { OverlayCanvas } from '../../../surfaces/overlay/canvas.ts'
import { track } from '../../../telemetry/analytics/track.ts'
import type { Setup } from '../../install.ts'
import type { SetupState } from '../../state.ts'
import { createWalkthrough } from '../../tour/start-walkthrough.ts'
import type { Tour } from '../../tour/tour.ts'
import { createTourVoice } from '../../tour/tour-voice.ts'
import { createWelcomeVideo, type WelcomeVideoDeps } from '../video/welcome-video.ts'
import { registerWizardOps } from './wizard-ops.ts'
import { createWizard } from './wizard-window.ts'

interface WizardInstallDeps {
  platform: Platform
  lifecycle: Lifecycle
  surfaces: Surfaces
  overlay: { canvas: OverlayCanvas; hlClear(why: string): unknown }
  tour: Pick<Tour, 'tourTo'>
  state: SetupState
  setup: Pick<Setup, 'completeOnboarding' | 'openOnboardingWindow' | 'rehearsal'>
  demo: WelcomeVideoDeps['demo']
}

export type WizardArea = ReturnType<typeof installWizard>

/** The setup window for those who don't get the stage, and the welcome video that it offers. */
export function installWizard(deps: WizardInstallDeps) {
  const { platform, lifecycle, surfaces, overlay, tour, setup } = deps
  const { hardenPageContents, registerStealthWindow } = surfaces
  const windowDeps = { platform, hardenPageContents, registerStealthWindow }
  const video = createWelcomeVideo({ ...windowDeps, demo: deps.demo })
  const wizard = createWizard({
    ...windowDeps,
    overlay: overlay.canvas,
    track,
    onOpened() {
      // This constant is declared further down, so the wizard must not open before
      // createWalkthrough has returned, or the call throws.
      endWalkthrough()
      surfaces.sealIslandForSetup()
      surfaces.hideIsland()
      // The character's flight begins soon after it is asked for, so the overlay's page has to be there.
      surfaces.overlays.ensureOverlayWindow()
    },
    onClosed() {
      setup.rehearsal.destroySettingsMockup()
      surfaces.allowIslandAutoShow()
    },
  })

  // Passed to the walkthrough to make room for it: it closes the notch, clears the highlight and
  // cancels the island's task before the island is shown for the tour.
  function clearScreen(): void {
    emitDomainEvent(surfaces.getCharacterWindow(), IPC_DOMAIN.island, 'notch:close', { userInitiated: true })
    overlay.hlClear('walkthrough-start')
    surfaces.cancelIslandTask()
    surfaces.showIsland({ reason: 'tour', force: 'onboarding' })
  }

  const { register, speakTourClip } = createTourVoice({ ...surfaces, messages: platform.messages })
  const { startWalkthrough, endWalkthrough } = createWalkthrough({
    ...surfaces,
    tourTo: tour.tourTo,
    speak: speakTourClip,
    // Asked as a function, because the live setup can become active after the install.
    isWanted: () => !deps.state.liveSetup.getLiveSetupState().active,
    clearScreen,
  })
  lifecycle.onStart('wizard', () => {
    register()
    registerWizardOps({
      messages: platform.messages,
      wizard,
      openSetup: setup.openOnboardingWindow,
      saveStep: (step) => deps.state.progress.save('wizardStep', step),
      playVideo(onDesktop) {
        const place = wizard.stepAside()
        // Without a place nothing plays. The callback also runs when the video file is missing,
        // the page fails or the card is closed, so the wizard comes back in those cases too.
        if (place) video.showWelcomeVideo(place, onDesktop, () => wizard.openWizardWindow())
      },
      completeOnboarding() {
        video.destroyWelcomeVideo()
        return setup.completeOnboarding()
      },
      walkThrough: () => void startWalkthrough(),
    })
  })
  // Callers get the wizard's own methods and a way to move the video card aside, which does
  // nothing while no card is visible.
  return { ...wizard, parkVideo: video.parkWelcomeVideoAside }
}
