import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { PagePoint } from '../shared/ipc/surfaces.ts'
import type { IpcClient } from './client.ts'

/** What the character's own page needs of its window. */
export function characterMembers({ sendOp, onDomainEvent }: IpcClient) {
  const { settings } = IPC_DOMAIN
  return {
    /** Clicks reach the character only while the pointer is over it. */
    characterPointerOver: (over: boolean) => sendOp(settings, 'jarn:character:pointerOver', over),
    pressCharacter: () => sendOp(settings, 'jarn:character:press'),
    /** Lets the pointer drag the character by this place until it is released. */
    holdCharacter: (grip: PagePoint) => sendOp(settings, 'jarn:character:hold', grip),
    releaseCharacter: () => sendOp(settings, 'jarn:character:release'),
    /** Opens the character's menu at the pointer. */
    openCharacterMenu: () => sendOp(settings, 'jarn:character:menu'),
    hideCharacter: () => sendOp(settings, 'jarn:character:hide'),
    onHideCharacter: (callback: () => void) => onDomainEvent(settings, 'jarn:hideCharacter', callback),
    onCharacterGreet: (callback: () => void) => onDomainEvent(settings, 'jarn:character:greet', callback),
    onCharacterVisible: (callback: (visible: boolean) => void) =>
      onDomainEvent(settings, 'jarn:characterVisible', callback),
  }
}
