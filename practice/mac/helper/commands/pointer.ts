/*
 * Turns pointer commands into moves, clicks, scrolls and drags on the Mac's input. The handlers
 * parse points, buttons and modifiers first, so bad words are refused before the pointer moves.
 * Whatever presses or scrolls then goes through `aim`, which moves the pointer and checks for a
 * stop. A drag presses and releases within one command, while `mouse_down` leaves the button held
 * until a `mouse_up`.
 */
import type { Point } from '../../../../src/platform/screen.ts'
import type { InputReply } from '../../../../src/shared/desktop/helper/commands.ts'
import { type Button, type Modifiers, noModifiers } from '../../chromium/input.ts'
import { modifierNames } from '../../screen/keys.ts'
import type { MacForHelper } from '../deps.ts'
import { hitOf } from '../rows.ts'
import type { Sight } from '../sight.ts'
import { type Commands, numbersOf, pause, pointOf, Refusal } from './command.ts'
import { elementAt } from './reads.ts'

/**
 * A drag moves in steps of at most this length, with this pause after each.
 */
const DRAG_STEP_MS = 8
const DRAG_STEP_LENGTH = 12
/** One notch of a wheel. */
const NOTCH = 100
/** What callers count as one notch. */
const UNITS_A_NOTCH = 30
const MAX_CLICKS = 3

const buttons: readonly string[] = ['left', 'right', 'middle'] satisfies Button[]

/**
 * A missing word means the left button. The cast holds because other words have been refused by
 * then.
 */
export function buttonOf(word = 'left'): Button {
  if (!buttons.includes(word)) throw new Refusal('usage')
  return word as Button
}

/** Reads "cmd+shift", "cmd,shift" or "none". */
export function modifiersOf(text = 'none'): Modifiers {
  // A copy, because the loop below sets fields and `noModifiers` is shared.
  const held = { ...noModifiers }
  if (text === 'none') return held
  for (const word of text.split(/[+,]/)) {
    const name = Object.hasOwn(modifierNames, word) ? modifierNames[word] : undefined
    if (!name) throw new Refusal('usage')
    held[name] = true
  }
  return held
}

/** What the helper does with the real pointer. */
export function createPointerCommands(mac: MacForHelper, sight: Sight): Commands {
  const { input } = mac

  /** A stop during the move still prevents the press. */
  async function aim(at: Point, signal: AbortSignal) {
    await mac.aim('jarn', at)
    signal.throwIfAborted()
  }

  async function click(
    signal: AbortSignal,
    at: Point,
    button: Button,
    count: number,
    held?: Modifiers,
  ): Promise<InputReply> {
    // Read before the click, which may change or close what lies at the point.
    const { element } = elementAt(await sight.read(), at)
    await aim(at, signal)
    await input.click('jarn', at, button, count, held)
    return { ok: true, via: 'input', ...(element ? { hit: hitOf(element) } : {}) }
  }

  async function scroll(signal: AbortSignal, at: Point, by: Point, held?: Modifiers): Promise<InputReply> {
    await aim(at, signal)
    await input.scroll('jarn', at, by, held)
    return { ok: true, via: 'input' }
  }

  /** A stopped drag releases the button where it is. */
  async function drag(signal: AbortSignal, path: Point[], button: Button): Promise<InputReply> {
    // Follows the pointer through the whole drag, and is declared outside the `try` so that the
    // release below can use the last position.
    let at = path[0]!
    await aim(at, signal)
    await input.pressButton('jarn', at, button)
    try {
      for (const to of path.slice(1)) {
        const from = at
        const [dx, dy] = [to.x - from.x, to.y - from.y]
        // From (0, 0) to (30, 40) the length is 50, which makes 5 steps of (6, 8). Two equal
        // points still get one step.
        const steps = Math.max(1, Math.ceil(Math.hypot(dx, dy) / DRAG_STEP_LENGTH))
        for (let step = 1; step <= steps; step++) {
          // Each position is worked out from the start of the stretch, so rounding errors don't
          // add up.
          at = { x: from.x + (dx * step) / steps, y: from.y + (dy * step) / steps }
          await input.movePointer('jarn', at)
          await pause(DRAG_STEP_MS, signal)
        }
      }
    } finally {
      // Runs after a stop or a failed move too, as the button would otherwise stay down.
      await input.releaseButton('jarn', at, button)
    }
    return { ok: true, via: 'input' }
  }

  return {
    clickat: ({ args, signal }) => click(signal, pointOf(args), buttonOf(args[2]), 1),
    modifier_click({ args, signal }) {
      const [count] = numbersOf([args[4] ?? '1']) as [number]
      if (count < 1 || count > MAX_CLICKS) throw new Refusal('usage')
      return click(signal, pointOf(args), buttonOf(args[3]), count, modifiersOf(args[2]))
    },
    async mouse_move({ args }) {
      await mac.aim('jarn', pointOf(args))
      return { ok: true }
    },
    async mouse_down({ args, signal }) {
      const [at, button] = [pointOf(args), buttonOf(args[2])]
      await aim(at, signal)
      await input.pressButton('jarn', at, button)
      return { ok: true }
    },
    async mouse_up({ args }) {
      // With a point, the button is the third word. Without one, it is the first, and the release
      // happens where the pointer is now.
      const at = args.length > 1 ? pointOf(args) : mac.state().pointer
      await input.releaseButton('jarn', at, buttonOf(args.length > 1 ? args[2] : args[0]))
      return { ok: true }
    },
    left_click_drag({ args, signal }) {
      // The last word is the button and can't be left out. The others are pairs, and at least two
      // points are needed: "0 0 30 40 left" drags from (0, 0) to (30, 40).
      const numbers = numbersOf(args.slice(0, -1))
      if (numbers.length < 4 || numbers.length % 2) throw new Refusal('usage')
      const path: Point[] = []
      for (let at = 0; at < numbers.length; at += 2) path.push({ x: numbers[at]!, y: numbers[at + 1]! })
      return drag(signal, path, buttonOf(args.at(-1)))
    },
    /** Positive notches scroll up or to the right. */
    scrollat({ args, signal }) {
      // The input scrolls down for a positive y, hence the minus: 2 notches give y -200, or x 200
      // with "h".
      const [notches] = numbersOf([args[2]]) as [number]
      const way = args[3] === 'h' ? { x: notches * NOTCH, y: 0 } : { x: 0, y: -notches * NOTCH }
      return scroll(signal, pointOf(args), way)
    },
    /** Positive units scroll up or to the left. */
    scrollby({ args, signal }) {
      // Both signs are turned around here: 60 units down the second number give y -200, and 15
      // units in the first give x -50.
      const [dx, dy] = numbersOf(args.slice(2, 4)) as [number, number]
      const by = { x: (-dx / UNITS_A_NOTCH) * NOTCH, y: (-dy / UNITS_A_NOTCH) * NOTCH }
      return scroll(signal, pointOf(args), by, modifiersOf(args[4]))
    },
  }
}
