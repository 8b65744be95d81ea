import { NO_CHARACTER } from '../../../shared/character/catalog.ts'
import { runSteps } from '../../../shared/util/run-steps.ts'
import { setUserProps, trackTyped } from '../analytics/track.ts'

interface PickOptions {
  /** The id that was selected before. */
  prev?: string
  /** Saves the patch with the user's settings at the service. */
  save(patch: { character: string }): unknown
}

/** Records the user's pick. `via` names the place where it was made. */
export function pickCharacter(id: string, via: string, { prev, save }: PickOptions): void {
  trackTyped('character_picked', { character: id, via })
  if (id === NO_CHARACTER && prev !== NO_CHARACTER) trackTyped('character_hidden', { via })
  setUserProps({ character: id })
  runSteps(
    'picking a character',
    () => window.jarn.setCharacter(id),
    () => save({ character: id }),
  )
}
