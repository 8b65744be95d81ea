import type { Writable } from 'node:stream'
import type { Point } from '../../shared/desktop/frame.ts'
import type { Back, Button } from './back.ts'
import { readLines, writeLine } from './json-lines.ts'
import { type Chord, chordText } from './keys.ts'
import { startOwnProcess } from './own-process.ts'

/** The mode of the second process. */
export const RELEASE_MODE = 'release'

interface Held {
  chords: Chord[]
  buttons: { button: Button; at: Point }[]
}

/**
 * Keeps a second process informed of what is held down. It releases that when this one ends in whatever way: a key
 * that a crashed helper holds would stay down for every app.
 */
export function withReleases(
  back: Back,
  start = (): Writable => startOwnProcess(RELEASE_MODE, { detached: true }).stdin!,
): Back {
  const { keyboard, pointer } = back
  const chords = new Map<string, Chord>()
  const buttons = new Map<Button, Point>()
  let guard: Writable | undefined

  function tellGuard(): void {
    guard ??= start()
    const held: Held = {
      chords: [...chords.values()],
      buttons: [...buttons].map(([button, at]) => ({ button, at })),
    }
    writeLine(held, guard)
  }

  return {
    ...back,
    ...(keyboard && {
      keyboard: {
        ...keyboard,
        async hold(chord) {
          chords.set(chordText(chord), chord)
          tellGuard()
          await keyboard.hold(chord)
        },
        async release(chord) {
          await keyboard.release(chord)
          chords.delete(chordText(chord))
          tellGuard()
        },
      },
    }),
    ...(pointer && {
      pointer: {
        ...pointer,
        async press(at, button) {
          buttons.set(button, at)
          tellGuard()
          await pointer.press(at, button)
        },
        async release(at, button) {
          await pointer.release(at, button)
          buttons.delete(button)
          tellGuard()
        },
      },
    }),
  }
}

/** Waits until the other process has ended, and releases what it held last. */
export async function releaseAtEnd({ keyboard, pointer }: Back): Promise<void> {
  let held: Held = { chords: [], buttons: [] }
  for await (const line of readLines(process.stdin)) held = line as unknown as Held
  for (const chord of held.chords) await keyboard?.release(chord)
  for (const { button } of held.buttons) await pointer?.release(pointer.place(), button)
}
