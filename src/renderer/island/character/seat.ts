/*
 * Connects the tracker to the page. DOM changes, resizes, scrolling and starting animations poke
 * the tracker, which measures the current slot and hands back a box that is written to the layer
 * as a transform. While things move, the tracker measures again on its own frames. Measuring also
 * reports the seat, the face and any reaction, so listeners hear of a new slot before the layer is
 * painted there.
 */
import type { PagePoint } from '../../../shared/ipc/island.ts'
import { isReaction, type Reaction } from '../../shared/character/messages.ts'
import { findJarnSlot, layerTransform, measureSlot } from './placement.ts'
import { CharacterTracker } from './tracker.ts'

const HIDDEN_CLASS = 'notch-jarn-layer--hidden'
/**
 * The layer lies inside the observed pill. Its own `class` and `style` must stay off this list, or
 * each paint would poke the tracker again.
 */
const WATCHED_ATTRIBUTES = [
  'data-jarn-expression',
  'data-jarn-reaction',
  'data-mode',
  'data-presence',
  'hidden',
]

export interface SeatListeners {
  /** `expression` is the slot's own face, if it has one. */
  onSeat(seated: boolean, expression: number | undefined): void
  onReaction(reaction: Reaction): void
}

/** Keeps the character's layer on the slot that the pill's current view offers. */
export function seatCharacter(pill: HTMLElement, layer: HTMLElement, { onSeat, onReaction }: SeatListeners) {
  const stop = new AbortController()
  let slot: HTMLElement | undefined
  let reaction: string | undefined

  function measure() {
    const next = findJarnSlot(pill)
    const { jarnExpression, jarnReaction } = next?.dataset ?? {}
    const moved = next !== slot
    // A slot's reaction plays when the slot is new or the reaction's name changes, not on each
    // frame. It replaces the hop. Without one, a hop needs both an old and a new slot, so
    // appearing and vanishing are silent. The old values must be compared before they are
    // overwritten below.
    if (isReaction(jarnReaction) && (moved || jarnReaction !== reaction)) onReaction(jarnReaction)
    else if (moved && slot && next) onReaction('hop')
    slot = next
    reaction = jarnReaction
    // The attribute is a string, so "0" is truthy and passes as face 0, while a slot without the
    // attribute gives undefined.
    onSeat(slot !== undefined, jarnExpression ? Number(jarnExpression) : undefined)
    return slot ? measureSlot(pill, slot) : null
  }

  const tracker = new CharacterTracker({
    measure,
    show(measurement, box) {
      layer.classList.remove(HIDDEN_CLASS)
      layer.style.transform = layerTransform(measurement, box)
    },
    hide: () => layer.classList.add(HIDDEN_CLASS),
    now: () => performance.now(),
    raf: (callback) => requestAnimationFrame(callback),
    caf: (id) => cancelAnimationFrame(id),
  })
  const poke = () => tracker.poke()

  const changes = new MutationObserver(poke)
  changes.observe(pill, { subtree: true, childList: true, attributeFilter: WATCHED_ATTRIBUTES })
  // Scroll events from inner elements don't bubble. Capturing lets the pill notice them.
  const options = { capture: true, signal: stop.signal }
  for (const type of ['transitionrun', 'animationstart', 'scroll']) pill.addEventListener(type, poke, options)
  const sizes = new ResizeObserver(poke)
  sizes.observe(pill)
  // The tracker doesn't call `hide` for a character that was never shown, so a pill that starts
  // without a slot needs the class set here.
  layer.classList.add(HIDDEN_CLASS)
  poke()

  return {
    headCenter(): PagePoint | null {
      // Measures the slot, not the drawn head, so during a flight this is already the destination.
      const at = slot?.getBoundingClientRect()
      return at ? { x: at.x + at.width / 2, y: at.y + at.height / 2 } : null
    },
    dispose(): void {
      stop.abort()
      changes.disconnect()
      sizes.disconnect()
      tracker.dispose()
    },
  }
}
