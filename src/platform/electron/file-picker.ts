import { dialog } from 'electron'
import type { FilePicker } from '../file-picker.ts'

export function createFilePicker(): FilePicker {
  return {
    async pickFiles(request) {
      const { canceled, filePaths } = await dialog.showOpenDialog({
        ...request,
        properties: ['openFile', 'multiSelections', 'treatPackageAsDirectory'],
      })
      return canceled ? [] : filePaths
    },
  }
}
