/*
 * Connects a page to the character's state, mostly through the `settings` domain. Reads and
 * choices are calls with an answer, while the window's small signals are one-way messages. Current
 * values are read once and then followed through the events, each of which returns its own
 * unsubscribe function.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The user's pick of a character, and the window that shows it. */
export function characterMembers({ invokeOp, sendOp, onDomainEvent }: IpcClient) {
  const { settings, setup } = IPC_DOMAIN
  return {
    getCharacter: () => invokeOp(settings, 'jarn:character:get'),
    setCharacter: (id: string) => invokeOp(settings, 'jarn:character:set', id),
    adoptCharacter: (id: string) => invokeOp(settings, 'jarn:character:adopt', id),
    onCharacterChanged: (callback: (id: string) => void) =>
      onDomainEvent(settings, 'jarn:characterChanged', callback),
    // Belongs to the `setup` domain, unlike its neighbours, and its id can be null, so the
    // callback has to handle both.
    onCharacterArt: (callback: (id: string | null) => void) =>
      onDomainEvent(setup, 'jarn:characterArt', callback),

    isCharacterVisible: () => invokeOp(settings, 'jarn:character:isVisible'),
    onCharacterVisible: (callback: (visible: boolean) => void) =>
      onDomainEvent(settings, 'jarn:characterVisible', callback),
    onCharacterScale: (callback: (scale: number) => void) =>
      onDomainEvent(settings, 'jarn:characterScale', callback),
    // One-way: the page gets no result and no promise that could tell it of a failure.
    setCharacterEngaged: (engaged: boolean) => sendOp(settings, 'jarn:character:setEngaged', engaged),
    onSwirl: (callback: () => void) => onDomainEvent(settings, 'jarn:swirl', callback),
    exitTextInput: () => sendOp(settings, 'jarn:character:exitTextInput'),
    /** Opens the character's menu at the pointer. */
    openCharacterMenu: () => sendOp(settings, 'jarn:character:menu'),
    hideCharacter: () => sendOp(settings, 'jarn:character:hide'),
    onHideCharacter: (callback: () => void) => onDomainEvent(settings, 'jarn:hideCharacter', callback),
  }
}
