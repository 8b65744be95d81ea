import { app } from 'electron'
import type { LoginItem } from '../login-item.ts'
import { OPENED_AT_LOGIN } from '../relaunch-arguments.ts'

export function createLoginItem(): LoginItem {
  const windows = process.platform === 'win32'
  // Windows keeps a registration for each command line.
  const command = windows ? { path: process.execPath, args: [OPENED_AT_LOGIN] } : {}
  return {
    read() {
      const settings = app.getLoginItemSettings(command)
      return {
        // Windows leaves the registration in place when the person switches it off in its settings.
        openAtLogin: settings.openAtLogin && (!windows || settings.executableWillLaunchAtLogin),
        status: settings.status,
        wasOpenedAtLogin: windows
          ? process.argv.includes(OPENED_AT_LOGIN)
          : Boolean(settings.wasOpenedAtLogin),
      }
    },
    write: (openAtLogin) => app.setLoginItemSettings({ ...command, openAtLogin }),
  }
}
