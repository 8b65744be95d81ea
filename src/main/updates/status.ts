import type { UpdaterState } from '../../shared/ipc/updates.ts'

export type UpdateStatus = ReturnType<typeof createUpdateStatus>

/** What the updater, the install gate and the banner share. */
export function createUpdateStatus(broadcast: (state: UpdaterState) => void) {
  let state: UpdaterState = { phase: 'idle', backgroundWork: false }
  const status = {
    get state(): UpdaterState {
      return state
    },
    setState(patch: Partial<UpdaterState>): void {
      state = { ...state, ...patch }
      broadcast(state)
    },
    /** A banner is pending and is shown once the user is idle. */
    bannerPending: false,
    /** The user wants no more banners in this run. */
    dismissed: false,
    requestBanner(): void {
      status.bannerPending = true
    },
  }
  return status
}
