import { dialog } from 'electron'
import type { FilePicker } from '../file-picker.ts'

export function createFilePicker(): FilePicker {
  return {
    async pickFiles({ folder, ...request }) {
      const { canceled, filePaths } = await dialog.showOpenDialog({
        ...request,
        properties: folder
          ? ['openDirectory', 'createDirectory']
          : ['openFile', 'multiSelections', 'treatPackageAsDirectory'],
      })
      return canceled ? [] : filePaths
    },
  }
}
