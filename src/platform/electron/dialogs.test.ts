/*
 * Runs the message box and the file picker through one table of cases, checking that each focuses
 * the application before its dialog opens and passes on the dialog's answer.
 */
import { expect, it, vi } from 'vitest'
import type { MessageBox } from '../dialogs.ts'

const focus = vi.fn()
const dialog = {
  showMessageBox: vi.fn(async () => ({ response: 1 })),
  showOpenDialog: vi.fn(async () => ({ canceled: false, filePaths: ['/a'] })),
}
vi.mock('electron', () => ({ app: { focus }, dialog }))
const { createDialogs } = await import('./dialogs.ts')
const { createFilePicker } = await import('./file-picker.ts')

const message: MessageBox = { type: 'info', message: 'Allow it?', buttons: ['Yes', 'No'] }
const request = { title: 'Attach', buttonLabel: 'Attach', filters: [] }

it.each([
  ['a message', 'showMessageBox', () => createDialogs().showMessage(message), 1],
  ['the file picker', 'showOpenDialog', () => createFilePicker().pickFiles(request), ['/a']],
] as const)('brings the application forward on macOS before %s opens', async (_what, opens, open, answer) => {
  // Both cases share this mock, so a call left from the first would satisfy the second.
  focus.mockClear()
  // Only the next read of the platform gives `darwin`, so nothing may read it before `open` does.
  vi.spyOn(process, 'platform', 'get').mockReturnValueOnce('darwin')
  expect(await open()).toEqual(answer)
  expect(focus).toHaveBeenCalledBefore(dialog[opens])
})
