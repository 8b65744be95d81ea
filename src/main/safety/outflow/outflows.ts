import { setNewest } from '../../../shared/util/set-newest.ts'
import { createOutflow, type Outflow } from './outflow.ts'

const KEPT = 10

export type Outflows = ReturnType<typeof createOutflows>

/** Kept by ask id, because an ask that is ending can overlap the next one. */
export function createOutflows() {
  const outflows = new Map<string, Outflow>()

  /** `follows` is the earlier ask that this one continues, whose orders still hold. */
  function begin(askId: string, follows?: string): Outflow {
    const outflow = createOutflow()
    for (const { text, page } of outflows.get(follows ?? '')?.said ?? []) outflow.heard(text, page)
    setNewest(outflows, askId, outflow, KEPT)
    return outflow
  }

  return { begin, of: (askId: string): Outflow => outflows.get(askId) ?? begin(askId) }
}
