import { setTimeout as sleep } from 'node:timers/promises'
import type { Keyboard } from '../../program/back.ts'
import type { Chord } from '../../program/keys.ts'
import type { MacSystem } from '../system/functions.ts'
import { FLAGS, flagsOf, type PostEvent } from './events.ts'
import { FUNCTION_KEYS, KEY_CODES } from './keys.ts'
import type { FindKey } from './layout.ts'

/** Apps may lose characters that come faster than they draw them. */
const CHARACTER_MS = 3

/** Apps act on these keys, not on the characters that they type. */
const TYPED_KEYS: Record<string, number> = {
  '\n': KEY_CODES.enter,
  '\r\n': KEY_CODES.enter,
  '\r': KEY_CODES.enter,
  '\t': KEY_CODES.tab,
}

export function createKeyboard(
  { functions: mac }: MacSystem,
  findKey: FindKey,
  postEvent: PostEvent,
): Keyboard {
  /** The modifiers are flags of the event, so they never stay down by themselves. */
  function send({ key, ...held }: Chord, down: boolean): void {
    const code = findKey(key, held.cmd)
    const flags = flagsOf(held) + (FUNCTION_KEYS.has(key) ? FLAGS.fn : 0)
    postEvent((source) => mac.CGEventCreateKeyboardEvent(source, code, down), flags)
  }

  return {
    async press(chord) {
      send(chord, true)
      send(chord, false)
    },
    hold: async (chord) => send(chord, true),
    release: async (chord) => send(chord, false),
    async type(character) {
      const key = Object.hasOwn(TYPED_KEYS, character) ? TYPED_KEYS[character]! : undefined
      for (const down of [true, false])
        postEvent((source) => {
          const event = mac.CGEventCreateKeyboardEvent(source, key ?? 0, down)
          if (key === undefined)
            mac.CGEventKeyboardSetUnicodeString(event, character.length, Buffer.from(character, 'utf16le'))
          return event
        }, 0)
      await sleep(CHARACTER_MS)
    },
  }
}
