import type { Point } from '../../../../platform/screen.ts'

const CURSOR_REST_MS = 300

export interface PointerMove {
  /** When it began. */
  at: number
  from: Point
  to: Point
}

/** Joins samples of the pointer's position to moves. A move ends when the pointer has rested. */
export function createPointerMoves(start: Point | undefined, onMove: (move: PointerMove) => void) {
  let last = start
  let move: (PointerMove & { latest: number }) | undefined

  function finish(): void {
    if (!move) return
    const { latest, ...done } = move
    move = undefined
    onMove(done)
  }

  return {
    sample(point: Point, at: number): void {
      const before = last ?? point
      last = point
      if (Math.abs(point.x - before.x) >= 1 || Math.abs(point.y - before.y) >= 1)
        move = { at, from: before, ...move, to: point, latest: at }
      else if (move && at - move.latest >= CURSOR_REST_MS) finish()
    },
    finish,
  }
}
