import { setTimeout as sleep } from 'node:timers/promises'
import type { PointerUse } from '../../../src/platform/chromium/protocol.ts'
import type { Point } from '../../../src/platform/screen.ts'
import { type Chord, type Key, keyAt, keyFor, parseChord } from '../screen/keys.ts'
import type { DevTools } from './devtools.ts'

/** Only "person" counts as user activity. */
export type Who = 'person' | 'jarn'
export type InputUse = 'press' | 'scroll' | 'move'
export type Button = 'left' | 'right' | 'middle'
/** The keys that are held while something else is done. */
export type Modifiers = Omit<Chord, 'code'>

/** Real pointer and key events for whatever lies at the point or has the keyboard. */
export interface Input {
  movePointer(who: Who, to: Point): Promise<void>
  pressButton(who: Who, at: Point, button?: Button, count?: number): Promise<void>
  releaseButton(who: Who, at: Point, button?: Button, count?: number): Promise<void>
  /** `count` 2 is a double click. */
  click(who: Who, at: Point, button?: Button, count?: number, held?: Modifiers): Promise<void>
  scroll(who: Who, at: Point, by: Point, held?: Modifiers): Promise<void>
  typeText(who: Who, text: string): Promise<void>
  /** A chord such as "cmd+shift+k" or "enter". */
  pressKeys(who: Who, chord: string): Promise<void>
  /** Keeps the last key of the chord down until `during` has ended. */
  holdKeys(who: Who, chord: string, during: () => Promise<unknown>): Promise<void>
}

export interface InputDeps {
  devtools: DevTools
  /** The session of the screen's page. */
  screen: string
  /** Called at every input, with the pointer's position. A press is one of a key or a button. */
  acted(who: Who, pointer: Point | null, use: InputUse): void
  /** Called for each scroll, and for each click while its button is still down. */
  used(who: Who, use: PointerUse): Promise<unknown>
}

const buttonBits = { left: 1, right: 2, middle: 4 }
const buttons = Object.keys(buttonBits) as Button[]
export const noModifiers: Modifiers = { meta: false, ctrl: false, alt: false, shift: false }
/** How long after an input's end the page may still report what it did. */
const REPORT_MS = 250
/** Between the clicks of a person's double click, in which the first one takes effect. */
const NEXT_CLICK_MS = 200

const bitsOf = ({ alt, ctrl, meta, shift }: Modifiers) => +alt + 2 * +ctrl + 4 * +meta + 8 * +shift

/** Returns the engine's editing commands for a macOS chord in a text field. */
function editingCommands({ code, meta, ctrl, alt, shift }: Chord): string[] {
  if (ctrl) return []
  const move = shift ? 'AndModifySelection' : ''
  const table: Record<string, string> = meta
    ? {
        KeyA: 'selectAll',
        KeyC: 'copy',
        KeyX: 'cut',
        KeyV: 'paste',
        KeyZ: shift ? 'redo' : 'undo',
        ArrowLeft: `moveToBeginningOfLine${move}`,
        ArrowRight: `moveToEndOfLine${move}`,
        ArrowUp: `moveToBeginningOfDocument${move}`,
        ArrowDown: `moveToEndOfDocument${move}`,
        Backspace: 'deleteToBeginningOfLine',
      }
    : alt
      ? {
          ArrowLeft: `moveWordLeft${move}`,
          ArrowRight: `moveWordRight${move}`,
          Backspace: 'deleteWordBackward',
        }
      : {}
  return table[code] ? [table[code]] : []
}

export function createInput({ devtools, screen, acted, used }: InputDeps): Input & {
  /** Whether an event of this time, in milliseconds since 1970, came from here and not from a real device. */
  caused(at: number): boolean
  /** Whether a press of theirs is still being handled. What it caused can be reported just after its end. */
  isPressing(who: Who): boolean
} {
  const pressing: Who[] = []
  let moves = 0
  let endedAt = 0
  let lastPress: { who: Who; endedAt: number } | undefined
  let held = 0

  let pageGone = Promise.withResolvers<void>()
  for (const event of ['Target.detachedFromTarget', 'Page.frameNavigated']) {
    devtools.on(event, () => {
      pageGone.resolve()
      pageGone = Promise.withResolvers()
    })
  }

  /** An event is never acknowledged when its page closes or navigates. */
  const send = (method: string, event: object) =>
    Promise.race([devtools.send(`Input.${method}`, { ...event }, screen), pageGone.promise])

  async function act<T>(
    who: Who,
    pointer: Point | null,
    events: () => Promise<T>,
    use: InputUse = 'press',
  ): Promise<T> {
    pressing.push(who)
    acted(who, pointer, use)
    try {
      return await events()
    } finally {
      pressing.splice(pressing.indexOf(who), 1)
      endedAt = Date.now()
      lastPress = { who, endedAt }
    }
  }

  const mouse = (type: string, { x, y }: Point, more: object = {}) =>
    send('dispatchMouseEvent', { type, x, y, buttons: held, ...more })

  /** Without the name of the held button a move would end the drag. */
  const move = (to: Point) =>
    mouse('mouseMoved', to, { button: buttons.find((name) => held & buttonBits[name]) })

  async function pressAt(at: Point, button: Button, clickCount: number, modifiers = 0) {
    held |= buttonBits[button]
    await mouse('mousePressed', at, { button, clickCount, modifiers })
  }
  async function releaseAt(at: Point, button: Button, clickCount: number, modifiers = 0) {
    held &= ~buttonBits[button]
    await mouse('mouseReleased', at, { button, clickCount, modifiers })
  }

  /** Presses a key. Returns a function that releases it. The event is sent before the first wait. */
  function pressKey(key: Key, held: Modifiers) {
    const { code, keyCode } = key
    const name = key.keys[held.shift ? 1 : 0]
    const typed = key.text ?? (name.length === 1 ? name : undefined)
    const text = held.meta || held.ctrl || held.alt ? undefined : typed
    const event = { key: name, code, windowsVirtualKeyCode: keyCode, modifiers: bitsOf(held) }
    const commands = editingCommands({ code, ...held })
    const type = text === undefined ? 'rawKeyDown' : 'keyDown'
    const pressed = send('dispatchKeyEvent', { ...event, type, text, commands })
    return { pressed, release: () => send('dispatchKeyEvent', { ...event, type: 'keyUp' }) }
  }

  async function strike(key: Key, held: Modifiers) {
    const { pressed, release } = pressKey(key, held)
    await pressed
    await release()
  }

  function readChord(keys: string): [Key, Modifiers] {
    const chord = parseChord(keys)
    if (!chord) throw new Error(`“${keys}” names no key`)
    return [keyAt(chord.code), chord]
  }

  return {
    caused: (at) => pressing.length + moves > 0 || at <= endedAt,
    isPressing: (who) =>
      pressing.includes(who) || (who === lastPress?.who && Date.now() - lastPress.endedAt < REPORT_MS),
    async movePointer(who, to) {
      moves++
      acted(who, to, 'move')
      try {
        await move(to)
      } finally {
        moves--
        endedAt = Date.now()
      }
    },
    pressButton: (who, at, button = 'left', count = 1) =>
      act(who, at, async () => {
        await move(at)
        await pressAt(at, button, count)
        await used(who, { kind: 'click', x: at.x, y: at.y })
      }),
    releaseButton: (who, at, button = 'left', count = 1) => act(who, at, () => releaseAt(at, button, count)),
    click: (who, at, button = 'left', count = 1, held = noModifiers) =>
      act(who, at, async () => {
        await move(at)
        for (let click = 1; click <= count; click++) {
          if (click > 1 && who === 'person') await sleep(NEXT_CLICK_MS)
          // On a busy machine the press and the release are far apart, and either can bring an app forward.
          acted(who, at, 'press')
          await pressAt(at, button, click, bitsOf(held))
          await used(who, { kind: 'click', x: at.x, y: at.y })
          acted(who, at, 'press')
          await releaseAt(at, button, click, bitsOf(held))
        }
      }),
    scroll: (who, at, by, held = noModifiers) =>
      act(
        who,
        at,
        async () => {
          await mouse('mouseWheel', at, { deltaX: by.x, deltaY: by.y, modifiers: bitsOf(held) })
          await used(who, { kind: 'scroll', x: at.x, y: at.y })
        },
        'scroll',
      ),
    typeText: (who, text) =>
      act(who, null, async () => {
        // Chromium takes the events in order. Waiting for each would cost a frame, and so most of the time.
        const events: Promise<unknown>[] = []
        for (const { segment } of new Intl.Segmenter().segment(text.replaceAll('\r\n', '\n'))) {
          const known = segment === '\n' ? { key: keyAt('Enter'), shift: false } : keyFor(segment)
          if (known) {
            const { pressed, release } = pressKey(known.key, { ...noModifiers, shift: known.shift })
            events.push(pressed, release())
          } else events.push(send('insertText', { text: segment }))
        }
        await Promise.all(events)
      }),
    async pressKeys(who, keys) {
      const chord = readChord(keys)
      await act(who, null, () => strike(...chord))
    },
    async holdKeys(who, keys, during) {
      const chord = readChord(keys)
      const { release } = await act(who, null, async () => {
        const key = pressKey(...chord)
        await key.pressed
        return key
      })
      // A person's input in the meantime is still recognised as theirs.
      try {
        await during()
      } finally {
        await act(who, null, release)
      }
    },
  }
}
