/*
 * Checks that the picker focuses the application before opening on macOS, and returns the chosen
 * paths.
 */
import { expect, it, vi } from 'vitest'

const focus = vi.fn()
const showOpenDialog = vi.fn(async () => ({ canceled: false, filePaths: ['/a'] }))
vi.mock('electron', () => ({ app: { focus }, dialog: { showOpenDialog } }))

it('brings the application forward on macOS before the picker opens', async () => {
  // Holds for a single read, which `pickFiles` uses up when it decides whether to focus.
  vi.spyOn(process, 'platform', 'get').mockReturnValueOnce('darwin')
  const picker = (await import('./file-picker.ts')).createFilePicker()
  expect(await picker.pickFiles({ title: 'Attach', buttonLabel: 'Attach', filters: [] })).toEqual(['/a'])
  expect(focus).toHaveBeenCalledBefore(showOpenDialog)
})
