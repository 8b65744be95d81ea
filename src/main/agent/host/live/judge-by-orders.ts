import { onlyWordsOf } from '../../../../shared/safety/press/label-words.ts'
import { isSerious, pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import { books, mayEndForm, signsUp, turnsPage } from '../../../safety/gate/facts/form-buttons.ts'
import { fieldKind } from '../../../safety/gate/facts/roles.ts'
import { isPublishSurface } from '../../../safety/gate/facts/surfaces.ts'
import type { LoopGateDeps } from '../../../safety/gate/loop-gate.ts'
import type { OrderReading } from '../../../safety/orders/reading.ts'
import { meansPlace } from '../../../safety/outflow/ordered-places.ts'
import { ordersEffect } from '../../../safety/outflow/outflow.ts'
import type { Outflows } from '../../../safety/outflow/outflows.ts'

type Judge = NonNullable<LoopGateDeps['judge']>
type Press = Parameters<Judge>[0]
type Step = Parameters<Judge>[2]

const ONLY_AGREES = onlyWordsOf('confirm')

const ordersSend = (reading: OrderReading) => ordersEffect('send', reading)

/**
 * Return in a text area ends a line where the words have a document written: in an app, or on a site that they mean.
 * Elsewhere it may send what stands there.
 */
const writesDocument = (reading: OrderReading, { key = '', host }: Press) =>
  !key.includes('+') &&
  ordersEffect('change', reading) &&
  !reading.sends.some((word) => word === 'message' || word === 'post') &&
  (!host || reading.sends.some((word) => meansPlace(word === 'here' ? 'document' : word, `https://${host}`)))

/** Whether the user's words want something that needs such a press, and rule out that it sends what was typed. */
function coversPress(
  reading: OrderReading,
  press: Press,
  { stop_before }: Pick<Step, 'stop_before'>,
): boolean {
  const { act, role = '', label = '', host } = press
  const { orders, sends } = reading
  const wantsChange = ordersEffect('change', reading)
  const isInTextArea = role.toLowerCase() === 'axtextarea'
  const isReturnInField = act === 'key' && fieldKind({ role }) === 'text' && !isInTextArea
  // "Find flights, but don't book one" still types a town and searches.
  const onlySearches = isReturnInField && stop_before === 'money' && !wantsChange
  if (stop_before && !onlySearches) return false
  if (ordersSend(reading)) return false
  if (act === 'key' && isInTextArea) return writesDocument(reading, press)
  if (!host) return wantsChange
  // An ask that fills in the page in front submits it with such a press, unless that only saves a change.
  if (sends.includes('here')) return wantsChange && /^save\b/i.test(label)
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
    if (effect === 'prepare' || effect === 'find') return { band: 'act', choice: plan_effect }
    if (isSerious(effect)) return verdict
    const reading = await outflows.of(step.ask_id).readings.get()
    if (!reading) return verdict
    const free = { band: 'act', choice: 'change' }
    if (step.stop_before !== 'money' || press.act !== 'click')
      return coversPress(reading, press, step) ? free : verdict
    // "Find hotels, but don't book one" and "Register me, but stop before paying" need presses that may not pay.
    const mayGoOn = turnsPage(label) || signsUp(label)
    const onlyLooksUp = !ordersEffect('change', reading) && coversPress(reading, press, {})
    // Whoever books a room needs it to get to the form.
    if (onlyLooksUp && books(label)) return { band: 'confirm', choice: 'money' }
    if (!mayGoOn && (mayEndForm(label) || ONLY_AGREES.test(label))) return verdict
    return !mayGoOn && onlyLooksUp ? free : { ...verdict, undeclared: 'send' }
  }
