import { z } from 'zod'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'

const KEY = 'atlasSharing'

type SharingChoice = ReturnType<typeof createSharingChoice>

/** Whether the user shares what Jarn learns about applications. They do until they turn it off. */
export function createSharingChoice(settings: Pick<KeyValueStore, 'get' | 'set'>) {
  return {
    isOn(): boolean {
      try {
        return settings.get(KEY) !== false
      } catch {
        // The file can't be read, and may hold a no.
        return false
      }
    },
    set: (on: boolean): void => void settings.set(KEY, on),
  }
}

export function registerSharingChoice(messages: MessageEndpoint, { isOn, set }: SharingChoice): void {
  const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.settings)
  handle('jarn:atlasSharing:get', { callers: ['island'] }, isOn)
  handle('jarn:atlasSharing:set', { callers: ['island'], args: [z.boolean()] }, (_event, on) => {
    set(on)
    return isOn()
  })
}
