import { expect, it } from 'vitest'
import { mozLz4File } from './home.testing.ts'
import { decodeMozLz4 } from './mozlz4.ts'

const AB = [0x61, 0x62]

it.each([
  ['a match that overlaps its own output', 9, [0x22, ...AB, 2, 0, 0x10, 0x21], 'abababab!'],
  ['a long match', 22, [0x2f, ...AB, 2, 0, 1], 'ab'.repeat(11)],
  ['an offset before the start', 8, [0x22, ...AB, 3, 0], null],
  ['an offset of zero', 8, [0x22, ...AB, 0, 0], null],
  ['an end inside the offset', 8, [0x22, ...AB, 2], null],
  ['more bytes than declared', 7, [0x22, ...AB, 2, 0], null],
  ['fewer bytes than declared', 9, [0x22, ...AB, 2, 0], null],
  ['a size above the limit', 102, [0x2f, ...AB, 2, 0, 81], null],
])('decodes a block with %s', (_, size, block, text) => {
  expect(decodeMozLz4(mozLz4File(size, block), 100)).toBe(text)
})
