import { expect, test } from 'vitest'
import { parseAxDump, windowsOf } from './dump.ts'

test('parses both forms of the reply and drops disabled rows', () => {
  const elements = [{ label: 'Save' }, { label: 'Send', enabled: false }, null, { label: 'Close' }]
  const rows = [{ label: 'Save' }, { label: 'Close' }]
  const plain = { partial: false, ms: null, visited: null }
  expect(parseAxDump('\n')).toEqual({ rows: [], ...plain })
  expect(parseAxDump(JSON.stringify(elements))).toEqual({ rows, ...plain })
  const reply = {
    ok: true,
    elements,
    partial: 'yes',
    ms: 12,
    visited: 'many',
    omitted: [],
    incomplete: ['x'],
  }
  expect(parseAxDump(JSON.stringify(reply))).toEqual({ rows, ...plain, ms: 12, incomplete: ['x'] })
})

test('does not treat a refusal as an empty window', () => {
  expect(() => parseAxDump('{"ok":false,"error":"aborted"}')).toThrow('aborted')
  expect(() => parseAxDump('{"elem')).toThrow()
})

test.each([
  [{ tag: 'text', label: 'One\n  two' }, 'One two'],
  [{ tag: 'text', label: ' ', value: 'Read me' }, 'Read me'],
  [{ tag: 'link', url: 'https://a.example/cart?id=1' }, 'https://a.example/cart'],
  [{ tag: 'text', subrole: 'AXSecureTextField', value: 'hunter2' }, undefined],
  [{ tag: 'button' }, undefined],
])('names a row whose label is not a line of text: %o', (row, label) => {
  expect(parseAxDump(JSON.stringify([row])).rows[0]!.label?.trim()).toBe(label)
})

test('drops malformed window rows', () => {
  expect(windowsOf('none')).toBeUndefined()
  const [first, ...others] = windowsOf([
    { role: 'AXWindow', pid: 12, rows: 3, status: 'ok', partial: true, modal: true, id: 4, owned: false },
    ...[0, -3, 1.5].map((pid) => ({ pid, modal: false, id: 0 })),
    null,
  ])!
  expect(first).toEqual({
    role: 'AXWindow',
    pid: 12,
    rows: 3,
    status: 'ok',
    partial: true,
    modal: true,
    id: 4,
    owned: false,
  })
  expect(others).toEqual(Array(3).fill({ role: '', rows: 0, status: '', partial: false }))
})
