import type { KeyName } from '../../../shared/desktop/keys.ts'
import { PUNCTUATION } from '../../program/keys.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import { runWaitingSources } from '../system/run-loop.ts'
import { KEY_CODES } from './keys.ts'

const KEY_DOWN = 0
const COMMAND = 1
const NO_DEAD_KEYS = 1

const characterOf = (key: KeyName) => (key.length === 1 ? key : PUNCTUATION[key])

/** The places of the keys that type a character. */
const PLACES = (Object.keys(KEY_CODES) as KeyName[]).filter(characterOf).map((key) => KEY_CODES[key])

export type FindKey = ReturnType<typeof createFindKey>

/**
 * Returns a function that finds the code of the key that types a character on the user's keyboard: Z and Y have changed
 * places on a German one.
 */
export function createFindKey(system: MacSystem, objects: Objects) {
  const { functions: mac, constant } = system

  function typedBy(code: number, layout: Ref, modifiers: number): string {
    const length: [number | null] = [null]
    const characters = Buffer.alloc(8)
    const keyboard = mac.LMGetKbdType()
    const error = mac.UCKeyTranslate(
      ...([layout, code, KEY_DOWN, modifiers, keyboard, NO_DEAD_KEYS] as const),
      ...([new Uint32Array(1), characters.length / 2, length, characters] as const),
    )
    return error ? '' : characters.toString('utf16le', 0, 2 * (length[0] ?? 0)).toLowerCase()
  }

  /** Some layouts type other characters while the command key is held. */
  return (key: KeyName, withCommand: boolean): number =>
    objects.release(() => {
      const place = KEY_CODES[key]
      const character = characterOf(key)
      if (!character) return place
      // A process learns of a change of the layout only while its run loop runs.
      runWaitingSources(system)
      const source = objects.own(mac.TISCopyCurrentKeyboardLayoutInputSource())
      const data =
        source && mac.TISGetInputSourceProperty(source, constant('kTISPropertyUnicodeKeyLayoutData'))
      if (!data) return place
      const layout = mac.CFDataGetBytePtr(data)
      const modifiers = withCommand ? COMMAND : 0
      const types = (code: number) => typedBy(code, layout, modifiers) === character
      // Where it takes the shift key, as the digits do on a French keyboard, apps go by the place.
      return [place, ...PLACES].find(types) ?? place
    })
}
