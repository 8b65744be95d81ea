import type { Notifications } from '../notifications.ts'
import type { Mac } from './mac.ts'

export const createNotifications = (mac: Mac): Notifications => ({
  async show({ title, body, onClick }) {
    // The call rejects only when the practice Mac has ended.
    const clicked = mac.call('showNotification', { title, body }).catch(() => false)
    void clicked.then((yes) => yes && onClick())
    return true
  },
})
