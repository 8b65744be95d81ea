import { z } from 'zod'
import type { MessageEndpoint } from '../../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../../ipc/domain-channels.ts'
import type { Wizard } from './wizard-window.ts'

const MAX_STEPS = 20
const positive = z.number().positive().max(60_000)
const flight = z.object({ x: z.number(), y: z.number(), size: positive, scale: positive, totalMs: positive })

interface WizardOpsDeps {
  messages: MessageEndpoint
  wizard: Pick<Wizard, 'handOffExitFlight' | 'liftOnboardingForExit' | 'close'>
  /** Opens the setup that the user gets, which may be the stage. */
  openSetup(): Promise<void>
  /** Keeps the step for the next start. */
  saveStep(step: number): void
  /** Plays the welcome video in place of the window. */
  playVideo(): void
  completeOnboarding(): Promise<{ ok: true }>
  /** Points out the island's controls. */
  walkThrough(): void
}

export function registerWizardOps({ messages, wizard, ...deps }: WizardOpsDeps): void {
  const ipc = createDomainIpcShim(messages, IPC_DOMAIN.onboarding)
  const own = { callers: ['onboarding'] } as const

  ipc.handle('jarn:onboarding:open', { callers: ['island'] }, () => deps.openSetup())
  ipc.handle(
    'jarn:onboarding:step',
    { ...own, args: [z.number().int().min(0).max(MAX_STEPS)] },
    (_event, step) => deps.saveStep(step),
  )
  ipc.handle('jarn:onboarding:flyToNotch', { ...own, args: [flight] }, (_event, request) =>
    wizard.handOffExitFlight(request),
  )
  ipc.handle('jarn:onboarding:liftForExit', own, wizard.liftOnboardingForExit)
  ipc.handle('jarn:onboarding:video', own, deps.playVideo)
  ipc.handle('jarn:onboarding:complete', own, () => deps.completeOnboarding())
  ipc.handle('jarn:onboarding:walkthrough', own, deps.walkThrough)
  ipc.handle('jarn:onboarding:close', own, wizard.close)
}
