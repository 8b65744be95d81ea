/*
 * Checks two ways to scrub a record. `scrubVerdictState` must give the same text for the same
 * state and throws for what it can't represent, while `redactValue` prepares journal records and
 * actions and leaves out or shortens what it won't keep.
 */
import { expect, test } from 'vitest'
import { redactValue, scrubVerdictState } from './redact-records.ts'

/**
 * A frame id passes unchanged under `screenshot`, while the image data under `screenshots` and
 * `image` is masked.
 */
const FRAME = `fr_${'0a1b'.repeat(8)}`
const CARD = '4111 1111 1111 1111'

test('produces the same text for the same state, without secrets', () => {
  const state = {
    z: [1, undefined, null, 'write to ada@example.com'],
    a: { url: 'https://a.example/x?q=1', gone: undefined },
    accessToken: 5,
    Authorization: 'hunter2',
    screenshot: FRAME,
    screenshots: ['iVBORw0'],
    image: 'iVBORw0',
    hasImage: true,
  }
  // Strings are compared because `toEqual` ignores the order of keys, which matters here. An
  // undefined field disappears, but an undefined list item becomes null, so that later items keep
  // their index.
  expect(JSON.stringify(scrubVerdictState(state))).toBe(
    JSON.stringify({
      Authorization: '[redacted]',
      a: { url: 'a.example/x' },
      accessToken: '[redacted]',
      hasImage: true,
      image: '[redacted]',
      screenshot: FRAME,
      screenshots: '[redacted]',
      z: [1, null, null, '24 chars [redacted]'],
    }),
  )
  const observed = { memory: 'likes tea', app: 'Notes' }
  expect(scrubVerdictState({ observed }, true)).toEqual({ observed: { app: 'Notes' } })
})

test('sorts the fields of every record in a list, whatever the preceding record was', () => {
  // Neighbouring rows differ in key order, in one key's name or in the number of keys, so a key
  // order wrongly reused from the preceding row would show.
  const rows = [
    { w: 1, h: 2 },
    { h: 1, w: 2 },
    { w: 1, x: 2 },
    { w: 1, h: 2, token: 3 },
    { w: 1, h: 2 },
  ]
  expect(JSON.stringify(scrubVerdictState(rows))).toBe(
    '[{"h":2,"w":1},{"h":1,"w":2},{"w":1,"x":2},{"h":2,"token":"[redacted]","w":1},{"h":2,"w":1}]',
  )
})

test.each([
  { role: 'AXSecureTextField' },
  { role: 'AXTextField', subrole: 'AXSecureTextField' },
  { tag: 'input:password' },
  { tag: 'textfield', ax: { subrole: 'AXSecureTextField' } },
])('omits the content of a password field: %o', (kind) => {
  const element = { ...kind, i: 3, label: 'For Ada', value: 'hunter2', Placeholder: 'hint' }
  const hidden = '[redacted]'
  expect(scrubVerdictState(element)).toEqual({
    ...kind,
    i: 3,
    label: hidden,
    value: hidden,
    Placeholder: hidden,
  })
  // The journal keeps the label and the hint of a password field and hides only its value.
  expect(redactValue(element)).toEqual({ ...element, value: hidden })
})

// "4821" is hidden under "PIN" and kept under "Shopping", so the label decides there. Under
// "Notes" the card number gives itself away, and an empty value stays empty.
test.each<[label: string, value: string, shown: string]>([
  ['PIN', '4821', '[redacted]'],
  ['cardNumber', '12', '[redacted]'],
  ['Verification code', '', ''],
  ['Notes', `my ${CARD}`, '[redacted]'],
  ['Shopping', '4821', '4821'],
])('keeps the value of the field "%s" only when it is not personal', (label, value, shown) => {
  expect(scrubVerdictState({ label, value })).toEqual({ label, value: shown })
})

// `JSON.stringify` would silently write Infinity as null and drop the function, so these states
// must throw instead of being sent altered.
test.each<[string, unknown]>([
  ['state-number', [Number.POSITIVE_INFINITY]],
  ['state-type', { run() {} }],
  ['state-depth', JSON.parse('['.repeat(20) + ']'.repeat(20))],
])('throws for a state that can’t be sent: %s', (message, state) => {
  expect(() => scrubVerdictState(state)).toThrow(message)
})

test('keeps the fields of a journal record that describe the turn', () => {
  // Of 203 elements 200 are kept; the 3 cut here and the 2 dropped before make `elementsDropped`
  // 5.
  const elements = Array.from({ length: 203 }, (_, index) => ({ index }))
  // `task_id` and `note` hold the same value, which survives only under `task_id`. An id field is
  // no free pass, though: the key in `client_id` is still masked.
  const record = {
    _trace: { askId: 'a' },
    task_id: 'x7Kp2Qz9Lm4Vt8Rw1Yb6Nc3Hd5',
    client_id: 'ghp_0123456789abcdef',
    note: 'x7Kp2Qz9Lm4Vt8Rw1Yb6Nc3Hd5',
    password: 'hunter2',
    check: { kind: 'text_visible', pass: true },
    ms: Number.NaN,
    blob: 'aB3d'.repeat(200),
    pageUrl: 'https://ada:pw@a.example/x?q=1',
    content: [{ type: 'image', source: 'iVBORw0' }, { type: 'text', text: 'Done' }, () => {}],
    screen: { elements, elementsDropped: 2 },
  }
  expect(redactValue(record)).toEqual({
    task_id: record.task_id,
    client_id: '20 chars [redacted]',
    note: '26 chars [redacted]',
    password: '[redacted]',
    check: { kind: 'text_visible', pass: true },
    ms: null,
    pageUrl: 'a.example/x',
    content: [{ type: 'text', text: 'Done' }],
    screen: { elements: elements.slice(0, 200), elementsDropped: 5 },
  })
  const cyclic: Record<string, unknown> = { op: 'type' }
  // The record now contains itself, and `JSON.stringify` would throw on it, so the copy has to end
  // after a limited depth.
  cyclic.input = cyclic
  expect(JSON.stringify(redactValue(cyclic)).length).toBeLessThan(1000)
})

/**
 * This is 96 characters long, more than the 60 that `redactUrl` keeps of an address without a
 * scheme, so the second row shows that the journal does not cut there.
 */
const LONG_PATH = `docs.example/${'chapter/'.repeat(10)}end`

test.each([
  [`https://${LONG_PATH}?q=1`, LONG_PATH],
  [` ${LONG_PATH}#top`, LONG_PATH],
  ['a.example/by/ada@example.com/list', 'a.example/by/[redacted]/list'],
  ['a.example/token%3Dabc/ghp_0123456789abcdef', 'a.example/[redacted]/[redacted]'],
  ['password=hunter2/next', '[redacted]/next'],
  ['use ghp_0123456789abcdef', '[redacted]'],
  ['%2FUsers%2Fada%2Fnotes', '22 chars [redacted]'],
])('keeps the non-secret segments of an address in the journal: %s', (url, kept) => {
  expect(redactValue({ url })).toEqual({ url: kept })
})

const typed = `pay with ${CARD}`

// The typed text may stand in `text`, in `text.value` or in a tool call's `input.text`; the fields
// beside it stay as they are.
test.each<[object, object]>([
  [
    { op: 'type', role: 'AXSecureTextField', text: 'hunter2' },
    { op: 'type', role: 'AXSecureTextField', text: '[redacted]' },
  ],
  [
    { op: 'type', text: typed },
    { op: 'type', text: '28 chars [redacted]' },
  ],
  [
    { type: 'type', text: { value: 'say "hi"', from: 'ask' } },
    { type: 'type', text: { value: '8 chars "say \'hi\'"', from: 'ask' } },
  ],
  [
    { type: 'tool_use', name: 'ax_type', input: { text: 'hello', index: 4 } },
    { type: 'tool_use', name: 'ax_type', input: { text: '5 chars "hello"', index: 4 } },
  ],
])('describes what was typed: %o', (action, expected) => {
  expect(redactValue(action)).toEqual(expected)
})

test('omits a secret that spans the truncation point of a long text', () => {
  const image = `data:image/png;base64,${'A'.repeat(19_900)}`
  const key = 'ghp_0123456789abcdef'
  // The padding ends at 19,992 characters, so after the space a cut at 20,000 would leave
  // "ghp_012" of the key. The expected text ends with that space, without the fragment.
  const before = `${image} the key is `.padEnd(20_000 - 8, '.')
  expect(redactValue(`${before} ${key}`)).toBe(`[redacted]${before.slice(image.length)} `)
})
