import type { OwnDataPermission, PermissionId, PermissionWord } from '../../src/platform/chromium/protocol.ts'
import type { ScreenPage } from './chromium/screen-page.ts'
import type { StateKeeper } from './state.ts'

const ownData: OwnDataPermission[] = ['calendar', 'reminders', 'contacts']
/** The person gives these in the system's prompt itself; the others only in the settings. */
const givenInPrompt: PermissionId[] = ['microphone', 'automation', 'documents', ...ownData]

export function createPermissions(state: StateKeeper, screen: ScreenPage) {
  const asking = new Map<PermissionId, Promise<PermissionWord>>()

  function set(permission: PermissionId, word: PermissionWord): PermissionWord {
    state.change({ permissions: { ...state.facts().permissions, [permission]: word } })
    return word
  }

  return {
    set,
    /** Grants what Jarn needs to work. Whether it may read the user's data, the person says when it asks. */
    grantAll() {
      const permissions = { ...state.facts().permissions }
      for (const permission of Object.keys(permissions) as PermissionId[])
        if (!(ownData as PermissionId[]).includes(permission)) permissions[permission] = 'granted'
      state.change({ permissions })
    },
    /** Raises the system's prompt where it has never asked; otherwise answers at once. */
    async ask(permission: PermissionId): Promise<PermissionWord> {
      const word = state.facts().permissions[permission]
      const open = asking.get(permission)
      if (open !== undefined) return open
      if (word !== 'not-determined') return word
      const answer = screen.call('askPermission', { permission })
      if (!givenInPrompt.includes(permission)) return set(permission, 'denied')
      const asked = answer
        .then((allowed) => set(permission, allowed ? 'granted' : 'denied'))
        .finally(() => asking.delete(permission))
      asking.set(permission, asked)
      return asked
    },
  }
}

export type Permissions = ReturnType<typeof createPermissions>
