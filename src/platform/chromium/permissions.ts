import type { Page } from '../pages.ts'
import type { Permissions } from '../permissions.ts'
import type { Mac } from './mac.ts'

export interface AnswersPages {
  /** Whether the page may use what it asks for ("media"). */
  ask(page: Page, permission: string): Promise<boolean>
}

export function createPermissions(mac: Mac): Permissions & AnswersPages {
  let decide: Parameters<Permissions['decide']>[0] = (_page, _permission, answer) => answer(true)
  return {
    mediaStatus: (kind) => mac.state.permissions[kind],
    askForMicrophone: async () =>
      (await mac.call('askPermission', { permission: 'microphone' })) === 'granted',
    trustedForAccessibility(prompt) {
      const trusted = mac.state.permissions.accessibility === 'granted'
      if (prompt && !trusted) mac.tell('askPermission', { permission: 'accessibility' })
      return trusted
    },
    // The practice Mac's engine makes no permission checks of its own, so only requests are decided.
    decide(asked) {
      decide = asked
    },
    ask: (page, permission) => new Promise((resolve) => decide(page, permission, resolve)),
  }
}
