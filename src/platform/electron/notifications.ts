import { Notification } from 'electron'
import type { Notifications } from '../notifications.ts'

const MAX_KEPT = 20

export function createNotifications(): Notifications {
  // A notification that has been garbage-collected no longer reports clicks.
  const kept = new Set<Notification>()
  return {
    show({ title, body, onClick }) {
      if (!Notification.isSupported()) return false
      const notification = new Notification({ title, body })
      kept.add(notification)
      if (kept.size > MAX_KEPT) kept.delete(kept.values().next().value!)
      notification.on('close', () => kept.delete(notification))
      notification.on('click', () => {
        kept.delete(notification)
        onClick()
      })
      notification.show()
      return true
    },
  }
}
