/*
 * Watches the store for the start and end of a pending state, and speaks only if it lasts 800 ms.
 */
import { announce } from '../kernel/announcer.ts'
import type { Context } from '../kernel/primitive.ts'

/** Short waits are not worth a word. */
const PENDING_DELAY_MS = 800
const PENDING_TEXT = 'Working on it'

/** Tells screen readers when something stays pending. */
export function announcePending<State extends object>(
  context: Context<{ pendingAnnouncement?: string | undefined }, State>,
  isPending: () => boolean,
) {
  context.whenKept(() => {
    let wasPending = false
    let timer: ReturnType<typeof setTimeout> | undefined
    const unsubscribe = context.store.subscribe(() => {
      // The store also reports other changes. Without this check, each one during a wait would
      // start the delay anew.
      if (isPending() === wasPending) return
      wasPending = !wasPending
      // An end before the delay is over cancels the announcement.
      clearTimeout(timer)
      if (wasPending)
        timer = setTimeout(
          () => announce(context.options().pendingAnnouncement ?? PENDING_TEXT),
          PENDING_DELAY_MS,
        )
    })
    return () => {
      unsubscribe()
      clearTimeout(timer)
    }
  })
}
