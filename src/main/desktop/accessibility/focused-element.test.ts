import { expect, test, vi } from 'vitest'
import { errResp } from '../helper/mac-daemon-client.ts'
import { createFocusedElementReader, parseFocusedReply } from './focused-element.ts'

const field = { none: false, role: 'AXTextField', subrole: '', autocomplete: false }

test.each([
  [
    { ok: true, none: true, role: 'AXButton' },
    { none: true, role: '', subrole: '', autocomplete: false },
  ],
  [
    {
      ok: true,
      role: 'AXTextField',
      autocomplete: ' Both ',
      editable: true,
      label: '',
      in_dialog: false,
      value: '',
    },
    { ...field, autocomplete: true, editable: true, in_dialog: false, value: '' },
  ],
  [{ ok: true, role: 'AXTextField', autocomplete: 'listbox', editable: 1, value: 4 }, field],
  [
    { ok: true, role: 'AXTextField', subrole: 'AXSecureTextField', label: 'Password', value: 'hunter2' },
    { ...field, subrole: 'AXSecureTextField', label: 'Password' },
  ],
  [{ ok: false, role: 'AXTextField' }, null],
  [[], null],
])('reads the focused element from %o', (reply, focused) => {
  expect(parseFocusedReply(JSON.stringify(reply))).toEqual(focused)
})

test('returns null when the helper can’t be run', async () => {
  const readHelper = vi.fn(async () => '')
  const read = createFocusedElementReader({ os: { name: 'win32' }, focusedElement: vi.fn(), readHelper })
  expect(await read()).toBeNull()
  readHelper.mockRejectedValue(new Error('gone'))
  expect(await read()).toBeNull()
  expect(readHelper).toHaveBeenLastCalledWith(['focused'], { timeout: 1500 })
})

test('falls back to a one-shot helper when the macOS daemon does not answer', async () => {
  const read = createFocusedElementReader({
    os: { name: 'darwin' },
    focusedElement: async () => errResp(0, 'timeout', 'too slow'),
    readHelper: async () => '{"ok":true,"role":"AXTextField"}',
  })
  expect(await read()).toEqual(field)
})
