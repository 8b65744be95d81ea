import { isSerious, pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import { fieldKind } from '../../../safety/gate/facts/roles.ts'
import { isPublishSurface } from '../../../safety/gate/facts/surfaces.ts'
import type { LoopGateDeps } from '../../../safety/gate/loop-gate.ts'
import type { OrderReading } from '../../../safety/orders/reading.ts'
import { ordersEffect } from '../../../safety/outflow/outflow.ts'
import type { Outflows } from '../../../safety/outflow/outflows.ts'

type Judge = NonNullable<LoopGateDeps['judge']>
type Press = Parameters<Judge>[0]
type Step = Parameters<Judge>[2]

/** Whether the user's words want something that needs such a press, and rule out that it sends what was typed. */
function coversPress(
  reading: OrderReading,
  { act, role = '', host }: Press,
  { stop_before }: Pick<Step, 'stop_before'>,
): boolean {
  const { orders, sends } = reading
  const wantsChange = ordersEffect('change', reading)
  const isInTextArea = role.toLowerCase() === 'axtextarea'
  const isReturnInField = act === 'key' && fieldKind(role) === 'text' && !isInTextArea
  // "Find flights, but don't book one" still types a town and searches.
  const onlySearches = isReturnInField && stop_before === 'money' && !wantsChange
  if (stop_before && !onlySearches) return false
  // Return in a text area sends what stands there.
  if (act === 'key' && isInTextArea) return false
  if (orders.includes('send') || orders.includes('submit')) return false
  if (!host) return wantsChange
  // An ask that fills in the page in front submits it with such a press.
  if (sends.includes('here')) return false
  return wantsChange || orders.includes('public') || sends.length > 0
}

/** Where the judge can't tell what a press does, its label and the user's own words do. */
export const judgeByOrders =
  (judge: Judge, outflows: Outflows): Judge =>
  async (press, mode, step) => {
    const verdict = await judge(press, mode, step)
    const { label = '', role, host, app, plan_effect = 'change' } = press
    if (verdict?.band !== 'abstain' || isPublishSurface({ app, url_host: host })) return verdict
    const effect = pressEffect({ label, tag: role, isFilled: true })
    if (effect === 'prepare') return { band: 'act', choice: plan_effect }
    if (isSerious(effect)) return verdict
    const reading = await outflows.of(step.ask_id).readings.get()
    return reading && coversPress(reading, press, step) ? { band: 'act', choice: 'change' } : verdict
  }
