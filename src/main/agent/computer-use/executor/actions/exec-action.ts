/*
 * Carries out the actions that are aimed by screenshot coordinates, along with typing, keys,
 * scrolling and zooming. `execAction` answers reads and the release of the button directly and
 * passes other known inputs through `bracket` to `perform`, which converts the coordinates and
 * picks the handler. Presses are inspected at their point first and judged by `pressHold` as late
 * as possible, since a passed judgement must be followed by its input. Actions that need the real
 * cursor wait for the user to be quiet and then check the target again before pressing.
 */
import type { Point } from '../../../../../platform/screen.ts'
import type { ExecActionInput, ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { numberOr, textOr } from '../../../../../shared/util/json.ts'
import { isCredentialApp } from '../../../../desktop/apps/app-classes.ts'
import { routeDragAcrossDisplays } from '../../../../desktop/input/drag-path.ts'
import type { ClickKind } from '../../../../desktop/input/pointer.ts'
import type { PointInspection } from '../../../../safety/gate/acts/inspect-point.ts'
import { smallestRowAt } from '../../../../safety/gate/acts/observation-memory.ts'
import { sameRectangle } from '../../../../surfaces/rectangles.ts'
import type { Checks } from '../checks.ts'
import type { Desktop } from '../deps.ts'
import { type Aiming, hitsSameElement, NO_CAPTURE, TARGET_MOVED } from './aim.ts'
import type { Act, Bracket } from './bracket.ts'
import type { KeyboardActions } from './keyboard.ts'
import { createPageControls, isPageRow } from './page-controls.ts'
import type { PointerRoutes } from './pointer-routes.ts'

const SCROLL_AMOUNT = 3
const SCROLL_DIRECTIONS = ['up', 'down', 'left', 'right'] as const
/**
 * Four steps make five points, both ends included.
 */
const DRAG_STEPS = 4
const CLICK_KINDS = new Map<string, ClickKind>([
  ['left_click', 'left'],
  ['right_click', 'right'],
  ['middle_click', 'middle'],
  ['double_click', 'double'],
  ['triple_click', 'triple'],
])

/** Mail programs add the number of items. */
const TRASH_RE = /^(?:trash|bin|recycle bin|deleted items)(?:\W+\d+\W*(?:items?)?)?$/i
/** Dropping something on the trash deletes it, as this button would. */
const TRASH_BUTTON = {
  cached: undefined,
  tag: 'button',
  label: 'Move to Trash',
  control: { role: 'AXButton', label: 'Move to Trash' },
}

/** The actions that press at a point of the screenshot. */
export const PIXEL_GATED_ACTIONS: readonly string[] = [
  ...CLICK_KINDS.keys(),
  'left_click_drag',
  'left_mouse_down',
]

/**
 * The parts that pixel actions and row actions have in common. Both creators take this same set.
 */
export interface Actions {
  bracket: Bracket
  aiming: Aiming
  routes: PointerRoutes
  keys: KeyboardActions
}

/** Carries out one pointer or keyboard action that was aimed with the last screenshot. */
export function createExecAction(
  desktop: Desktop,
  checks: Checks,
  { bracket, aiming, routes, keys }: Actions,
) {
  const { platform, input, perception } = desktop
  const { run, staleGate } = checks
  const pageControls = createPageControls(desktop, aiming)
  const { cursor } = routes

  // Inspects the point, then chooses between pressing a page's control through the page and
  // clicking with the pointer.
  async function click(act: Act, action: string, kind: ClickKind, point: Point, modifiers: string) {
    const target = await aiming.beforePress(point)
    if ('ok' in target) return target
    // These open a menu or paste; they do not press the control.
    const isSecondary = kind === 'right' || kind === 'middle'
    // Double and triple clicks are checked as a plain `click`; right and middle clicks keep their
    // own names.
    const held = await checks.terminalRefusal(isSecondary ? action : 'click', '', {
      label: target.label,
      front: act.front,
    })
    if (held) return held
    // The judge is handed on as a function, not as a result, so that the route can ask it right
    // before it sends the click.
    const byPointer = (judge: () => Promise<ExecActionResult | null>) =>
      routes.click(act, action, { point, kind, modifiers, target }, judge)
    // Of overlapping page rows the smallest one at the point is taken, such as a link inside a
    // larger block.
    const row = smallestRowAt(run.memory.freshRows().filter(isPageRow), point)
    // With another label under the point, the click may be meant for something that lies over the row.
    if (row?.label.includes(target.label) && kind === 'left' && !modifiers && !target.textBox)
      return pageControls.domClick(act, row, { target, point }, byPointer)
    // Clicks that do not go through the page, such as a right click or one with modifiers, still
    // must not land on an outdated page row. Without a row there is nothing to check here.
    const stale = row && (await pageControls.staleRefusal(row))
    return stale || byPointer(async () => (isSecondary ? null : aiming.pressHold(target, point)))
  }

  /** The user may have scrolled or covered the target while the action waited for the cursor. */
  const movedRefusal = async (point: Point, { hit }: PointInspection) =>
    (await hitsSameElement(checks, point, hit)) ? null : TARGET_MOVED

  // Makes sure of the source, plans a path over the displays, and judges the drag only if it
  // amounts to a click or a deletion.
  async function drag(act: Act, from: Point, to: Point): Promise<ExecActionResult> {
    // The wait for the user comes first, because an inspection made before it could be out of date
    // when it ends.
    const target = (await cursor.cursorRefusal(act)) ?? (await aiming.beforePress(from))
    if ('ok' in target) return target
    // For x from 100 to 300 this gives 100, 150, 200, 250 and 300.
    const straight = Array.from({ length: DRAG_STEPS + 1 }, (_, step) => ({
      x: from.x + ((to.x - from.x) * step) / DRAG_STEPS,
      y: from.y + ((to.y - from.y) * step) / DRAG_STEPS,
    }))
    // The path is settled before the cursor is borrowed, so a drag without a valid one leaves the
    // cursor alone.
    const displays = platform.screen.displays().map(({ bounds }) => bounds)
    const path = routeDragAcrossDisplays(straight, displays)
    if (!path) return { ok: false, error: 'invalid-drag-path' }
    // A drag that ends on the control where it began is a click on it.
    const isClick =
      !target.textBox &&
      run.memory.computerElementAt(to) === target.cached &&
      /button|link|menu/i.test(target.tag)
    return cursor.withRealCursor(act, { point: from, reason: 'drag' }, async () => {
      // Checked again because `withRealCursor` may have waited for the user or glided the cursor
      // since the inspection.
      const moved = await movedRefusal(from, target)
      if (moved) return moved
      // Reads the drop point at this moment; a label such as "Trash, 3 items" matches.
      const isDeletion = TRASH_RE.test((await checks.freshHit(to))?.label.trim() ?? '')
      // A deletion is judged as the trash button but keeps the `hit` of the source, so `pressHold`
      // still compares the dragged element. When the drag is neither a deletion nor a click,
      // `pressed` is false and no judgement takes place.
      const pressed = isDeletion ? { ...target, ...TRASH_BUTTON } : isClick && target
      const held = pressed && (await aiming.pressHold(pressed, from))
      return held || act.send({ action: 'left_click_drag' }, () => input.dragTo(from, to, path))
    })
  }

  // Leaves the button down and the cursor in place, so that later moves and `left_mouse_up`
  // continue from there. The order matters: the target is compared first, and the judgement comes
  // directly before the input.
  async function mouseDown(act: Act, point: Point): Promise<ExecActionResult> {
    const target = (await cursor.cursorRefusal(act)) ?? (await aiming.beforePress(point))
    if ('ok' in target) return target
    const press = async () =>
      (await movedRefusal(point, target)) ??
      (await aiming.pressHold(target, point)) ??
      act.send({ action: 'left_mouse_down' }, () => input.mouseDownAt(point))
    return cursor.withRealCursor(act, { point, reason: 'mouse down', stays: true }, press)
  }

  async function scroll(act: Act, request: ExecActionInput): Promise<ExecActionResult> {
    const direction = SCROLL_DIRECTIONS.find((each) => each === request.scroll_direction)
    if (!direction) return { ok: false, error: 'bad-direction' }
    // Without a coordinate the scroll routes choose the place, and finding none is reported as
    // `no-window`.
    const point = request.coordinate
      ? aiming.toDesktop(request.coordinate)
      : await routes.scroll.scrollTarget()
    if (!point) return { ok: false, error: 'no-window' }
    if ('ok' in point) return point
    // A scroll presses nothing, so a given point is checked only for a shifted layout, not with
    // `beforePress`.
    const shift = request.coordinate && (await aiming.layoutRefusal(point))
    const amount = numberOr(request.scroll_amount, SCROLL_AMOUNT)
    const [modifiers, toText] = [trimmedText(request.text), trimmedText(request.scroll_to_text, 200)]
    return shift || routes.scroll.routeForegroundScroll(act, { point, direction, amount, modifiers, toText })
  }

  async function perform(act: Act, request: ExecActionInput): Promise<ExecActionResult> {
    const { action, text = '' } = request
    if (action === 'type') return keys.type(act, text)
    if (action === 'key') return keys.key(act, text)
    if (action === 'hold_key') return keys.holdKey(act, text, Number(request.duration))
    if (action === 'scroll') return scroll(act, request)

    // The actions above may come without a coordinate, so the conversion waits until here. From
    // now on a missing or bad one refuses the action.
    const point = aiming.toDesktop(request.coordinate)
    if ('ok' in point) return point
    const kind = CLICK_KINDS.get(action)
    // For clicks, `text` carries the modifier keys to hold.
    if (kind) return click(act, action, kind, point, text.trim())
    if (action === 'left_mouse_down') return mouseDown(act, point)
    if (action === 'left_click_drag') {
      if (text.trim())
        return { ok: false, error: 'unsupported: a drag cannot hold modifier keys. Nothing was dragged.' }
      // `coordinate` is where the drag ends; its beginning has a field of its own.
      const from = aiming.toDesktop(request.start_coordinate)
      return 'ok' in from ? from : drag(act, from, point)
    }
    // Only `mouse_move` is left at this point, since `INPUTS` admits nothing else. The cursor
    // stays, because a hover ends when the pointer leaves.
    staleGate.noteMenuOrHover(point)
    const move = () => act.send({ action }, () => input.moveMouseTo(point))
    return cursor.withRealCursor(act, { point, reason: 'hover', stays: true }, move)
  }

  // Takes a new picture of a part of the display that the last screenshot showed. That display
  // must still have the same bounds, or the region would point at something else.
  async function zoom(region: readonly number[] = []): Promise<ExecActionResult> {
    const capture = run.memory.current()?.capture
    const display = platform.screen
      .displays()
      .find(({ bounds }) => capture && sameRectangle(bounds, capture.displayBounds))
    if (!capture || !display) return NO_CAPTURE
    const [left = 0, top = 0, right = 0, bottom = 0] = Array.isArray(region) ? region : []
    // Missing entries count as 0, so an absent or incomplete region fails here, as does one with
    // its corners swapped.
    if (!(right > left && bottom > top)) return { ok: false, error: 'bad-region' }
    if (isCredentialApp(await run.readFront())) return { ok: false, error: 'capture-failed' }
    const [across, down] = [capture.width, capture.height]
    // The region becomes fractions of the screenshot. With 1000 by 500 pixels, [250, 100, 750,
    // 200] gives x 0.25, y 0.2, w 0.5 and h 0.2.
    const part = { x: left / across, y: top / down, w: (right - left) / across, h: (bottom - top) / down }
    const { screenshot, width, height } = await perception.capture.captureRegionJpeg(display, part)
    return screenshot ? { ok: true, screenshot, width, height } : { ok: false, error: 'capture-failed' }
  }

  const INPUTS = [...PIXEL_GATED_ACTIONS, 'type', 'key', 'hold_key', 'scroll', 'mouse_move']

  // `dialogChecked` spares only the first dialog check in `bracket`; the rechecks during the
  // action still look for dialogs.
  async function execAction(
    given: ExecActionInput,
    { dialogChecked = false } = {},
  ): Promise<ExecActionResult> {
    const request = { ...given, text: textOr(given.text, '') }
    const { action } = request
    if (action === 'zoom') return zoom(request.region)
    if (action === 'cursor_position') return aiming.cursorPosition()
    if (action === 'left_mouse_up') {
      // No check may leave the button down.
      const released = await input.mouseUp()
      // The release does not pass through the `send` of `bracket`, which notes other inputs, so it
      // is noted here.
      checks.focus.noteAction()
      return released
    }
    if (!INPUTS.includes(action)) return { ok: false, error: 'unknown-action' }
    return bracket(request, { via: 'pixel', dialogChecked }, (act) => perform(act, request))
  }

  return { execAction, zoom }
}
