import type { LoginItem } from '../../platform/login-item.ts'

/** Whether a login has started Jarn, and not the user. */
export function openedAtLogin(loginItem: Pick<LoginItem, 'read'>): boolean {
  try {
    return loginItem.read().wasOpenedAtLogin
  } catch {
    return false
  }
}
