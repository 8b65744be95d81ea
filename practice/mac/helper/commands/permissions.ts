/*
 * Reports the Mac's permissions under the callers' short names, and asks for a single one by such
 * a name.
 */
import type { PermissionId } from '../../../../src/platform/chromium/protocol.ts'
import type { MacForHelper } from '../deps.ts'
import { type Commands, Refusal } from './command.ts'

/** As the helper's callers name them. */
const permissionIds: Record<string, PermissionId> = {
  mic: 'microphone',
  screen: 'screen',
  ax: 'accessibility',
  input: 'input',
}

export const createPermissionCommands = (mac: MacForHelper): Commands => ({
  permcheck() {
    const words = mac.state().permissions
    const told = Object.entries(permissionIds).map(([id, permission]) => [id, words[permission]])
    return { ok: true, ...Object.fromEntries(told) }
  },
  async permrequest({ args: [id = ''] }) {
    // The own-key check keeps inherited names such as "toString" from being taken for a
    // permission. An absent or unknown name is refused before anything is asked.
    const permission = Object.hasOwn(permissionIds, id) ? permissionIds[id] : undefined
    if (!permission) throw new Refusal('usage')
    const status = await mac.askPermission(permission)
    return { ok: true, granted: status === 'granted', status }
  },
})
