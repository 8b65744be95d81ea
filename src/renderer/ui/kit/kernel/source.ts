import { on } from './events.ts'
import { perDocument } from './per-document.ts'

/** Where an interaction came from. "virtual" is a press that assistive technology made. */
export type Source = 'keyboard' | 'mouse' | 'touch' | 'pen' | 'virtual' | 'programmatic' | 'agent'
type PointerSource = 'mouse' | 'touch' | 'pen' | 'virtual'

const MODIFIERS = new Set(['Alt', 'AltGraph', 'Control', 'Fn', 'Meta', 'Shift'])
/** Reasons of changes that code makes, whatever event is running. */
const PROGRAMMATIC_REASONS = new Set(['reset', 'restore'])

/** The user's last input in a document, and the source of the change whose callbacks are running. */
const tracking = perDocument((doc) => {
  const state = {
    modality: undefined as 'keyboard' | 'pointer' | undefined,
    lastPointer: 'mouse' as PointerSource,
    cause: undefined as Source | undefined,
  }
  let pointerPressed = false

  const noteKey = ({ key }: KeyboardEvent) => {
    if (!MODIFIERS.has(key)) state.modality = 'keyboard'
  }
  on(doc, 'keydown', noteKey, true)
  on(doc, 'keyup', noteKey, true)
  on(
    doc,
    'pointerdown',
    (event) => {
      state.modality = 'pointer'
      state.lastPointer = pointerSource(event)
      pointerPressed = true
      setTimeout(() => {
        pointerPressed = false
      })
    },
    true,
  )
  on(
    doc,
    'touchstart',
    () => {
      state.modality = 'pointer'
      // The browser also sends this after a pointer press, which may have been a pen's.
      if (!pointerPressed) state.lastPointer = 'touch'
    },
    { capture: true, passive: true },
  )
  return state
})

export function isSyntheticPointer({ type, pointerType, width, height, pressure, detail }: PointerEvent) {
  if (type === 'pointermove' || pressure !== 0) return false
  return (
    (width === 0 && height === 0) || (pointerType === 'mouse' && width === 1 && height === 1 && detail === 0)
  )
}

function pointerSource(event: PointerEvent): PointerSource {
  if (isSyntheticPointer(event)) return 'virtual'
  return event.pointerType === 'touch' || event.pointerType === 'pen' ? event.pointerType : 'mouse'
}

function currentSource(): Source {
  const { modality, lastPointer } = tracking()
  if (modality === 'pointer') return lastPointer
  return modality ?? 'programmatic'
}

/** A click has a pointer type only when a pointer made it. */
function clickSource({ pointerType }: Partial<PointerEvent>): Source {
  const { modality, lastPointer } = tracking()
  if (pointerType) return lastPointer
  return modality === 'keyboard' ? 'keyboard' : 'virtual'
}

export function sourceOf(event?: Event): Source {
  if (!event) return currentSource()
  if (!event.isTrusted) return 'programmatic'
  if (event.type.startsWith('key')) return 'keyboard'
  if (event.type.startsWith('touch')) return 'touch'
  if (event.type === 'click') return clickSource(event as PointerEvent)
  if (event instanceof PointerEvent && event.pointerType) return pointerSource(event)
  if (event instanceof MouseEvent) return tracking().lastPointer
  return currentSource()
}

/** The source of a change. Code that runs inside another change's callback inherits that change's source. */
export function changeSource(reason: string, event?: Event): Source {
  const { cause } = tracking()
  if (cause === 'agent') return 'agent'
  if (PROGRAMMATIC_REASONS.has(reason)) return 'programmatic'
  const source = event ? sourceOf(event) : 'programmatic'
  return source === 'programmatic' ? (cause ?? source) : source
}

/** Begins to follow the user's input, so that the source of the first change is known. */
export const trackSources = () => void tracking()

export function withSource<T>(source: Source, run: () => T): T {
  const state = tracking()
  const outer = state.cause
  state.cause = source
  try {
    return run()
  } finally {
    state.cause = outer
  }
}
