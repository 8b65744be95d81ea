import { afterAll, expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { meantFor } from '../../program/meant-element.ts'
import type { Rect } from '../system/places.ts'
import { createAutomationStandIn } from './automation-stand-in.testing.ts'
import type { ChooseSeen } from './element.ts'
import { createElements } from './elements.ts'
import { createUiAutomation } from './ui-automation.ts'

const [BUTTON, CHECKBOX, EDIT, LINK, TEXT] = [50000, 50002, 50004, 50005, 50020]
const [GROUP, DOCUMENT] = [50026, 50030]
const [TYPE, NAME, ENABLED, PASSWORD, HAS_VALUE, VALUE, READ_ONLY, TOGGLED, OFF_SCREEN] = [
  ...[30003, 30005, 30010, 30019, 30043, 30045, 30046, 30086, 30022],
] as const

const { element, clientOf, unfreed, free } = createAutomationStandIn()
afterAll(free)

/**
 * Without `atPoint` the element at any point is the window's own.
 */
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
  // Of the eight children seven get a row: the "Pane" group has neither a known kind nor
  // scrolling. The two documents differ only in their value, of which just the first looks like an
  // address.
  const source = automationOf(
    element({ [TYPE]: GROUP }, [
      element({ [TYPE]: BUTTON, [NAME]: 'Send 牛', [ENABLED]: false }),
      element({ [TYPE]: GROUP, [NAME]: 'Pane' }),
      element({ [TYPE]: BUTTON, [NAME]: 'I am coming', [TOGGLED]: 1 }),
      element({ [TYPE]: CHECKBOX, [NAME]: 'Read', [TOGGLED]: 2, [OFF_SCREEN]: true }),
      element({ [TYPE]: EDIT, [NAME]: 'To', [HAS_VALUE]: true, [READ_ONLY]: false, [VALUE]: '' }),
      element({ [TYPE]: EDIT, [NAME]: 'Secret', [PASSWORD]: true, [HAS_VALUE]: true, [VALUE]: 'hunter2' }),
      element({ [TYPE]: DOCUMENT, [HAS_VALUE]: true, [READ_ONLY]: true, [VALUE]: 'https://jarn.test/a' }),
      element({ [TYPE]: DOCUMENT, [HAS_VALUE]: true, [READ_ONLY]: true, [VALUE]: 'Re: the plan' }),
    ]),
  )
  // Both calls ask for the same window at once, so the second joins the reading of the first and
  // gets the same elements.
  const [first, second] = await Promise.all([1, 1].map((window) => source.readWindow(window, 60_000)))
  const { elements, partial } = first!
  expect(partial).toBe(false)
  expect(second).toEqual(first)
  expect(elements).toMatchObject([
    { kind: { tag: 'button' }, label: 'Send 牛', enabled: false, frame: { x: 10, y: 20, w: 30, h: 40 } },
    { kind: { tag: 'button' }, facts: { checked: true } },
    { kind: { tag: 'checkbox' }, facts: { checked: 'mixed' }, visible: false },
    { kind: { tag: 'textfield' }, label: 'To', value: '', editable: true },
    { kind: { subrole: 'AXSecureTextField' }, secure: true, editable: true },
    { kind: { tag: 'webarea' }, facts: { url: 'https://jarn.test/a' }, editable: false },
    { kind: { tag: 'textarea' }, value: 'Re: the plan', editable: false },
  ])
  // Looks through the whole result, so that the password can't hide in another field.
  expect(JSON.stringify(elements)).not.toContain('hunter2')
  expect(unfreed()).toBe(0)
})

test('scrolls the element with a text into view, the exact text first', async () => {
  const children = ['Order again', 'Order'].map((name) => element({ [TYPE]: BUTTON, [NAME]: name }))
  const source = automationOf(element({}, children))
  // "Order" wins although "Order again" comes first in the window; the case of the letters doesn't
  // matter.
  expect(await source.scrollToText!(1, { text: 'order' })).toEqual({ changed: true, exact: true })
  expect(await source.scrollToText!(1, { text: 'again' })).toEqual({ changed: true, exact: false })
  expect(await source.scrollToText!(1, { text: 'order', kinds: ['button'] })).toMatchObject({ exact: true })
  // The last one is refused although "Order again" is a button that contains the text: once kinds
  // are given, only the whole text counts.
  for (const wanted of [
    { text: 'cancel' },
    { text: 'order', kinds: ['link'] },
    { text: 'again', kinds: ['button'] },
  ])
    await expect(source.scrollToText!(1, wanted)).rejects.toThrow('text-not-found')
  expect(unfreed()).toBe(0)
})

test('acts on the element at a point that the caller chooses, or on none', async () => {
  const acts: string[] = []
  const field = element({ [TYPE]: EDIT, [NAME]: 'To' }, [], {
    press: () => acts.push('press'),
    setValue: (text) => acts.push(`set ${text}`),
  })
  // The window is empty, as `act` looks only at the point.
  const source = automationOf(element({}), field)
  const at = { x: 1, y: 1 }
  await source.act(at, { kind: 'press' }, ([first]) => first!)
  await source.act(at, { kind: 'set-value', text: 'Milk' }, ([first]) => first!)
  const refuse: ChooseSeen = ([first]) => {
    throw new Error(`not ${first!.label}`)
  }
  // What `choose` throws reaches the caller unchanged, and the list of acts below stays at two.
  await expect(source.act(at, { kind: 'press' }, refuse)).rejects.toThrow('not To')
  expect(acts).toEqual(['press', 'set Milk'])
  expect(unfreed()).toBe(0)
})

test('presses the link around the text at a point', async () => {
  const press = vi.fn()
  // The pointer is over the text, but only the link around it can be pressed. Between the two lies
  // a group, which the climb has to pass without reporting it.
  const text = element({ [TYPE]: TEXT, [NAME]: 'Log in' })
  const link = element(
    { [TYPE]: LINK, [NAME]: 'Sign in to your account' },
    [element({ [TYPE]: GROUP }, [text])],
    {
      press,
    },
  )
  const source = automationOf(element({ [TYPE]: GROUP }, [link]), text)
  const at = { x: 1, y: 1 }
  const windows = {
    list: () => [],
    front: () => 1,
    classOf: () => '',
    titleOf: () => '',
    pidOf: () => 7,
    isHung: () => false,
  }
  const { elements, elementActions } = createElements({ source, windows, windowAt: () => 1 })
  // From the inside out, and without either group.
  expect((await elements.around(at)).map(({ tag, label }) => [tag, label])).toEqual([
    ['text', 'Log in'],
    ['link', 'Sign in to your account'],
  ])
  // Only the beginning of the link's label, which is enough to find it.
  const named = { tag: 'link', label: 'Sign in' }
  expect(await elementActions.act(at, { kind: 'press' }, meantFor('press', named))).toMatchObject({
    tag: 'link',
  })
  expect(press).toHaveBeenCalledOnce()
  // Nothing around the point is called "Leave", so the press is refused; the climbed elements have
  // to be released in this case too.
  await expect(
    elementActions.act(at, { kind: 'press' }, meantFor('press', { ...named, label: 'Leave' })),
  ).rejects.toThrow('target-mismatch')
  expect(unfreed()).toBe(0)
})

test('returns what an earlier call has read of a slow window', async () => {
  const { promise: answers, resolve: answer } = Promise.withResolvers<void>()
  const buttons = ['Send', 'Leave'].map((name) => element({ [TYPE]: BUTTON, [NAME]: name }))
  const client = clientOf(() => element({}, buttons))
  // Hands out the first element at once and holds the second back until `answer` is called, as a
  // program does that gets stuck in the middle of a reading.
  const slow = {
    ...client,
    async usingItem(array: bigint, index: number, use: (object: bigint) => unknown) {
      if (index === 1) await answers
      return client.usingItem(array, index, use)
    },
  } as typeof client
  const source = createUiAutomation(slow, {
    toPixels: (point) => point,
    toPoints: () => ({ x: 0, y: 0, w: 1, h: 1 }),
  })
  // Puts `partial` before the labels, so that one comparison covers both.
  const look = async () => {
    const { elements, partial } = await source.readWindow(1, 50)
    return [partial, ...elements.map(({ label }) => label)]
  }
  // The second look joins the reading that still waits for "Leave", and so gets "Send" from the
  // list that the two share instead of beginning again.
  expect([await look(), await look()]).toEqual([
    [true, 'Send'],
    [true, 'Send'],
  ])
  answer()
  // A look now either joins the old reading, which can end at last, or begins one that nothing
  // holds back.
  await soon(look).toEqual([false, 'Send', 'Leave'])
})

test('says that a press may have happened when the program answers only after the time', async () => {
  // The time limit is a `setTimeout`, so the fake timers have to be in place before `act` begins.
  // The press then moves the clock by 5000 ms, past the limit of 1000, while it is still running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // As a button does that opens a dialog.
  const button = element({ [TYPE]: BUTTON }, [], { press: () => vi.advanceTimersByTime(5000) })
  const pressing = automationOf(button).act({ x: 1, y: 1 }, { kind: 'press' }, ([first]) => first!)
  // The press had begun before the time was up, so the refusal is not "not-responding". The real
  // timers return even when the expectation fails.
  await expect(pressing)
    .rejects.toThrow('maybe-acted')
    .finally(() => vi.useRealTimers())
})
