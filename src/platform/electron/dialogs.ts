import { app, dialog } from 'electron'
import type { Dialogs } from '../dialogs.ts'

export function createDialogs(): Dialogs {
  return {
    async showMessage({ type, message, detail, buttons, defaultButton, cancelButton }) {
      // It would open behind the application that is in front.
      if (process.platform === 'darwin') app.focus({ steal: true })
      const { response } = await dialog.showMessageBox({
        type,
        message,
        detail: detail ?? '',
        buttons,
        defaultId: defaultButton ?? 0,
        // Without a cancel id, Electron maps closing to a button named "Cancel" or "No", or else to the
        // first.
        ...(cancelButton === undefined ? {} : { cancelId: cancelButton }),
        // Windows would turn buttons with longer names into links.
        noLink: true,
      })
      return response
    },
  }
}
