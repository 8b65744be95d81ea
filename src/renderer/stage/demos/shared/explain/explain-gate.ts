import type { Point } from '../../../../../shared/desktop/frame.ts'
import type { CanvasRect } from '../../../canvas/anchors.ts'
import { isLoopStroke, loopSurrounds } from './stroke.ts'

/**
 * Why the explanation starts: the user circled the target, or drew no loop so that Jarn draws one, or only asked, or
 * cannot use the keys.
 */
export type ExplainReason = 'user-loop' | 'jarn-loop' | 'voice' | 'no-keys'

interface GateEvents {
  explain(reason: ExplainReason): void
  /** The loop missed the target: the user should try again. */
  nudge(): void
  target?(): CanvasRect | null
}

/** Decides once when a demo goes on to its explanation. */
export function createExplainGate(on: GateEvents) {
  let started = false
  let holdOpen = false

  function start(reason: ExplainReason): void {
    if (started) return
    started = true
    on.explain(reason)
  }

  return {
    get started() {
      return started
    },
    holdStarted(): void {
      holdOpen = !started
    },
    released(stroke: readonly Point[]): void {
      if (started || !holdOpen) return
      holdOpen = false
      const target = on.target?.()
      if (!isLoopStroke(stroke)) start('jarn-loop')
      else if (!target || loopSurrounds(stroke, target)) start('user-loop')
      else on.nudge()
    },
    spoken: () => start('voice'),
    keysUnavailable: () => start('no-keys'),
  }
}
