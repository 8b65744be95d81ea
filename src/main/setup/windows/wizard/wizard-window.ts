import type { Platform } from '../../../../platform/platform.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import type { ExitFlightRequest } from '../../../../shared/ipc/setup.ts'
import { bootAdditionalArguments } from '../../../ipc/boot-snapshot.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import { OWN_PAGES } from '../../../ipc/own-pages.ts'
import { reportError } from '../../../logging/error-reports.ts'
import { attachRendererLogging } from '../../../logging/log.ts'
import type { OverlayCanvas } from '../../../surfaces/overlay/canvas.ts'
import { ownPageAddress } from '../../../surfaces/own-page.ts'
import type { PageGuard } from '../../../surfaces/page-guard.ts'
import { centerOf } from '../../../surfaces/rectangles.ts'
import { openedAtLogin } from '../../opened-at-login.ts'
import { type PageFailure, type RevealReason, revealAndRetry } from '../reveal-and-retry.ts'
import { planExitFlight } from './exit-flight.ts'

export const ONB_W = 760
/** The panel on the page has the same height. */
export const ONB_H = 540
const SHOW_FALLBACK_MS = 4000
const LOAD_RETRY_DELAYS_MS = [300, 1500, 4000]
/** The overlay removes the character a little after its flight. */
const FLIGHT_CLEANUP_MS = 400

export interface WizardDeps {
  platform: Pick<Platform, 'application' | 'loginItem' | 'os' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  registerStealthWindow(window: AppWindow): void
  overlay: Pick<OverlayCanvas, 'addLayer' | 'show' | 'hideIfUnused' | 'send'>
  track(event: string, properties: Record<string, unknown>): void
  onOpened(): void
  onClosed(): void
}

export type Wizard = ReturnType<typeof createWizard>

const usableStep = (step: number | undefined) =>
  step !== undefined && Number.isFinite(step) && step >= 0 ? Math.floor(step) : undefined

/** The window that leads through the setup step by step. There is at most one. */
export function createWizard(deps: WizardDeps) {
  const { platform, overlay } = deps
  const { application, screen, windows } = platform
  let current: AppWindow | null = null
  let hasStarted = false
  let failures = 0
  let flights = 0
  overlay.addLayer({ isInUse: () => flights > 0 })

  /** Centred across the display, and somewhat above the middle of the free height. */
  function bounds() {
    const { bounds: display, workArea } = screen.displayNearest(screen.pointer())
    return {
      x: Math.round(display.x + (display.width - ONB_W) / 2),
      y: Math.round(workArea.y + (workArea.height - ONB_H) / 2.4),
      width: ONB_W,
      height: ONB_H,
    }
  }

  /** A user whose computer has just started keeps the app in front that they turned to. */
  function reveal(window: AppWindow, why: RevealReason): void {
    window.show()
    window.moveToTop()
    const atLogin = openedAtLogin(platform.loginItem)
    if (!atLogin) application.focus()
    window.focus()
    console.log(
      `[jarn-desktop] onboarding: revealed via ${why}; ${atLogin ? 'app NOT activated (opened at login)' : 'app activated'}`,
    )
  }

  function failed(window: AppWindow, failure: PageFailure): void {
    failures++
    if (failure.kind === 'load') {
      console.error(
        `[jarn-desktop] onboarding: renderer failed to load again after retry (${failure.error}) — ${failure.address}`,
      )
      reportError('onboarding renderer failed to load', {
        where: 'onboarding.did_fail_load',
        data: { errorCode: failure.error, packaged: application.packaged, retried: true },
      })
    } else {
      console.error(`[jarn-desktop] onboarding: renderer process gone — ${failure.reason}`)
      reportError('onboarding renderer process gone', {
        where: 'onboarding.render_process_gone',
        data: { reason: failure.reason },
      })
    }
    window.destroy()
  }

  function create(step: number | undefined): void {
    if (!hasStarted) deps.track('onboarding_started', { step: step ?? 0, resumed: (step ?? 0) > 0 })
    hasStarted = true
    const window = windows.create({
      title: 'Welcome to Jarn',
      ...bounds(),
      show: false,
      frame: false,
      transparent: true,
      shadow: false,
      resizable: false,
      maximizable: false,
      fullscreenable: false,
      page: { name: 'onboarding', bootArguments: bootAdditionalArguments() },
    })
    current = window
    deps.onOpened()
    attachRendererLogging(window, 'onboarding')
    deps.hardenPageContents(window.page, { name: 'onboarding' })
    deps.registerStealthWindow(window)
    const load = revealAndRetry({
      window,
      label: 'onboarding',
      system: platform.os.name,
      showAfterMs: SHOW_FALLBACK_MS,
      retryDelaysMs: LOAD_RETRY_DELAYS_MS,
      reveal: (why) => reveal(window, why),
      failed: (failure) => failed(window, failure),
    })
    window.on('closed', () => {
      if (current === window) current = null
      deps.onClosed()
    })
    const fragment = step === undefined ? '' : `#step=${step}`
    void load(
      `${ownPageAddress(platform, 'onboarding')}${fragment}`,
      `${windows.pageAddress(OWN_PAGES.onboarding)}${fragment}`,
    )
  }

  /** Keeps the overlay visible until the character has arrived. */
  function showOverlayFor(ms: number): void {
    flights++
    setTimeout(() => {
      flights--
      overlay.hideIfUnused()
    }, ms + FLIGHT_CLEANUP_MS).unref()
  }

  return {
    isOnboardingOpen: () => current !== null,
    /** Takes the window off the screen until it is opened again. Returns where it was, or null. */
    stepAside() {
      current?.hide()
      return current?.bounds() ?? null
    },
    /** How many windows were closed because their page failed. */
    onboardingFailureCount: () => failures,
    close: (): void => current?.destroy(),

    /** Opens the window, or brings it forward. Without a step, an open window stays where it is. */
    openWizardWindow(wanted?: number): void {
      const step = usableStep(wanted)
      if (!current) {
        create(step)
        return
      }
      if (step !== undefined) emitDomainEvent(current, IPC_DOMAIN.onboarding, 'onboarding:goToStep', step)
      if (!current.isVisible()) current.show()
      current.focus()
    },

    /**
     * Grows the window to the top of its display, so that the character can fly up inside it, and lets clicks through.
     * Returns by how much it grew.
     */
    liftOnboardingForExit(): { lift: number } {
      if (!current) return { lift: 0 }
      const { x, y, width, height } = current.bounds()
      const display = screen.displayNearest({ x: x + width / 2, y }).bounds
      const lift = Math.max(0, y - display.y)
      if (lift > 0) {
        current.setResizable(true)
        current.setBounds({ x, y: display.y, width, height: height + lift })
      }
      current.setClickThrough(true)
      return { lift }
    },

    /** Lets the overlay fly the character from the top of the window to the notch. */
    handOffExitFlight(request: ExitFlightRequest): { ok: true; leg1Ms: number } | { ok: false } {
      if (!current) return { ok: false }
      const window = current.bounds()
      const primary = screen.primaryDisplay()
      if (screen.displayNearest(centerOf(window)).id !== primary.id) {
        console.log(
          '[jarn-desktop] onboarding: setup is not on the primary display, so the overlay cannot pick the exit flight up — flying inside the window instead',
        )
        return { ok: false }
      }
      const origin = overlay.show(primary.bounds)
      const flight = origin && planExitFlight(request, window, origin, Date.now())
      if (!flight) {
        overlay.hideIfUnused()
        return { ok: false }
      }
      showOverlayFor(flight.startInMs + flight.durMs)
      overlay.send('overlay:exitFlight', flight)
      return { ok: true, leg1Ms: flight.startInMs }
    },
  }
}
