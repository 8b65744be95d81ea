/*
 * Reports and requests the practice Mac's permissions, translating between its names and the
 * helper's shorter ones.
 */
import type { Permissions } from '../../../../src/helper/program/back.ts'
import type { MacForHelper } from '../deps.ts'

/** The practice Mac's permissions, by the helper's names. */
const IDS = { mic: 'microphone', screen: 'screen', ax: 'accessibility', input: 'input' } as const

export const createPermissionBack = (mac: MacForHelper): Permissions => ({
  check() {
    const { microphone: mic, screen, accessibility: ax, input } = mac.state().permissions
    return { mic, screen, ax, input }
  },
  async request(permission) {
    // Any status but granted counts as not granted, and is passed on so that the caller can tell
    // them apart.
    const status = await mac.askPermission(IDS[permission])
    return { granted: status === 'granted', status }
  },
})
