/*
 * Tests that wrapped handlers keep their own record of clicks and executed actions while they
 * overlap, and that errors in the describing hooks stay out of the caller's way.
 */
import { expect, test, vi } from 'vitest'
import { noteActionExecuted, noteClickReceipt, withActionScope } from './action-scope.ts'

const receiptOf = (label: string) => ({ role: 'axbutton', label })

test('reports each concurrent call’s own click', async () => {
  const settled = vi.fn()
  const wrap = withActionScope('axAction', settled, (scope, input) => {
    scope.target = receiptOf(`${input}?`)
  })
  const press = wrap(async (_event, input) => {
    // Gives up the turn so that all three calls are under way before the first notes its click.
    // One shared scope would mix their receipts.
    await Promise.resolve()
    noteClickReceipt(receiptOf(String(input)))
    noteActionExecuted()
    return input === 'list' ? ['done'] : { ok: true }
  })
  const results = await Promise.all(['Save', 'Send', 'list'].map((input) => press({}, input)))
  expect(results).toEqual([
    { ok: true, receipt: receiptOf('Save') },
    { ok: true, receipt: receiptOf('Send') },
    ['done'],
  ])
  // The hook gets the handler's own result; the receipt is added only to what the caller receives.
  expect(settled.mock.calls[0]).toEqual([
    { channel: 'axAction', executed: 1, target: receiptOf('Save?'), receipt: receiptOf('Save') },
    'Save',
    { ok: true },
  ])
})

test('ignores a failing hook, and does not report a failing handler', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const fail = vi.fn(() => {
    throw new Error('no luck')
  })
  const wrap = withActionScope('execAction', fail, fail)
  expect(await wrap(() => 'done')({}, {})).toBe('done')
  expect(fail).toHaveBeenCalledTimes(2)
  await expect(wrap(() => Promise.reject(new Error('broken')))({}, {})).rejects.toThrow('broken')
  // One more call, not two: begin ran, but the rejection skipped settled.
  expect(fail).toHaveBeenCalledTimes(3)
})
