import type { HandoffOffer } from '../../../shared/tasks/start-input.ts'
import { sameOwner, type WindowOwner } from '../../desktop/focus/focus-owner.ts'
import type { Menus } from '../../desktop/menus/install.ts'

interface HandoffOfferDeps extends Pick<Menus, 'resolveHandoffWindow'> {
  backgroundMutationEnabled(): boolean
  /** The window that the running ask has observed last. `app` is set while a step works there. */
  lastObserved(): { id: string; owner: WindowOwner; app?: string } | null
}

/** Returns a function that finds the window in which a background task can go on with the running ask. */
export function createHandoffOffer(deps: HandoffOfferDeps) {
  return async function offerHandoff(began: string): Promise<HandoffOffer> {
    const seen = deps.backgroundMutationEnabled() ? deps.lastObserved() : null
    const place = { app: seen?.app ?? began, ...(seen?.app && { isAtWork: true as const }) }
    const found = await deps.resolveHandoffWindow(place.app, seen?.owner)
    if (!found.ok) return { ...place, ok: false, reason: found.reason }
    const isSeen = seen && sameOwner(seen.owner, found.window)
    return { ...place, ok: true, ...(isSeen && { observationId: seen.id }) }
  }
}
