import type { Dialogs } from '../../platform/dialogs.ts'
import type { Island } from './island/island.ts'

/** Retracts the island before each dialog: the island is above them all, and a click on it would keep it there. */
export const createUncoveredDialogs = (
  dialogs: Dialogs,
  { backgroundIsland }: Pick<Island, 'backgroundIsland'>,
): Dialogs => ({
  showMessage(box) {
    backgroundIsland()
    return dialogs.showMessage(box)
  },
})
