import type { Page } from '../../../platform/pages.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { PttMods } from '../../../shared/ipc/ptt.ts'
import { emitDomainEvent, type WindowTarget } from '../../ipc/domain-events.ts'

const MOD_WARM_MIN_GAP_MS = 2000

interface CaptureDeps {
  getCharacterWindow(): WindowTarget | null
  getStageWindow(): AppWindow | null
}

/** Routes the keys' states: to the onboarding page that asked for them, or else as a hint to the character page. */
export function createOnboardingCapture({ getCharacterWindow, getStageWindow }: CaptureDeps) {
  const { onboarding, ptt } = IPC_DOMAIN
  let asker: Page | undefined
  let warmedAt = Number.NEGATIVE_INFINITY

  /** A page that closes without ending its capture must not keep the keys. */
  const capturingPage = () => (asker?.isDestroyed() ? undefined : asker)

  return {
    capturing: () => capturingPage() !== undefined,
    setCapture(page: Page | undefined): void {
      asker = page
    },
    onCapturedHold: () => emitDomainEvent(capturingPage(), onboarding, 'onboarding:pttTap'),

    onMods(mods: PttMods): void {
      const target = capturingPage() ?? getStageWindow()
      if (target) emitDomainEvent(target, onboarding, 'onboarding:pttMods', mods)
      else if (Object.values(mods).includes(true) && Date.now() - warmedAt >= MOD_WARM_MIN_GAP_MS) {
        warmedAt = Date.now()
        emitDomainEvent(getCharacterWindow(), ptt, 'ptt:modwarm')
      }
    },
  }
}
