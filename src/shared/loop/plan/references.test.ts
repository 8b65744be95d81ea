/*
 * Checks that output references are filled in by line range, and that a missing one or one nested
 * too deeply is handled.
 */
import { expect, it } from 'vitest'
import { resolveRefs, resolveRefsDeep, WALK_DEPTH } from './references.ts'

/**
 * The last output holds `$&` and a marker; both must appear literally, since inserted text is not
 * expanded again.
 */
const OUTPUTS = new Map([
  ['prüfen', 'gut'],
  ['list', 'a\nb\nc\nd\ne'],
  ['a-abc123-1', '$& {{out:list}}'],
])
const get = (id: string) => OUTPUTS.get(id)

it.each([
  ['{{out:list:0-2}}', 'a\nb'],
  ['{{out:list:5-3}}', 'e'],
  ['{{out:list:4-99}}', 'd\ne'],
  ['{{ out:list:2 }}', 'b'],
  ['{{out:prüfen}}', 'gut'],
  ['{{out:a-abc123-1}}', '$& {{out:list}}'],
  ['Dear {{name}}', 'Dear {{name}}'],
])('resolves %s', (given, text) => {
  expect(resolveRefs(given, get)).toEqual({ ok: true, text })
})

it('names the first missing reference', () => {
  expect(resolveRefsDeep({ a: ['{{out:list}} {{out:x}}'], b: '{{out:y}}' }, get)).toEqual({
    ok: false,
    missing: 'x',
  })
})

it('resolves a copy, down to the depth limit', () => {
  // At this depth `x` is neither reported as missing nor replaced.
  const deep = Array.from({ length: WALK_DEPTH }).reduce((inner) => [inner], '{{out:x}}')
  const input = { text: '{{out:list:1-1}}', count: 1, deep }
  expect(resolveRefsDeep(input, get)).toEqual({ ok: true, value: { text: 'a', count: 1, deep } })
  expect(input.text).toBe('{{out:list:1-1}}')
})
