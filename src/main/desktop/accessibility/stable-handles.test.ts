import { expect, test, vi } from 'vitest'
import type { ObservedElement } from './observed-element.ts'
import { createStableHandles, formatAxTextWithHandles } from './stable-handles.ts'

const PID = 7
const button = (label: string, more: ObservedElement = {}): ObservedElement => ({
  index: 0,
  tag: 'button',
  label,
  bbox: { x: 10, y: 20, w: 31, h: 10 },
  ...more,
})
const id = (id: string, pid = PID): ObservedElement => ({ target: { source: 'ax', id, pid } })
const AGAIN = { ok: false, error: 'capture-required' }

test('writes handles and processes into a capture, and finds the elements by them', async () => {
  const { registerStableHandlesForCapture, resolveStableAxHandle } = createStableHandles()
  const elements = [button('Save'), button('Mail', { pid: 12 }), button('Save')]
  const handles = registerStableHandlesForCapture(elements, PID)
  expect(handles).toEqual(elements.map(({ handleId }) => handleId))
  expect(elements.map(({ pid }) => pid)).toEqual([PID, 12, PID])
  expect(await resolveStableAxHandle(` ${handles[2]} `, elements)).toEqual({
    ok: true,
    index: 2,
    rowId: 'sig:button:Save#1',
    handleId: handles[2],
    label: 'Save',
    x: 26,
    y: 25,
    bbox: { x: 10, y: 20, w: 31, h: 10 },
  })
  expect(await resolveStableAxHandle(' ', elements)).toEqual(AGAIN)

  // The first element is removed: the second inherits its handle and is still found by its own.
  const next = [button('Save')]
  expect(registerStableHandlesForCapture(next, PID)).toEqual([handles[0]])
  expect(await resolveStableAxHandle(handles[2]!, next)).toMatchObject({ ok: true, index: 0 })
})

test('does not confuse elements with the same label', async () => {
  const { registerStableHandlesForCapture, resolveStableAxHandle } = createStableHandles()
  const capture = (...ids: string[]) => {
    const rows = ids.map((row) => button('Delete', id(row)))
    return { rows, handles: registerStableHandlesForCapture(rows) }
  }
  const { handles } = capture('row 1', 'row 2')
  const find = (observed: ObservedElement[]) => resolveStableAxHandle(handles[0]!, observed)
  expect(await find(capture('row 2').rows)).toEqual(AGAIN)
  expect(await find(capture('row 3', 'row 4').rows)).toEqual(AGAIN)
  expect(await find([button('Delete', id('row 5', 12))])).toEqual(AGAIN)
  expect(await find([button('Delete', id('row 1', 12))])).toEqual(AGAIN)
  // The app has rebuilt its window.
  expect(await find(capture('row 5').rows)).toMatchObject({ ok: true, rowId: 'row 5' })
})

test.each<[string, ObservedElement[], object]>([
  [
    'the same element',
    [button('Delete', id('row 2')), button('Gone', id('row 1'))],
    { ok: true, label: 'Gone' },
  ],
  ['the only one like it', [button('Delete all', id('all')), button('Delete', id('new'))], { rowId: 'new' }],
  ['several like it', [button('Delete', id('row 2')), button('Delete', id('row 3'))], AGAIN],
  ['one in another process', [button('Delete', id('row 2', 12))], AGAIN],
  ['one that only begins like it', [button('Delete all', id('all'))], AGAIN],
  ['as many as were asked for', [button('Delete', id('x')), ...Array(9).fill(button('Delete all'))], AGAIN],
])('of a search in the front app, %s', async (_case, found, expected) => {
  const { registerStableHandlesForCapture, resolveStableAxHandle } = createStableHandles()
  const [handle] = registerStableHandlesForCapture([button('Delete', id('row 1'))])
  const axFind = vi.fn(async () => ({ ok: true, elements: found }))
  expect(await resolveStableAxHandle(handle!, [button('Save')], axFind)).toMatchObject(expected)
  expect(axFind.mock.calls).toEqual([[{ text: 'Delete', role: 'button', limit: 10 }]])
})

test('returns a search hit’s index only where the capture shows the same element', async () => {
  const { registerStableHandlesForCapture, resolveStableAxHandle } = createStableHandles()
  const [handle] = registerStableHandlesForCapture([button('Send', id('a'))])
  const find = async (index: number) => {
    const hit = button('Send', { ...id('a'), index })
    return resolveStableAxHandle(handle!, [button('x'), button('Send', { tag: 'text' })], async () => ({
      ok: true,
      elements: [hit],
    }))
  }
  expect(await find(1)).toHaveProperty('index', 1)
  expect(await find(0)).not.toHaveProperty('index')
  const failing = () => Promise.reject(new Error('no daemon'))
  expect(await resolveStableAxHandle(handle!, [], failing)).toEqual(AGAIN)
})

test('finds the process of a handle that is no longer indexed', () => {
  const { sharedStableHandles, resolveHandleRecord, rememberHandlePid } = createStableHandles()
  const own = sharedStableHandles.registerElement(7, button('A'))
  sharedStableHandles.registerElement(8, button('B', { handleId: 'element-1' }))
  expect(resolveHandleRecord(own, [])?.label).toBe('A')
  expect(resolveHandleRecord('element-1', [])).toBeNull()
  expect(resolveHandleRecord('element-1', [button('x', { pid: 8 })])?.label).toBe('B')
  rememberHandlePid('element-1', 8)
  expect(resolveHandleRecord('element-1', [])?.label).toBe('B')
})

test('resolves an action’s target from its handle', () => {
  const { registerStableHandlesForCapture, resolveAxActionHandleTarget } = createStableHandles()
  const elements = [button('A'), button('B', id('b'))]
  const [, handleId] = registerStableHandlesForCapture(elements)
  expect(resolveAxActionHandleTarget({ handleId, index: 0 }, elements)).toEqual({
    ok: true,
    index: 1,
    rowId: 'b',
  })
  expect(resolveAxActionHandleTarget({ index: 0, rowId: '' }, elements)).toEqual({ ok: true, index: 0 })
  expect(resolveAxActionHandleTarget({ handleId: 'sh_7_99' }, elements)).toEqual(AGAIN)
})

test('appends each handle to its element’s line, once', () => {
  const elements = [{ handleId: 'sh_7_1' }, { index: 12, handleId: 'sh_7_12' }, { index: 3 }]
  const text = 'CONTROLS\n[0] button "Save"\n[12] link "id=sh_7_1"\n[3] slider\nsee [0] above'
  const withHandles =
    'CONTROLS\n[0] button "Save" id=sh_7_1\n[12] link "id=sh_7_1" id=sh_7_12\n[3] slider\nsee [0] above'
  expect(formatAxTextWithHandles(text, elements)).toBe(withHandles)
  expect(formatAxTextWithHandles(withHandles, elements)).toBe(withHandles)
  expect(formatAxTextWithHandles(text, [])).toBe(text)
})
