import { type CoachStepCard, cleanStepCard } from '../../../shared/overlay/step-card.ts'
import type { OverlayCanvas } from './canvas.ts'
import type { OverlayWindows } from './windows.ts'

interface StepCardDeps {
  canvas: OverlayCanvas
  overlays: Pick<OverlayWindows, 'getOverlayWindow'>
  workspacePickerActive(): boolean
}

/** The card that shows the current step of a tour or a walkthrough. */
export function createStepCard({ canvas, overlays, workspacePickerActive }: StepCardDeps) {
  let card: CoachStepCard | null = null

  function paint(): void {
    if (card && !canvas.isVisible()) canvas.show()
    canvas.send('overlay:coachStep', card)
  }

  canvas.addLayer({
    isInUse: () => card !== null,
    showsCard: () => card?.ring === true,
    repaint: () => card && paint(),
  })

  return {
    /** A false state removes the card and leaves the overlay up. */
    showCoachStep(state: unknown): { ok: boolean } {
      card = cleanStepCard(state)
      paint()
      canvas.onCardChange()
      return { ok: overlays.getOverlayWindow() !== null }
    },

    /** The overlay takes the mouse only while the pointer is on one of the card's buttons. */
    setInteractive(on: unknown): void {
      // The picker takes the mouse itself.
      if (!workspacePickerActive()) overlays.getOverlayWindow()?.setClickThrough(!(on === true && card), true)
    },
  }
}
