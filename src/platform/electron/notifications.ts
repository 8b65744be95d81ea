import { Notification } from 'electron'
import type { Notifications } from '../notifications.ts'

const MAX_KEPT = 20
/** The system answers at once. One that doesn't within this time has taken the notification. */
const ANSWER_MS = 2000

export function createNotifications(): Notifications {
  // A notification that has been garbage-collected no longer reports clicks.
  const kept = new Set<Notification>()
  return {
    async show({ title, body, onClick }) {
      if (!Notification.isSupported()) return false
      const notification = new Notification({ title, body })
      kept.add(notification)
      if (kept.size > MAX_KEPT) kept.delete(kept.values().next().value!)
      notification.on('close', ({ reason }) => {
        // Windows moves one that timed out to its notification centre, where the user may still click it.
        if (reason !== 'timedOut') kept.delete(notification)
      })
      notification.on('click', () => {
        kept.delete(notification)
        onClick()
      })
      const posted = new Promise<boolean>((resolve) => {
        notification.on('show', () => resolve(true))
        // macOS shows none for an application that is not signed.
        notification.on('failed', (_event, error) => {
          console.log(`[jarn-notify] the system refused a notification: ${error}`)
          kept.delete(notification)
          resolve(false)
        })
        setTimeout(resolve, ANSWER_MS, true).unref()
      })
      notification.show()
      return posted
    },
  }
}
