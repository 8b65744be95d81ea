import type { Lane } from '../../../shared/desktop/helper/daemon.ts'
import { isInTurn } from '../../../shared/desktop/helper/lanes.ts'

/** Orders a daemon's work: input and heavy reads run one at a time across all callers. */
export function createTurns() {
  const last = new Map<Lane, Promise<void>>()
  return function inTurn(lane: Lane, work: () => Promise<void>): Promise<void> {
    if (!isInTurn(lane)) return work()
    const turn = (last.get(lane) ?? Promise.resolve()).then(work)
    last.set(lane, turn)
    return turn
  }
}
