/*
 * Checks that a value survives encoding and decoding with its content and prototype, and that
 * values other than plain data throw.
 */
import { expect, it } from 'vitest'
import { decode, encode } from './codec.ts'

/**
 * Ten bytes, so that `subarray(2, 4)` must arrive as 3 and 4 alone, without the rest of its
 * buffer.
 */
const bytes = new Uint8Array([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])

// The third entry is the expected result for values that arrive in another form, such as a Node
// buffer as a Uint8Array.
it.each<[string, unknown, unknown?]>([
  ['plain data', { a: [1, 'é"\n', null, true], b: { c: -1.5e300 } }],
  ['undefined', [undefined, { a: undefined }]],
  ['numbers that JSON loses', [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, -0]],
  ['dates', [new Date(5), new Date(Number.NaN)]],
  ['a buffer', bytes.buffer],
  ['typed arrays', [bytes, new Float64Array([0.5, Number.NaN]), new Int16Array([-1]), new Uint8Array()]],
  ['a part of a buffer alone', bytes.subarray(2, 4), new Uint8Array([3, 4])],
  ["Node's buffers as bytes", Buffer.from('é'), new Uint8Array([0xc3, 0xa9])],
  ['an object that looks like our own marks', { $: 'Date', value: { $: 'undefined', value: undefined } }],
  ['a key that names the prototype', JSON.parse('{"__proto__":{"a":1}}')],
  ['an object without a prototype', Object.assign(Object.create(null), { a: 1 }), { a: 1 }],
])('round-trips %s', (_what, value, expected = value) => {
  const arrived = decode(encode(value))
  expect(arrived).toStrictEqual(expected)
  // Shows whether a "__proto__" key was kept as data or has replaced the prototype.
  expect(Object.getPrototypeOf(arrived)).toBe(Object.getPrototypeOf(expected))
})

it.each<[string, unknown]>([
  ['a function', { a: () => {} }],
  ['a symbol', [Symbol('a')]],
  ['a map', new Map([[1, 2]])],
  ['a promise', Promise.resolve()],
])('throws for %s instead of dropping it', (_what, value) => {
  expect(() => encode(value)).toThrow('plain data')
})
