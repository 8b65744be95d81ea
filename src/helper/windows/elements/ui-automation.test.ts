import { afterAll, expect, test, vi } from 'vitest'
import type { Rect } from '../system/places.ts'
import { createAutomationStandIn } from './automation-stand-in.testing.ts'
import { createUiAutomation } from './ui-automation.ts'

const [BUTTON, CHECKBOX, EDIT, GROUP, DOCUMENT] = [50000, 50002, 50004, 50026, 50030]
const [TYPE, NAME, ENABLED, PASSWORD, HAS_VALUE, VALUE, READ_ONLY, TOGGLED, OFF_SCREEN] = [
  ...[30003, 30005, 30010, 30019, 30043, 30045, 30046, 30086, 30022],
] as const

const { element, clientOf, unfreed, free } = createAutomationStandIn()
afterAll(free)

const automationOf = (window: bigint, atPoint = window) =>
  createUiAutomation(
    clientOf(() => window, atPoint),
    {
      toPixels: (point) => point,
      toPoints: ({ left, top, right, bottom }: Rect) => ({
        x: left,
        y: top,
        w: right - left,
        h: bottom - top,
      }),
    },
  )

test('reads the elements of a window, and releases everything that it was given', async () => {
  const source = automationOf(
    element({ [TYPE]: GROUP }, [
      element({ [TYPE]: BUTTON, [NAME]: 'Send 牛', [ENABLED]: false }),
      element({ [TYPE]: GROUP, [NAME]: 'Pane' }),
      element({ [TYPE]: CHECKBOX, [NAME]: 'Read', [TOGGLED]: 2, [OFF_SCREEN]: true }),
      element({ [TYPE]: EDIT, [NAME]: 'To', [HAS_VALUE]: true, [READ_ONLY]: false, [VALUE]: '' }),
      element({ [TYPE]: EDIT, [NAME]: 'Secret', [PASSWORD]: true, [HAS_VALUE]: true, [VALUE]: 'hunter2' }),
      element({ [TYPE]: DOCUMENT, [HAS_VALUE]: true, [READ_ONLY]: true, [VALUE]: 'https://jarn.test/a' }),
      element({ [TYPE]: DOCUMENT, [HAS_VALUE]: true, [READ_ONLY]: true, [VALUE]: 'Re: the plan' }),
    ]),
  )
  const [first, second] = await Promise.all([1, 1].map((window) => source.readWindow(window, 60_000)))
  const { elements, partial } = first!
  expect(partial).toBe(false)
  expect(second).toEqual(first)
  expect(elements).toMatchObject([
    { kind: { tag: 'button' }, label: 'Send 牛', enabled: false, frame: { x: 10, y: 20, w: 30, h: 40 } },
    { kind: { tag: 'checkbox' }, facts: { checked: 'mixed' }, visible: false },
    { kind: { tag: 'textfield' }, label: 'To', value: '', editable: true },
    { kind: { subrole: 'AXSecureTextField' }, secure: true, editable: true },
    { kind: { tag: 'webarea' }, facts: { url: 'https://jarn.test/a' }, editable: false },
    { kind: { tag: 'textarea' }, value: 'Re: the plan', editable: false },
  ])
  expect(JSON.stringify(elements)).not.toContain('hunter2')
  expect(unfreed()).toBe(0)
})

test('scrolls the element with a text into view, the exact text first', async () => {
  const children = ['Order again', 'Order'].map((name) => element({ [TYPE]: BUTTON, [NAME]: name }))
  const source = automationOf(element({}, children))
  expect(await source.scrollToText!(1, 'order')).toEqual({ changed: true, exact: true })
  expect(await source.scrollToText!(1, 'again')).toEqual({ changed: true, exact: false })
  await expect(source.scrollToText!(1, 'cancel')).rejects.toThrow('text-not-found')
  expect(unfreed()).toBe(0)
})

test('acts on the element at a point, unless the caller refuses it', async () => {
  const acts: string[] = []
  const field = element({ [TYPE]: EDIT, [NAME]: 'To' }, [], {
    press: () => acts.push('press'),
    setValue: (text) => acts.push(`set ${text}`),
  })
  const source = automationOf(element({}), field)
  const at = { x: 1, y: 1 }
  await source.act(at, { kind: 'press' }, () => {})
  await source.act(at, { kind: 'set-value', text: 'Milk' }, () => {})
  const refuse = ({ label }: { label: string }) => {
    throw new Error(`not ${label}`)
  }
  await expect(source.act(at, { kind: 'press' }, refuse)).rejects.toThrow('not To')
  expect(acts).toEqual(['press', 'set Milk'])
  expect(unfreed()).toBe(0)
})

test('says that a press may have happened when the program answers only after the time', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // As a button does that opens a dialog.
  const button = element({ [TYPE]: BUTTON }, [], { press: () => vi.advanceTimersByTime(5000) })
  const pressing = automationOf(button).act({ x: 1, y: 1 }, { kind: 'press' }, () => {})
  await expect(pressing)
    .rejects.toThrow('maybe-acted')
    .finally(() => vi.useRealTimers())
})
