import type { Point } from '../../../src/platform/screen.ts'
import { type Chord, type Key, keyAt, keyFor, parseChord } from '../screen/keys.ts'
import type { DevTools } from './devtools.ts'

/** Only what a person does counts as somebody being at the Mac. */
export type Who = 'person' | 'jarn'
export type Button = 'left' | 'right' | 'middle'

/** Real pointer and key events for whatever lies at the point or has the keyboard. */
export interface Input {
  movePointer(who: Who, to: Point): Promise<void>
  pressButton(who: Who, at: Point, button?: Button, count?: number): Promise<void>
  releaseButton(who: Who, at: Point, button?: Button, count?: number): Promise<void>
  /** `count` 2 is a double click. */
  click(who: Who, at: Point, button?: Button, count?: number): Promise<void>
  scroll(who: Who, at: Point, by: Point): Promise<void>
  typeText(who: Who, text: string): Promise<void>
  /** A chord such as "cmd+shift+k" or "enter". */
  pressKeys(who: Who, chord: string): Promise<void>
}

export interface InputDeps {
  devtools: DevTools
  /** The session of the screen's page. */
  screen: string
  /** Hears of everything that was done, and where the pointer is now. */
  acted(who: Who, pointer: Point | null): void
}

const buttonBits = { left: 1, right: 2, middle: 4 }
const buttons = Object.keys(buttonBits) as Button[]
const noModifiers: Omit<Chord, 'code'> = { meta: false, ctrl: false, alt: false, shift: false }

/** What a Mac does with a chord in a text, in the engine's own words. */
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

export function createInput({ devtools, screen, acted }: InputDeps): Input & {
  /** Whether an event of this time, in milliseconds since 1970, came from here and not from a real device. */
  caused(at: number): boolean
} {
  let under = 0
  let endedAt = 0
  let held = 0

  async function act(who: Who, pointer: Point | null, events: () => Promise<unknown>) {
    under++
    acted(who, pointer)
    try {
      await events()
    } finally {
      under--
      endedAt = Date.now()
    }
  }

  const mouse = (type: string, { x, y }: Point, more: object = {}) =>
    devtools.send('Input.dispatchMouseEvent', { type, x, y, buttons: held, ...more }, screen)

  /** Without the name of the held button a move would end the drag. */
  const move = (to: Point) =>
    mouse('mouseMoved', to, { button: buttons.find((name) => held & buttonBits[name]) })

  async function pressAt(at: Point, button: Button, clickCount: number) {
    held |= buttonBits[button]
    await mouse('mousePressed', at, { button, clickCount })
  }
  async function releaseAt(at: Point, button: Button, clickCount: number) {
    held &= ~buttonBits[button]
    await mouse('mouseReleased', at, { button, clickCount })
  }

  async function strike(key: Key, held: Omit<Chord, 'code'>) {
    const { code, keyCode } = key
    const name = key.keys[held.shift ? 1 : 0]
    const typed = key.text ?? (name.length === 1 ? name : undefined)
    const text = held.meta || held.ctrl || held.alt ? undefined : typed
    const modifiers = +held.alt + 2 * +held.ctrl + 4 * +held.meta + 8 * +held.shift
    const event = { key: name, code, windowsVirtualKeyCode: keyCode, modifiers }
    const commands = editingCommands({ code, ...held })
    const type = text === undefined ? 'rawKeyDown' : 'keyDown'
    await devtools.send('Input.dispatchKeyEvent', { ...event, type, text, commands }, screen)
    await devtools.send('Input.dispatchKeyEvent', { ...event, type: 'keyUp' }, screen)
  }

  return {
    caused: (at) => under > 0 || at <= endedAt,
    movePointer: (who, to) => act(who, to, () => move(to)),
    pressButton: (who, at, button = 'left', count = 1) =>
      act(who, at, async () => {
        await move(at)
        await pressAt(at, button, count)
      }),
    releaseButton: (who, at, button = 'left', count = 1) => act(who, at, () => releaseAt(at, button, count)),
    click: (who, at, button = 'left', count = 1) =>
      act(who, at, async () => {
        await move(at)
        for (let click = 1; click <= count; click++) {
          await pressAt(at, button, click)
          await releaseAt(at, button, click)
        }
      }),
    scroll: (who, at, by) => act(who, at, () => mouse('mouseWheel', at, { deltaX: by.x, deltaY: by.y })),
    typeText: (who, text) =>
      act(who, null, async () => {
        for (const { segment } of new Intl.Segmenter().segment(text.replaceAll('\r\n', '\n'))) {
          const known = segment === '\n' ? { key: keyAt('Enter'), shift: false } : keyFor(segment)
          if (known) await strike(known.key, { ...noModifiers, shift: known.shift })
          else await devtools.send('Input.insertText', { text: segment }, screen)
        }
      }),
    pressKeys: async (who, keys) => {
      const chord = parseChord(keys)
      if (!chord) throw new Error(`“${keys}” names no key`)
      await act(who, null, () => strike(keyAt(chord.code), chord))
    },
  }
}
