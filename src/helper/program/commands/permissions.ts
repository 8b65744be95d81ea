/*
 * Reports the state of the permissions or requests one of them, and refuses a word outside its
 * list before anything is requested.
 */
import type { Permissions } from '../back.ts'
import { type Commands, Refusal } from './command.ts'

const PERMISSIONS = ['mic', 'screen', 'ax', 'input'] as const

export const createPermissionCommands = (permissions: Permissions): Commands => ({
  permcheck: () => ({ ok: true, ...permissions.check() }),
  async permrequest({ args: [word] }) {
    const permission = PERMISSIONS.find((each) => each === word)
    if (!permission) throw new Refusal('usage')
    return { ok: true, ...(await permissions.request(permission)) }
  },
})
