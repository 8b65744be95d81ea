import { app, dialog } from 'electron'
import { type FilePicker, filePickerOf } from '../file-picker.ts'

export const createFilePicker = (): FilePicker =>
  filePickerOf(async ({ folder, ...request }) => {
    // The user may have opened the picker from a panel, which leaves another application in front.
    if (process.platform === 'darwin') app.focus({ steal: true })
    const { canceled, filePaths } = await dialog.showOpenDialog({
      ...request,
      properties: folder
        ? ['openDirectory', 'createDirectory']
        : ['openFile', 'multiSelections', 'treatPackageAsDirectory'],
    })
    return canceled ? [] : filePaths
  })
