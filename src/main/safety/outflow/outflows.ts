import { setNewest } from '../../../shared/util/set-newest.ts'
import type { ReadOrders } from '../orders/reading.ts'
import { createOutflow, type Outflow } from './outflow.ts'

const KEPT = 10

export type Outflows = ReturnType<typeof createOutflows>

/** Kept by ask id, because an ask that is ending can overlap the next one. A task keeps an outflow of its own. */
export function createOutflows(readOrders: ReadOrders) {
  const outflows = new Map<string, Outflow>()

  /** `follows` is the earlier ask that this one continues. */
  function begin(askId: string, follows?: string): Outflow {
    const outflow = createOutflow({ continued: outflows.get(follows ?? ''), readOrders })
    setNewest(outflows, askId, outflow, KEPT)
    return outflow
  }

  return { begin, of: (askId: string): Outflow => outflows.get(askId) ?? begin(askId) }
}
