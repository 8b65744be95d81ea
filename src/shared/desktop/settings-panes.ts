/** For each pane of the system settings, how its address ends on macOS and on Windows. */
const PANES: Readonly<Record<string, readonly [mac: string | null, windows: string | null]>> = {
  accessibility: ['Accessibility-Settings.extension', 'easeofaccess'],
  appearance: ['Appearance-Settings.extension', 'colors'],
  battery: ['Battery-Settings.extension', 'powersleep'],
  bluetooth: ['BluetoothSettings', 'bluetooth'],
  date_time: ['Date-Time-Settings.extension', 'dateandtime'],
  default_apps: [null, 'defaultapps'],
  display: ['Displays-Settings.extension', 'display'],
  focus: ['Focus-Settings.extension', 'quiethours'],
  keyboard: ['Keyboard-Settings.extension', 'typing'],
  language: ['Localization-Settings.extension', 'regionlanguage'],
  login_items: ['LoginItems-Settings.extension', 'startupapps'],
  mouse: ['Mouse-Settings.extension', 'mousetouchpad'],
  network: ['Network-Settings.extension', 'network'],
  notifications: ['Notifications-Settings.extension', 'notifications'],
  printers: ['Print-Scan-Settings.extension', 'printers'],
  privacy: ['settings.PrivacySecurity.extension', 'privacy'],
  sound: ['Sound-Settings.extension', 'sound'],
  storage: ['settings.Storage', 'storagesense'],
  trackpad: ['Trackpad-Settings.extension', 'devices-touchpad'],
  update: ['Software-Update-Settings.extension', 'windowsupdate'],
  wallpaper: ['Wallpaper-Settings.extension', 'personalization-background'],
  wifi: ['wifi-settings-extension', 'network-wifi'],
}

export const SETTINGS_PANES: readonly string[] = Object.keys(PANES)

export const isSettingsPane = (name: string): boolean => Object.hasOwn(PANES, name)

export function settingsPaneUri(pane: string, platform: string): string | null {
  const [mac, windows] = (isSettingsPane(pane) && PANES[pane]) || []
  if (platform === 'darwin' && mac) return `x-apple.systempreferences:com.apple.${mac}`
  return platform === 'win32' && windows ? `ms-settings:${windows}` : null
}
