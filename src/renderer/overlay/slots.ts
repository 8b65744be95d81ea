/*
 * Turns the bridge's events into changes of one state object. Each change is passed on as an
 * updater function, so it builds on the latest slots and not on a captured copy. Elements that
 * fade go in two steps: they are first marked as fading, and a timer removes them after the fade.
 * The function that fillSlots returns ends the subscriptions and the pending timers together.
 */
import type { createJarnOverlay } from '../../preload/jarn-overlay.ts'
import type { Point } from '../../shared/desktop/frame.ts'
import type {
  AgentCursor,
  ExitFlightPayload,
  OverlayRing,
  SettingsPointerTarget,
} from '../../shared/ipc/overlay.ts'
import { type AnnotationScene, EMPTY_SCENE } from '../../shared/overlay/scene/types.ts'
import { reduceWinterSnowState, type SnowState } from '../../shared/overlay/snow/state.ts'
import type { CoachStepCard } from '../../shared/overlay/step-card.ts'

/** A little longer than the fades in the style sheet. */
const FADE_MS = 400

export type OverlayBridge = ReturnType<typeof createJarnOverlay>

interface Fadable<Value> {
  value: Value
  fading: boolean
}

/** What the page draws: one slot for each kind of element. */
export interface Slots {
  ring: Fadable<OverlayRing> | null
  rings: Fadable<OverlayRing & { id: number }>[]
  trail: Fadable<Point[]> | null
  pointer: SettingsPointerTarget | null
  scene: AnnotationScene
  card: CoachStepCard | null
  cursor: AgentCursor | null
  snow: SnowState | null
  flight: ExitFlightPayload | null
}

export const EMPTY_SLOTS: Slots = {
  ring: null,
  rings: [],
  trail: null,
  pointer: null,
  scene: EMPTY_SCENE,
  card: null,
  cursor: null,
  snow: null,
  flight: null,
}

/** Routes the main process's events to the slots. Returns an unsubscribe function. */
export function fillSlots(
  bridge: OverlayBridge,
  update: (change: (slots: Slots) => Slots) => void,
): () => void {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const change = <Name extends keyof Slots>(name: Name, next: (current: Slots[Name]) => Slots[Name]) =>
    update((slots) => ({ ...slots, [name]: next(slots[name]) }))
  const set =
    <Name extends keyof Slots>(name: Name) =>
    (value: Slots[Name]) =>
      change(name, () => value)

  // Each key has at most one timer, so a repeated fade starts the wait again. Showing an element
  // anew does not stop its timer, which is why remove must check that the element is still fading.
  function afterFade(key: string, remove: () => void): void {
    clearTimeout(timers.get(key))
    timers.set(
      key,
      setTimeout(() => timers.delete(key) && remove(), FADE_MS),
    )
  }

  // An empty slot stays null. If a new ring arrives 200 ms into the fade, its fading is false when
  // the timer fires at 400 ms, so it stays.
  function fadeOut(name: 'ring' | 'trail'): void {
    change(name, (current) => current && { ...current, fading: true })
    afterFade(name, () => change(name, (current) => (current?.fading ? null : current)))
  }

  // The ids of the last list, kept outside the state so that timers can be started without side
  // effects inside an updater.
  let listed: number[] = []
  function showRings(rings: Slots['rings'][number]['value'][]): void {
    const ids = rings.map(({ id }) => id)
    for (const id of listed.filter((each) => !ids.includes(each)))
      afterFade(`hl-${id}`, () =>
        change('rings', (all) => all.filter(({ value, fading }) => !fading || value.id !== id)),
      )
    listed = ids
    // With 1 and 2 shown, a list of 2 and 3 gives 1 as fading, then 2 and 3. The current rings
    // come last, so Overlay's rings.at(-1) finds one of them while there are any.
    change('rings', (current) => [
      ...current.filter(({ value }) => !ids.includes(value.id)).map(({ value }) => ({ value, fading: true })),
      ...rings.map((value) => ({ value, fading: false })),
    ])
  }

  const stops = [
    bridge.onRing((value) => set('ring')({ value, fading: false })),
    bridge.onRingFade(() => fadeOut('ring')),
    bridge.onRingHide(() => set('ring')(null)),
    bridge.onRings(showRings),
    bridge.onSwirlTrail((value) => (value ? set('trail')({ value, fading: false }) : fadeOut('trail'))),
    bridge.onSettingsPointer(set('pointer')),
    bridge.onSettingsPointerHide(() => set('pointer')(null)),
    bridge.onCoachStep(set('card')),
    bridge.onScene(set('scene')),
    bridge.onAgentCursor(set('cursor')),
    bridge.onSnow((payload) => change('snow', (current) => reduceWinterSnowState(current, payload))),
    bridge.onExitFlight(set('flight')),
  ]
  return () => {
    for (const stop of stops) stop()
    for (const timer of timers.values()) clearTimeout(timer)
  }
}
