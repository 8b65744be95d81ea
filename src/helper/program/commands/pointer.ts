/*
 * Moves, clicks, scrolls and drags with the real pointer. The commands at the end turn arguments
 * into points, buttons and modifiers, so bad ones are refused before the pointer moves. Clicks,
 * scrolls, drags and a single press then go the same way: move to the point, check for a stop,
 * act.
 */
import type { Point } from '../../../shared/desktop/frame.ts'
import type { HelperHit, InputReply } from '../../../shared/desktop/helper/commands.ts'
import type { Button, Elements, Pointer } from '../back.ts'
import { type Modifiers, parseModifiers } from '../keys.ts'
import { type Commands, numbersOf, pause, pointOf, Refusal } from './command.ts'
import { hitOf } from './elements.ts'

const DRAG_STEP_MS = 8
/**
 * The longest step of a drag, so that an app sees the pointer travel instead of jump.
 */
const DRAG_STEP_LENGTH = 12
/** What callers count as one notch of the wheel. */
const UNITS_A_NOTCH = 30
const MAX_CLICKS = 3

const BUTTONS: readonly Button[] = ['left', 'right', 'middle']

/**
 * Only a missing word means the left button; an unknown one is refused.
 */
export function buttonOf(word = 'left'): Button {
  const button = BUTTONS.find((each) => each === word)
  if (!button) throw new Refusal('usage')
  return button
}

/**
 * Refuses what can't be parsed, since a click without its modifiers could do something else.
 */
export function modifiersOf(text = 'none'): Modifiers {
  const held = parseModifiers(text)
  if (!held) throw new Refusal('usage')
  return held
}

/** The commands that use the real pointer. */
export function createPointerCommands(pointer: Pointer, elements: Elements | undefined): Commands {
  /** A stop during the move still prevents the press. */
  async function aim(at: Point, signal: AbortSignal) {
    await pointer.move(at)
    signal.throwIfAborted()
  }

  /** A click needs no receipt, so an app that doesn't answer doesn't keep it from happening. */
  async function lookAt(at: Point): Promise<{ hit?: HelperHit }> {
    // No reader, a failed look and an empty list all give no hit, and neither does a bare window.
    const [found] = (await elements?.around(at).catch(() => [])) ?? []
    return found && found.tag !== 'window' ? { hit: hitOf(found) } : {}
  }

  async function click(
    signal: AbortSignal,
    at: Point,
    button: Button,
    count: number,
    held = modifiersOf(),
  ): Promise<InputReply> {
    // Looks before the click, which may change or remove the element.
    const receipt = await lookAt(at)
    await aim(at, signal)
    await pointer.click(at, button, count, held)
    return { ok: true, via: 'input', ...receipt }
  }

  async function scroll(signal: AbortSignal, at: Point, by: Point, held: Modifiers): Promise<InputReply> {
    await aim(at, signal)
    await pointer.scroll(at, by, held)
    return { ok: true, via: 'input' }
  }

  /** A stopped drag releases the button where it is. */
  async function drag(signal: AbortSignal, path: Point[], button: Button): Promise<InputReply> {
    // Follows each step, so the release happens at the last place the drag went to, also after a
    // stop halfway.
    let at = path[0]!
    await aim(at, signal)
    await pointer.press(at, button)
    try {
      for (const to of path.slice(1)) {
        const from = at
        const [dx, dy] = [to.x - from.x, to.y - from.y]
        // Rounds up to keep steps within the limit: 30 across and 40 down are 50 long, which gives
        // 5 steps of 6 and 8. Two equal points still get one step.
        const steps = Math.max(1, Math.ceil(Math.hypot(dx, dy) / DRAG_STEP_LENGTH))
        for (let step = 1; step <= steps; step++) {
          // Counts from the start of the stretch and not from the previous step, so rounding
          // errors don't add up.
          at = { x: from.x + (dx * step) / steps, y: from.y + (dy * step) / steps }
          await pointer.move(at, button)
          await pause(DRAG_STEP_MS, signal)
        }
      }
    } finally {
      await pointer.release(at, button)
    }
    return { ok: true, via: 'input' }
  }

  return {
    clickat: ({ args, signal }) => click(signal, pointOf(args), buttonOf(args[2]), 1),
    // Takes x, y, the modifiers, the button and the number of clicks, which is 1 if missing.
    modifier_click({ args, signal }) {
      const [count] = numbersOf([args[4] ?? '1']) as [number]
      if (count < 1 || count > MAX_CLICKS) throw new Refusal('usage')
      return click(signal, pointOf(args), buttonOf(args[3]), count, modifiersOf(args[2]))
    },
    async mouse_move({ args }) {
      await pointer.move(pointOf(args))
      return { ok: true }
    },
    // Leaves the button down; releasing it is up to a later `mouse_up`.
    async mouse_down({ args, signal }) {
      const [at, button] = [pointOf(args), buttonOf(args[2])]
      await aim(at, signal)
      await pointer.press(at, button)
      return { ok: true }
    },
    // With at most one argument, that is the button, and it is released where the pointer is.
    // "right" releases in place, while "10 20 right" releases at that point.
    async mouse_up({ args }) {
      const at = args.length > 1 ? pointOf(args) : pointer.place()
      await pointer.release(at, buttonOf(args.length > 1 ? args[2] : args[0]))
      return { ok: true }
    },
    // The last argument must be the button and the others are pairs: "0 0 30 40 left" gives two
    // points. Without the button only three numbers remain, which is refused.
    left_click_drag({ args, signal }) {
      const numbers = numbersOf(args.slice(0, -1))
      if (numbers.length < 4 || numbers.length % 2) throw new Refusal('usage')
      const path: Point[] = []
      for (let at = 0; at < numbers.length; at += 2) path.push({ x: numbers[at]!, y: numbers[at + 1]! })
      return drag(signal, path, buttonOf(args.at(-1)))
    },
    /** Positive notches scroll up or to the right. */
    scrollat({ args, signal }) {
      const [notches] = numbersOf([args[2]]) as [number]
      // The pointer's y grows downwards, so 3 notches up become -3. With "h" they stay 3, to the
      // right.
      const by = args[3] === 'h' ? { x: notches, y: 0 } : { x: 0, y: -notches }
      return scroll(signal, pointOf(args), by, modifiersOf())
    },
    /** Positive units scroll up or to the left. */
    scrollby({ args, signal }) {
      const [dx, dy] = numbersOf(args.slice(2, 4)) as [number, number]
      // Units become notches, and both signs turn: -60 and 30 give 2 to the right and -1, which is
      // one up.
      const by = { x: -dx / UNITS_A_NOTCH, y: -dy / UNITS_A_NOTCH }
      return scroll(signal, pointOf(args), by, modifiersOf(args[4]))
    },
  }
}
