/*
 * Routes requests from the app's pages to the setup wizard. Window actions go straight to the
 * wizard, while opening, saving a step, the video and completion go to callbacks that the caller
 * supplies. Opening is allowed from the task pages; the other channels accept the onboarding page
 * alone. Argument schemas are checked before a handler runs.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../../ipc/own-pages.ts'
import type { Wizard } from './wizard-window.ts'

const MAX_STEPS = 20
/**
 * Zero is refused, so the flight plan never gets an empty size, scale or duration from a page.
 */
const positive = z.number().positive().max(60_000)
const flight = z.object({ x: z.number(), y: z.number(), size: positive, scale: positive, totalMs: positive })

interface WizardOpsDeps {
  messages: MessageEndpoint
  wizard: Pick<Wizard, 'handOffExitFlight' | 'liftOnboardingForExit' | 'close'>
  /** Opens the setup that the user gets, which may be the stage. */
  openSetup(step?: number): Promise<void>
  /** Keeps the step for the next start. */
  saveStep(step: number): void
  /** Plays the welcome video in place of the window. */
  playVideo(onDesktop: boolean): void
  completeOnboarding(): Promise<{ ok: true }>
  /** Points out the island's controls. */
  walkThrough(): void
}

export function registerWizardOps({ messages, wizard, ...deps }: WizardOpsDeps): void {
  const ipc = createDomainIpcShim(messages, IPC_DOMAIN.onboarding)
  const own = { callers: ['onboarding'] } as const
  // Whole steps from 0 to 20 pass. A page that sends 3.9 is refused, although openWizardWindow
  // itself would floor it to 3.
  const step = z.number().int().min(0).max(MAX_STEPS)

  ipc.handle('jarn:onboarding:open', { callers: TASK_PAGES, args: [step.optional()] }, (_event, at) =>
    deps.openSetup(at),
  )
  ipc.handle('jarn:onboarding:step', { ...own, args: [step] }, (_event, at) => deps.saveStep(at))
  ipc.handle('jarn:onboarding:flyToNotch', { ...own, args: [flight] }, (_event, request) =>
    wizard.handOffExitFlight(request),
  )
  // Can be passed unbound, like close below, because both use closure state instead of this.
  ipc.handle('jarn:onboarding:liftForExit', own, wizard.liftOnboardingForExit)
  ipc.handle('jarn:onboarding:video', { ...own, args: [z.boolean()] }, (_event, onDesktop) =>
    deps.playVideo(onDesktop),
  )
  ipc.handle('jarn:onboarding:complete', own, () => deps.completeOnboarding())
  ipc.handle('jarn:onboarding:walkthrough', own, deps.walkThrough)
  ipc.handle('jarn:onboarding:close', own, wizard.close)
}
