/*
 * Turns the helper's pointer and keyboard calls into input on the practice Mac, all under one
 * fixed name. Most calls are passed straight on, with modifiers and chords translated. Holding a
 * chord spans two calls, so what ends each hold is kept in a map until the release.
 */
import type { Back, Keyboard, Pointer } from '../../../../src/helper/program/back.ts'
import { type Chord, chordText, type Modifiers } from '../../../../src/helper/program/keys.ts'
import type { MacForHelper } from '../deps.ts'

/** One notch of a wheel. */
const NOTCH = 100

/**
 * Renames the command key and keeps the rest: cmd and shift become meta and shift.
 */
export const heldKeys = ({ cmd, ...held }: Modifiers) => ({ ...held, meta: cmd })

/** The helper's use of the practice Mac's pointer and keyboard. */
export function createInputBack(
  mac: MacForHelper,
  system: Back['system'],
): { pointer: Pointer; keyboard: Keyboard } {
  const { input } = mac
  /** By its chord, what ends a hold. */
  const held = new Map<string, () => Promise<void>>()

  /** On Windows, the control key does what the command key does here. */
  const textOf = (chord: Chord) =>
    chordText(system === 'win32' && chord.ctrl ? { ...chord, ctrl: false, cmd: true } : chord)

  return {
    pointer: {
      place: () => mac.state().pointer,
      move: (to, button) => (button ? input.movePointer('jarn', to) : mac.aim('jarn', to)),
      click: (at, button, count, modifiers) => input.click('jarn', at, button, count, heldKeys(modifiers)),
      press: (at, button) => input.pressButton('jarn', at, button),
      release: (at, button) => input.releaseButton('jarn', at, button),
      scroll: (at, { x, y }, modifiers) =>
        input.scroll('jarn', at, { x: x * NOTCH, y: y * NOTCH }, heldKeys(modifiers)),
    },
    keyboard: {
      press: (chord) => input.pressKeys('jarn', textOf(chord)),
      // Returns once the keys are down, while the call below goes on until the release. The
      // callback's promise is what keeps the keys held.
      async hold(chord) {
        const pressed = Promise.withResolvers<void>()
        const released = Promise.withResolvers<void>()
        const done = input.holdKeys('jarn', textOf(chord), () => {
          pressed.resolve()
          return released.promise
        })
        // Stored under the chord as given, before any swap for Windows, because release looks it
        // up in the same form.
        held.set(chordText(chord), () => {
          released.resolve()
          return done
        })
        // If the hold ends or fails before the keys are down, this settles too instead of waiting
        // forever.
        await Promise.race([pressed.promise, done])
      },
      async release(chord) {
        // Waits until the hold has ended. A chord that isn't held is ignored.
        await held.get(chordText(chord))?.()
        held.delete(chordText(chord))
      },
      type: (character) => input.typeText('jarn', character),
    },
  }
}
