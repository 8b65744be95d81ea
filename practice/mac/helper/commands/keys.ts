/*
 * Turns keyboard commands into key presses and typed text on the Mac's input. Chords are adapted
 * to the caller's system and parsed before any key goes down, so an unknown chord is refused
 * without effect. Text is sent piece by piece, with a check for a stop before each one.
 * `typefocus` and `typeat` share a verified path that notes the focused field, types, and then
 * watches that same field for a change, whereas `typeraw` types without looking at any field.
 */
import type { SystemName } from '../../../../src/platform/operating-system.ts'
import type { InputReply } from '../../../../src/shared/desktop/helper/commands.ts'
import { parseChord } from '../../screen/keys.ts'
import type { MacForHelper } from '../deps.ts'
import { hitOf } from '../rows.ts'
import type { Sight } from '../sight.ts'
import { type Commands, numbersOf, pause, pointOf, Refusal, readOptions, shows } from './command.ts'
import { checkNamed } from './elements.ts'
import { elementAt, focusedElement } from './reads.ts'

/** How long typed text may take to show in its field. */
const TYPE_MS = 500

/** On Windows, the control key does what the command key does here. */
const chordOf = (keys: string, system: SystemName) =>
  system === 'win32' ? keys.replace(/\b(ctrl|control)\b/gi, 'cmd') : keys

/** What the helper does with the real keyboard. */
export function createKeyCommands(mac: MacForHelper, sight: Sight): Commands {
  const { input } = mac

  // The segmenter splits by grapheme, so an emoji built from several code points is sent whole. A
  // stop takes effect between two pieces, and what was typed before it stays.
  async function type(text: string, signal: AbortSignal, delayMs = 0) {
    for (const { segment } of new Intl.Segmenter().segment(text)) {
      signal.throwIfAborted()
      await input.typeText('jarn', segment)
      if (delayMs > 0) await pause(delayMs, signal)
    }
  }

  /** Types into the focused field and verifies that the text arrived. */
  async function typeVerified(text: string, signal: AbortSignal): Promise<InputReply> {
    // This read has to come before the typing, because its value is what the later reads are
    // compared with.
    const before = focusedElement(await sight.read())?.element
    if (!before?.editable) throw new Refusal('no-text-field', { focused: false })
    await type(text, signal)
    // Looks the field up by id in all windows, so the check still works when the focus has moved
    // on.
    const hasChanged = async () => {
      const elements = (await sight.read()).flatMap((window) => window.elements)
      return elements.some(({ id, value }) => id === before.id && value !== before.value)
    }
    // A password can't be read back, and Return may have submitted the text.
    const isVerifiable = !before.secure && !text.endsWith('\n')
    // When the text can't be verified, `verified` is left out instead of being false. `hit`
    // describes the field as it was before the typing.
    return {
      ok: true,
      method: 'focus-keystrokes',
      focused: true,
      ...(isVerifiable ? { verified: await shows(hasChanged, TYPE_MS, signal) } : {}),
      hit: hitOf(before),
    }
  }

  return {
    async keys({ args, system }) {
      const chord = chordOf(args[0] ?? '', system)
      if (!parseChord(chord)) throw new Refusal('unsupported-key')
      await input.pressKeys('jarn', chord)
      return { ok: true }
    },
    async hold_key({ args, system, signal }) {
      const chord = chordOf(args[0] ?? '', system)
      const [ms] = numbersOf([args[1]])
      if (!parseChord(chord)) throw new Refusal('unsupported-key')
      await input.holdKeys('jarn', chord, () => pause(ms!, signal))
      return { ok: true }
    },
    async typeraw({ args, signal }) {
      // The text is the last argument, and options are read only from the words before it, so text
      // that looks like an option is still typed.
      const text = args.at(-1)
      if (!text) throw new Refusal('usage')
      await type(text, signal, Number(readOptions(args.slice(0, -1)).options['delay-ms'] ?? 0))
      return { ok: true, via: 'input' }
    },
    typefocus({ args, signal }) {
      const text = args.at(-1)
      if (!text) throw new Refusal('usage')
      return typeVerified(text, signal)
    },
    async typeat({ args, signal }) {
      const at = pointOf(args)
      const text = args.at(-1)
      if (args.length < 3 || !text) throw new Refusal('usage')
      // The element is checked before the pointer moves, so a refusal leaves the pointer where it
      // was.
      const { element } = elementAt(await sight.read(), at)
      if (!element?.editable) throw new Refusal('no-text-field', { focused: false })
      checkNamed(element, readOptions(args.slice(2, -1)).options)
      await mac.aim('jarn', at)
      signal.throwIfAborted()
      await input.click('jarn', at)
      return typeVerified(text, signal)
    },
  }
}
