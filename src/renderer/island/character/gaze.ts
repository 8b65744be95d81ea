import type { PagePoint } from '../../../shared/ipc/island.ts'

/** The eyes return to the centre when the pointer has rested this long. */
const LOOK_IDLE_MS = 1500
/** A pointer at this distance turns the eyes about 70% of the way. */
const LOOK_REACH = 60
const LOOK_EASING = 0.3
const AHEAD: PagePoint = { x: 0, y: 0 }

interface GazeDeps {
  onCursor(listener: (point: PagePoint | null) => void): () => void
  headCenter(): PagePoint | null
  look(change: { lookX: number; lookY: number; tracking: boolean }): void
}

function lookTarget(point: PagePoint, head: PagePoint): PagePoint {
  const x = point.x - head.x
  const y = point.y - head.y
  const scale = 100 / Math.hypot(x, y, LOOK_REACH)
  return { x: x * scale, y: y * scale }
}

const lookStep = (from: number, to: number) =>
  Math.abs(to - from) < 1 ? to : from + (to - from) * LOOK_EASING

/** Turns the eyes toward the pointer. Returns a function that stops that and centres them. */
export function followPointer({ onCursor, headCenter, look }: GazeDeps): () => void {
  let current = AHEAD
  let target: PagePoint | null = null
  let movedAt = 0
  let tracking = false
  let frame = 0

  function rest(): void {
    tracking = false
    look({ lookX: 0, lookY: 0, tracking })
  }

  function onFrame(): void {
    frame = 0
    const aim = target && performance.now() - movedAt <= LOOK_IDLE_MS ? target : AHEAD
    const next = { x: lookStep(current.x, aim.x), y: lookStep(current.y, aim.y) }
    const moved = next.x !== current.x || next.y !== current.y
    current = next
    if (aim === AHEAD && !moved) {
      rest()
      return
    }
    if (moved || !tracking) look({ lookX: Math.round(next.x), lookY: Math.round(next.y), tracking: true })
    tracking = true
    frame = requestAnimationFrame(onFrame)
  }

  const unsubscribe = onCursor((point) => {
    const head = headCenter()
    target = point && head && lookTarget(point, head)
    movedAt = performance.now()
    if (target || tracking) frame ||= requestAnimationFrame(onFrame)
  })
  return () => {
    unsubscribe()
    cancelAnimationFrame(frame)
    rest()
  }
}
