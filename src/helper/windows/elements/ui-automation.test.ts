import koffi from 'koffi'
import { afterAll, expect, test, vi } from 'vitest'
import { createComObjects } from '../system/com-object.testing.ts'
import type { Rect } from '../system/places.ts'
import { createUiAutomation } from './ui-automation.ts'

const [BUTTON, CHECKBOX, EDIT, GROUP, DOCUMENT] = [50000, 50002, 50004, 50026, 50030]
const [TYPE, NAME, ENABLED, PASSWORD, HAS_VALUE, VALUE, READ_ONLY, TOGGLED, OFF_SCREEN] = [
  ...[30003, 30005, 30010, 30019, 30043, 30045, 30046, 30086, 30022],
] as const
const [VALUE_PATTERN, LEGACY_PATTERN, SCROLL_ITEM_PATTERN] = [10002, 10018, 10017]

type Properties = Record<number, string | number | boolean>

const objects = createComObjects()
afterAll(objects.free)

/** Texts that were given to the client and not freed. */
const texts = new Set<bigint>()
const acts: string[] = []
let whilePressed = () => {}
let scrolled = 0

function textAt(content: string): bigint {
  const units = [...Array(content.length).keys()].map((at) => content.charCodeAt(at))
  const address: bigint = koffi.alloc('uint16_t', units.length + 1)
  koffi.encode(address, 'uint16_t', [...units, 0], units.length + 1)
  texts.add(address)
  return address
}

function writeVariant(to: bigint, value: string | number | boolean | undefined): void {
  const type = { string: 8, number: 3, boolean: 11, undefined: 0 }[typeof value as 'string']
  koffi.encode(to, 'uint16_t', type)
  if (typeof value === 'string') koffi.encode(to, 8, 'void *', textAt(value))
  if (typeof value === 'number') koffi.encode(to, 8, 'int32_t', value)
  if (typeof value === 'boolean') koffi.encode(to, 8, 'int16_t', value ? -1 : 0)
}

const patterns: Record<number, bigint> = {
  [SCROLL_ITEM_PATTERN]: objects.create({
    3: [
      [],
      () => {
        scrolled += 500
      },
    ],
  }),
  [VALUE_PATTERN]: objects.create({
    3: [['void *'], (text) => acts.push(`set ${koffi.decode.string16(text)}`)],
  }),
  [LEGACY_PATTERN]: objects.create({
    4: [
      [],
      () => {
        acts.push('press')
        whilePressed()
      },
    ],
  }),
}

const element = (properties: Properties, children: bigint[] = []): bigint =>
  objects.create({
    8: [['int', 'void *', 'void *', 'void *'], (...[, , , found]) => objects.give(arrayOf(children), found)],
    12: [['int', 'void *'], (id, value) => writeVariant(value, properties[id])],
    16: [['int', 'void *'], (id, found) => objects.give(patterns[id]!, found)],
    43: [['void *'], (bounds) => koffi.encode(bounds, 'int32_t', [10, 900 - scrolled, 40, 940], 4)],
    75: [['void *'], (bounds) => koffi.encode(bounds, 'int32_t', [10, 20, 40, 60], 4)],
  })

const arrayOf = (elements: bigint[]): bigint =>
  objects.create({
    3: [['void *'], (length) => koffi.encode(length, 'int', elements.length)],
    4: [['int', 'void *'], (index, found) => objects.give(elements[index]!, found)],
  })

function automationOf(window: bigint, atPoint = window) {
  const request = objects.create({ 3: [['int'], () => {}] })
  const condition = objects.create({})
  return createUiAutomation(
    objects.create({
      10: [['intptr_t', 'void *', 'void *'], (...[, , found]) => objects.give(window, found)],
      11: [['int64_t', 'void *', 'void *'], (...[, , found]) => objects.give(atPoint, found)],
      // The client keeps these two.
      18: [['void *'], (found) => koffi.encode(found, 'void *', condition)],
      20: [['void *'], (found) => koffi.encode(found, 'void *', request)],
    }),
    {
      clearVariant(variant) {
        if (variant.readUInt16LE() === 8) texts.delete(variant.readBigUInt64LE(8))
      },
      withText: async (content, use) => use(textAt(content)),
      toPixels: (point) => point,
      toPoints: ({ left, top, right, bottom }: Rect) => ({
        x: left,
        y: top,
        w: right - left,
        h: bottom - top,
      }),
    },
  )
}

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
  const { elements, partial } = await source.readWindow(1, 60_000)
  expect(partial).toBe(false)
  expect(elements).toMatchObject([
    { kind: { tag: 'button' }, label: 'Send 牛', enabled: false, frame: { x: 10, y: 20, w: 30, h: 40 } },
    { kind: { tag: 'checkbox' }, facts: { checked: 'mixed' }, visible: false },
    { kind: { tag: 'textfield' }, label: 'To', value: '', editable: true },
    { kind: { subrole: 'AXSecureTextField' }, secure: true, editable: true },
    { kind: { tag: 'webarea' }, facts: { url: 'https://jarn.test/a' }, editable: false },
    { kind: { tag: 'textarea' }, value: 'Re: the plan', editable: false },
  ])
  expect(JSON.stringify(elements)).not.toContain('hunter2')
  expect(objects.unbalanced()).toBe(0)
  expect(texts.size).toBe(0)
})

test('scrolls the element with a text into view, the exact text first', async () => {
  const children = ['Order again', 'Order'].map((name) => element({ [TYPE]: BUTTON, [NAME]: name }))
  const source = automationOf(element({}, children))
  expect(await source.scrollToText!(1, 'order')).toEqual({ changed: true, exact: true })
  expect(await source.scrollToText!(1, 'again')).toEqual({ changed: true, exact: false })
  await expect(source.scrollToText!(1, 'cancel')).rejects.toThrow('text-not-found')
  expect(objects.unbalanced()).toBe(0)
})

test('acts on the element at a point, unless the caller refuses it', async () => {
  const source = automationOf(element({}), element({ [TYPE]: EDIT, [NAME]: 'To' }))
  const at = { x: 1, y: 1 }
  await source.act(at, { kind: 'press' }, () => {})
  await source.act(at, { kind: 'set-value', text: 'Milk' }, () => {})
  const refuse = ({ label }: { label: string }) => {
    throw new Error(`not ${label}`)
  }
  await expect(source.act(at, { kind: 'press' }, refuse)).rejects.toThrow('not To')
  expect(acts).toEqual(['press', 'set Milk'])
  expect(objects.unbalanced()).toBe(0)
})

test('says that a press may have happened when the program answers only after the time', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // As a button does that opens a dialog.
  whilePressed = () => vi.advanceTimersByTime(5000)
  const pressing = automationOf(element({ [TYPE]: BUTTON })).act({ x: 1, y: 1 }, { kind: 'press' }, () => {})
  await expect(pressing)
    .rejects.toThrow('maybe-acted')
    .finally(() => vi.useRealTimers())
})
