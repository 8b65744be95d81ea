import { pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import { isPublishSurface } from '../../../safety/gate/facts/surfaces.ts'
import { isCommitEffect } from '../../../safety/gate/facts/vocabulary.ts'
import type { LoopGateDeps } from '../../../safety/gate/loop-gate.ts'
import type { Outflows } from '../../../safety/outflow/outflows.ts'

type Judge = NonNullable<LoopGateDeps['judge']>

/**
 * Where the judge can't tell what a press does, the user's own words do: an ask that wants nothing sent, booked or filled
 * in presses "Find flights" for what that finds. "Continue" alone tells nothing in an application.
 */
export const judgeByOrders =
  (judge: Judge, outflows: Outflows): Judge =>
  async (control, mode, act) => {
    const verdict = await judge(control, mode, act)
    const { label = '', role, host, app } = control
    const isNamed = isCommitEffect(pressEffect({ label, tag: role }))
    const tellsMore = !!host || /\S\s+\S/.test(label.trim())
    if (verdict?.band !== 'abstain' || isNamed || !tellsMore || isPublishSurface({ app, url_host: host }))
      return verdict
    const reading = await outflows.of(act.ask_id).readings.get()
    return reading && !reading.orders.includes('send') && !reading.orders.includes('submit')
      ? { band: 'act', choice: 'change' }
      : verdict
  }
