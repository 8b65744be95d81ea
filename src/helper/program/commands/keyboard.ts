/*
 * Presses chords, holds keys and types text, and for fields also reports whether the text seems to
 * have arrived. The field commands look at the focused element, type, and then poll until the
 * value of that same element differs. Typing at a point first checks what is there and clicks it,
 * and then takes the same path.
 */
import type { InputReply } from '../../../shared/desktop/helper/commands.ts'
import { VALUE_MAX } from '../../../shared/desktop/helper/value-max.ts'
import type { Elements, Keyboard, Pointer } from '../back.ts'
import { type Chord, parseChord } from '../keys.ts'
import { meantFor } from '../meant-element.ts'
import { type Commands, numbersOf, pause, pointOf, Refusal, readOptions, shows } from './command.ts'
import { hitOf, namedBy } from './elements.ts'
import { modifiersOf } from './pointer.ts'

/** How long typed text may take to show in its field. */
const TYPE_MS = 500
/** Programs send no repeats of a held key by themselves, as a keyboard does. */
const REPEAT = { afterMs: 400, everyMs: 35 }

/**
 * Callers parse the chord before they touch the keyboard, so an unsupported one sends nothing.
 */
function chordOf(text = ''): Chord {
  const chord = parseChord(text)
  if (!chord) throw new Refusal('unsupported-key')
  return chord
}

export async function typeText(
  keyboard: Keyboard,
  text: string,
  signal: AbortSignal,
  delayMs = 0,
): Promise<void> {
  // A segment is what a reader sees as one character. An "e" with a combining accent, or an emoji
  // made of several code points, is sent in one call and never torn apart.
  for (const { segment } of new Intl.Segmenter().segment(text)) {
    // Without a delay no pause would notice a stop, so the signal is checked before each
    // character.
    signal.throwIfAborted()
    await keyboard.type(segment)
    if (delayMs > 0) await pause(delayMs, signal)
  }
}

/** The commands that use the real keyboard. */
export const createKeyCommands = (keyboard: Keyboard): Commands => ({
  async keys({ args }) {
    await keyboard.press(chordOf(args[0]))
    return { ok: true }
  },
  async hold_key({ args, signal }) {
    const chord = chordOf(args[0])
    const [ms] = numbersOf([args[1]])
    // The duration is parsed before this, so a bad one can't leave the key down.
    await keyboard.hold(chord)
    const until = performance.now() + ms!
    // Never negative, and it shortens the last pause. Of 600 ms the first pause takes 400, and
    // steps of up to 35 fill the other 200.
    const left = () => Math.max(0, until - performance.now())
    try {
      await pause(Math.min(REPEAT.afterMs, left()), signal)
      while (left() > 0) {
        await keyboard.hold(chord)
        await pause(Math.min(REPEAT.everyMs, left()), signal)
      }
    } finally {
      // A stop makes the pause throw, and the key must come up then too.
      await keyboard.release(chord)
    }
    return { ok: true }
  },
  async typeraw({ args, signal }) {
    const text = args.at(-1)
    if (!text) throw new Refusal('usage')
    // Options are read only from the arguments before the text, so a text that looks like an
    // option is typed. A delay that isn't a number gives NaN, which isn't above 0, so there are no
    // pauses.
    await typeText(keyboard, text, signal, Number(readOptions(args.slice(0, -1)).options['delay-ms'] ?? 0))
    return { ok: true, via: 'input' }
  },
})

/** The commands that type into a field and verify that the text arrived. */
export function createFieldCommands(keyboard: Keyboard, elements: Elements, pointer: Pointer | undefined) {
  async function typeVerified(text: string, signal: AbortSignal): Promise<InputReply> {
    const before = await elements.focused()
    if (!before?.editable) throw new Refusal('no-text-field', { focused: false })
    await typeText(keyboard, text, signal)
    const hasChanged = async () => {
      const now = await elements.focused()
      // A value in another field proves nothing, so the id must be the same. Any difference
      // counts, as the typed text is not searched for in the value.
      return now?.id === before.id && now.value !== before.value
    }
    // Some fields can't be read back, nor can the end of a long text, and Return may have submitted it.
    const canBeRead = before.value !== undefined && before.value.length < VALUE_MAX
    // If this is false, `verified` is missing from the reply. A `verified` of false therefore
    // means that the field could be read but showed no change in time.
    const isVerifiable = canBeRead && !before.secure && !text.endsWith('\n')
    return {
      ok: true,
      method: 'focus-keystrokes',
      focused: true,
      ...(isVerifiable ? { verified: await shows(hasChanged, TYPE_MS, signal) } : {}),
      hit: hitOf(before),
    }
  }

  const commands: Commands = {
    typefocus({ args, signal }) {
      const text = args.at(-1)
      if (!text) throw new Refusal('usage')
      return typeVerified(text, signal)
    },
  }
  // `typeat` has to click its field, so it exists only with a pointer.
  if (!pointer) return commands
  return {
    ...commands,
    // Takes x, y, any options and the text last. At least three arguments are needed, or y would
    // be typed as the text.
    async typeat({ args, signal }) {
      const at = pointOf(args)
      const text = args.at(-1)
      if (args.length < 3 || !text) throw new Refusal('usage')
      const around = await elements.around(at)
      if (!around.some(({ editable }) => editable)) throw new Refusal('no-text-field', { focused: false })
      // Runs before the pointer moves, and its result isn't used, so it matters only if it throws.
      meantFor('set-value', namedBy(readOptions(args.slice(2, -1)).options))(around)
      await pointer.move(at)
      // The last point at which a stop still prevents the click.
      signal.throwIfAborted()
      await pointer.click(at, 'left', 1, modifiersOf())
      return typeVerified(text, signal)
    },
  } satisfies Commands
}
