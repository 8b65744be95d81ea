/*
 * Turns clicks, moves, drags and scrolls into requests for one of two senders: an `input` object
 * or the helper's command line. `perform` wraps an act as a whole, and `byRoute` picks the sender
 * inside it. Button presses also go through `holdButton`, which shares its record of a held button
 * with `cancel`, so that a stop can release it. Long acts take the stop signal before their first
 * step and check it afterwards.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { Point, Screen } from '../../../platform/screen.ts'
import {
  comboParts,
  MODIFIER_ALIASES,
  type Modifier,
  WINDOWS_KEY_TOKENS,
  win32Modifiers,
} from '../../../shared/desktop/keys.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { DRAG_TIMEOUT_MS, place } from '../helper/ax-operations.ts'
import { validDragPath } from './drag-path.ts'
import type { InputCancel } from './input-cancel.ts'
import type { InputRoutes } from './input-routes.ts'
import { type AxRunReply, refused } from './run-reply.ts'

const WHEEL_CLICKS_MAX = 30
const UNITS_A_CLICK = 30
const AX_SCROLL_NOTCHES = 3
/**
 * With 12 ms after each step, a glide lasts at least 26 × 12 = 312 ms.
 */
const GLIDE_STEPS = 26
const GLIDE_STEP_MS = 12

export type ClickKind = 'left' | 'right' | 'middle' | 'double' | 'triple'
export type ScrollDirection = 'up' | 'down' | 'left' | 'right'

const CLICKS = {
  left: { button: 'left', count: 1 },
  right: { button: 'right', count: 1 },
  middle: { button: 'middle', count: 1 },
  double: { button: 'left', count: 2 },
  triple: { button: 'left', count: 3 },
} as const satisfies Record<ClickKind, object>

/** Which way the wheel turns, in units to the left and up. */
const WAYS = { up: [0, 1], down: [0, -1], left: [1, 0], right: [-1, 0] } as const

/**
 * Rounds to whole clicks from 1 to 30. Zero and NaN become 1 through the `||`, a negative amount
 * such as -5 is raised to 1, and 45 is cut to 30. The direction is given separately, so the sign
 * carries no meaning.
 */
export function wheelClicks(amount: number): number {
  return clamp(Math.round(amount) || 1, 1, WHEEL_CLICKS_MAX)
}

/** Parses the modifiers of a text such as "cmd+shift", each once. Other words are ignored. */
function resolveClickModifierNames(text: string): Modifier[] {
  // "Option+command+what+ctrl+cmd" gives alt, cmd and ctrl: the unknown word maps to an empty
  // list, and the set drops the second cmd.
  return [...new Set(comboParts(text).flatMap((word) => MODIFIER_ALIASES.get(word) ?? []))]
}

interface PointerDeps {
  os: Pick<OperatingSystem, 'name'>
  screen: Pick<Screen, 'pointer'>
  cancel: InputCancel
  routes: InputRoutes
}

/** Moves the user's own pointer and presses its buttons. */
export function createPointer({ os, screen, cancel, routes }: PointerDeps) {
  const { perform, byRoute, runAx } = routes
  // For acts of a single request. Acts with more steps call `perform` themselves and use `byRoute`
  // inside it.
  const act: typeof byRoute = (failure, ...senders) => perform(failure, () => byRoute(failure, ...senders))

  /** Presses the button, and releases it again if that fails or a stop arrived meanwhile. */
  async function holdButton(press: () => Promise<AxRunReply>): Promise<AxRunReply> {
    // Taken before the press, because a stop that is rearmed meanwhile would not show on a signal
    // fetched later.
    const signal = cancel.inputSignal()
    // Tracked before the outcome is known, so that a stop during the press already releases the
    // button.
    cancel.trackMouseButton(true)
    const reply = await press()
    if (!reply.ok || signal.aborted) {
      // Tracked once more, so that the release also covers a press that landed after the stop's
      // own release. A failed press counts too, since the button may be down all the same.
      cancel.trackMouseButton(true)
      // Not awaited: the caller gets the reply without waiting for the release. After a success
      // the button stays tracked, and the caller decides when that ends.
      void cancel.releaseTrackedInputsBestEffort()
    }
    return reply
  }

  async function clickAtWithMods(point: Point, kind: ClickKind, mods = ''): Promise<AxRunReply> {
    // Refused before anything is sent. The words are checked as typed, because the parsed
    // modifiers no longer tell which word was used.
    if (os.name === 'win32' && comboParts(mods).some((word) => WINDOWS_KEY_TOKENS.has(word)))
      return refused('combo-blocked')
    const { button, count } = CLICKS[kind]
    const held = resolveClickModifierNames(mods)
    return act(
      'click-failed',
      (input) => input.click(point, button, count, held),
      () => {
        // `clickat` has no place for modifiers or a count, so it serves plain single clicks.
        // Others use `modifier_click`, where "none" fills the place of the names: a double click
        // is `modifier_click 10 21 none left 2`.
        if (held.length === 0 && count === 1) return runAx(['clickat', ...place(point), button])
        const names = win32Modifiers(held).join('+') || 'none'
        return runAx(['modifier_click', ...place(point), names, button, String(count)])
      },
    )
  }

  // Also called for each step of a glide, inside the glide's own `perform`, so `perform` has to
  // allow nesting.
  const moveMouseTo = (point: Point): Promise<AxRunReply> =>
    act(
      'move-failed',
      (input) => input.move(point),
      () => runAx(['mouse_move', ...place(point)]),
    )

  function axScrollAt(point: Point, direction: ScrollDirection, amount?: number): Promise<AxRunReply> {
    // A missing or non-finite amount means 3 notches. The sign is dropped, so -4 scrolls by 4.
    const notches = Number.isFinite(amount) ? wheelClicks(Math.abs(amount!)) : AX_SCROLL_NOTCHES
    // Right is positive here, whereas in `WAYS` left is. Scrolling left by 30 sends `-30 h`.
    const signed = direction === 'up' || direction === 'right' ? notches : -notches
    const across = direction === 'left' || direction === 'right' ? ['h'] : []
    return runAx(['scrollat', ...place(point), String(signed), ...across])
  }

  return {
    clickAt: (point: Point) => clickAtWithMods(point, 'left'),
    clickAtWithMods,
    moveMouseTo,
    axScrollAt,

    /** Eases the pointer to the point, so that the user can follow it. */
    glideMouseTo: (point: Point): Promise<AxRunReply> =>
      perform('glide-failed', async () => {
        const signal = cancel.inputSignal()
        const from = screen.pointer()
        // Starts at 1, as step 0 would be where the pointer already is, and ends at a part of 1,
        // which lands exactly on the point.
        for (let step = 1; step <= GLIDE_STEPS; step++) {
          const part = step / GLIDE_STEPS
          // Slow at both ends and fastest in the middle: a part of 1/4 gives about 0.16, 1/2 gives
          // 0.5 and 3/4 gives about 0.84.
          const eased = part * part * (3 - 2 * part)
          const moved = await moveMouseTo({
            x: Math.round(from.x + (point.x - from.x) * eased),
            y: Math.round(from.y + (point.y - from.y) * eased),
          })
          if (!moved.ok) return moved
          await cancel.sleep(GLIDE_STEP_MS)
          // Checked after the pause, so a stop during the last one also reports 'aborted',
          // although the pointer has arrived.
          if (signal.aborted) return refused('aborted')
        }
        return { ok: true }
      }),

    async dragTo(from: Point, to: Point, path?: readonly Point[]): Promise<AxRunReply> {
      const straight = [0, 1 / 4, 1 / 2, 3 / 4, 1].map((part) => ({
        x: from.x + (to.x - from.x) * part,
        y: from.y + (to.y - from.y) * part,
      }))
      // A given path replaces `from` and `to` entirely. Otherwise five evenly spaced points are
      // used: from 0,0 to 40,80 they are 0,0, 10,20, 20,40, 30,60 and 40,80.
      const points = path ?? straight
      if (!validDragPath(points)) return refused('invalid-drag-path')
      return perform('drag-failed', async () => {
        const reply = await holdButton(() =>
          byRoute(
            'drag-failed',
            (input) => input.drag(points, 'left'),
            () => runAx(['left_click_drag', ...points.flatMap(place), 'left'], DRAG_TIMEOUT_MS),
          ),
        )
        // A completed drag has let go of the button itself. After a failure the tracking is left
        // to `holdButton`.
        if (reply.ok) cancel.trackMouseButton(false)
        return reply
      })
    },

    /** The button stays down until `mouseUp` or a stop. */
    mouseDownAt: (point: Point): Promise<AxRunReply> =>
      perform('mouse-down-failed', async () => {
        const signal = cancel.inputSignal()
        const reply = await holdButton(() =>
          byRoute(
            'mouse-down-failed',
            (input) => input.mouseDown(point, 'left'),
            () => runAx(['mouse_down', ...place(point), 'left']),
          ),
        )
        // `holdButton` returns the press's own reply even if it released the button after a stop.
        // A success would make the caller believe that the button is still held.
        return signal.aborted ? refused('aborted') : reply
      }),

    async mouseUp(point?: Point): Promise<AxRunReply> {
      const reply = await act(
        'mouse-up-failed',
        (input) => input.mouseUp(point, 'left'),
        () => runAx(['mouse_up', ...(point ? place(point) : []), 'left']),
      )
      // After a failed release the button stays tracked, so that a later stop still lets go of it.
      if (reply.ok) cancel.trackMouseButton(false)
      return reply
    },

    scrollAtWithMods(
      point: Point,
      direction: ScrollDirection,
      amount: number,
      mods = '',
    ): Promise<AxRunReply> {
      const clicks = wheelClicks(amount)
      const held = resolveClickModifierNames(mods)
      return perform('scroll-failed', async () => {
        // The own-property check rejects unknown words as well as inherited names such as
        // "toString", which a plain lookup would find.
        const way = Object.hasOwn(WAYS, direction) ? WAYS[direction] : undefined
        if (!way) return refused('bad-direction')
        // Left by 45 is 30 clicks, so [1, 0] becomes 900 and 0. Down by 1 becomes 0 and -30.
        const [dx, dy] = way.map((part) => part * clicks * UNITS_A_CLICK) as [number, number]
        return byRoute(
          'scroll-failed',
          (input) => input.scroll(point, dx, dy, held),
          // Windows' helper turns the wheel without modifiers only.
          held.length === 0 ? () => axScrollAt(point, direction, clicks) : undefined,
        )
      })
    },
  }
}
