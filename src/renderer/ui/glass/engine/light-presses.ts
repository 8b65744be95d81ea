/*
 * Turns a press by the main pointer button, Space or Enter into a light in the glass around it.
 * The press picks one view, and its light starts at a point measured from the middle of that
 * view's host. Pointer moves then shift the light until a release, and each of these steps ends in
 * `wake`.
 */
import { on, type Release, releaseAll } from '../../kit/kernel/events.ts'
import type { GlassView } from './engine.ts'
import type { PressLight } from './press-light.ts'

export const DISABLED = ':disabled, [data-disabled], [aria-disabled="true"]'
/** What is chosen by a press inside a larger piece of glass. */
const CHOICES = '[role="option"], [role^="menuitem"], [data-glass-popup] button, [data-glass-pick]'

interface Lit {
  view: GlassView
  light: PressLight
}

/** The innermost enabled glass that reacts to a press on an element, and the choice in it that was pressed. */
function glassAround(all: Iterable<Lit>, target: EventTarget | null) {
  if (!(target instanceof Element)) return
  const choice = target.closest<HTMLElement>(CHOICES)
  // A disabled choice counts as none, so only glass that is pressable as a whole can still react
  // to it.
  const chosen = choice?.matches(DISABLED) ? null : choice
  let found: (Lit & { host: HTMLElement }) | undefined
  for (const each of all) {
    const { view } = each
    const host = view.canvas.parentElement!
    const pressed = view.isPressable ? target : chosen
    if (!pressed || !view.isVisible || !host.contains(pressed) || host.matches(DISABLED)) continue
    // Of nested hosts the inner one wins, in whatever order the views come.
    if (!found || found.host.contains(host)) found = { ...each, host }
  }
  // Glass that isn't pressable gets this far only with a `chosen`, hence the `!`.
  return found && { ...found, choice: found.view.isPressable ? undefined : chosen! }
}

const middleOf = (element: Element) => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** Lights glass where it is pressed, by pointer or key, for as long as the press lasts. */
export function lightPresses(doc: Document, all: () => Iterable<Lit>, wake: () => void): Release {
  let held: { light: PressLight; host: HTMLElement } | undefined

  const fromMiddle = (host: HTMLElement, { x, y }: { x: number; y: number }) => {
    const middle = middleOf(host)
    return { x: x - middle.x, y: y - middle.y }
  }
  function press(target: EventTarget | null, event?: PointerEvent) {
    const found = glassAround(all(), target)
    if (!found) return
    const { light, host, choice } = found
    // A key has no position, so its light starts in the middle of the choice, or at (0, 0) without
    // one.
    light.start(fromMiddle(host, event ?? middleOf(choice ?? host)), {
      isHeld: true,
      size: { width: (choice ?? host).offsetWidth, height: (choice ?? host).offsetHeight },
      isChoice: choice !== undefined,
    })
    // Only a pointer press is remembered, so moves don't drag a light that a key started.
    if (event) held = { light, host }
    wake()
  }
  function move(event: PointerEvent) {
    if (!held) return
    held.light.moveTo(fromMiddle(held.host, event))
    wake()
  }
  function release() {
    held = undefined
    // Goes through the lights of all views, because `held` doesn't know those started by keys.
    for (const { light } of all()) light.release()
    wake()
  }
  return releaseAll([
    on(doc, 'pointerdown', (event) => event.button === 0 && press(event.target, event), true),
    on(
      doc,
      'keydown',
      ({ key, repeat }) => [' ', 'Enter'].includes(key) && !repeat && press(doc.activeElement),
      true,
    ),
    on(doc, 'pointermove', move, true),
    on(doc, 'pointerup', release, true),
    on(doc, 'pointercancel', release, true),
    on(doc, 'keyup', release, true),
  ])
}
