import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { unlessDestroyed } from '../surfaces/unless-destroyed.ts'

export interface StepAsideDeps {
  liveWindow(): AppWindow | null
  getIslandWindow(): AppWindow | null
  getOverlayWindow(): AppWindow | null
  stopRingTracker(): void
  hlClear(reason: string): void
  cancelWorkspacePicker(): void
  hideSettingsPointer(): void
  setOutlineCompanionPosition(window: AppWindow | null, position: null): void
  setCoachRingActive(active: boolean): void
  stopSnow(): void
  exitTextInputMode(window: AppWindow): void
  setCharacterEngaged(window: AppWindow, engaged: boolean): void
  showIsland(options: { reason: string }): unknown
}

function letThrough(window: AppWindow): void {
  window.setClickThrough(true, true)
  window.setFocusable(false)
}

/**
 * Hides all of Jarn's windows so that the user can work in System Settings. Returns a function that restores
 * them.
 */
export function stepAside(deps: StepAsideDeps): () => void {
  const character = unlessDestroyed(deps.liveWindow())
  const island = unlessDestroyed(deps.getIslandWindow())
  const characterStood = character?.isVisible()
  const islandStood = island?.isVisible()
  emitDomainEvent(character, IPC_DOMAIN.island, 'notch:close', { userInitiated: true })

  deps.stopRingTracker()
  deps.hlClear('permissions-settings')
  deps.cancelWorkspacePicker()
  deps.hideSettingsPointer()
  deps.setOutlineCompanionPosition(character, null)
  deps.setCoachRingActive(false)

  const overlay = unlessDestroyed(deps.getOverlayWindow())
  if (overlay) {
    letThrough(overlay)
    deps.stopSnow()
    emitDomainEvent(overlay, IPC_DOMAIN.overlay, 'overlay:ringHide')
    emitDomainEvent(overlay, IPC_DOMAIN.overlay, 'overlay:char', null)
    overlay.hide()
  }
  if (character) {
    deps.exitTextInputMode(character)
    deps.setCharacterEngaged(character, false)
    letThrough(character)
    character.hide()
  }
  if (island) {
    letThrough(island)
    island.hide()
  }
  return () => {
    if (characterStood) unlessDestroyed(deps.liveWindow())?.showInactive()
    if (islandStood) deps.showIsland({ reason: 'back from System Settings' })
  }
}
