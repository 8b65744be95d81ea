/*
 * Turns a name such as "Bluetooth settings" into an `ms-settings:` address by looking the page up
 * in a fixed table. The name is normalised first, then the word "settings" is taken off its start
 * or end, and what is left must equal a key exactly. Keys therefore need spaces where a name may
 * have hyphens, as in "wi fi".
 */
import { winNormalizeAppName } from './windows-app-names.ts'

/** The Windows settings pages: common name to address suffix. */
const PAGES = new Map(
  Object.entries({
    about: 'about',
    accessibility: 'easeofaccess',
    account: 'yourinfo',
    accounts: 'yourinfo',
    apps: 'appsfeatures',
    background: 'personalization-background',
    battery: 'powersleep',
    bluetooth: 'bluetooth',
    camera: 'privacy-webcam',
    colors: 'colors',
    'date and time': 'dateandtime',
    'default apps': 'defaultapps',
    display: 'display',
    keyboard: 'typing',
    language: 'regionlanguage',
    'lock screen': 'lockscreen',
    microphone: 'privacy-microphone',
    mouse: 'mousetouchpad',
    network: 'network',
    notification: 'notifications',
    notifications: 'notifications',
    personalization: 'personalization',
    power: 'powersleep',
    printer: 'printers',
    printers: 'printers',
    privacy: 'privacy',
    'sign in': 'signinoptions',
    sound: 'sound',
    startup: 'startupapps',
    storage: 'storagesense',
    taskbar: 'taskbar',
    touchpad: 'devices-touchpad',
    update: 'windowsupdate',
    vpn: 'network-vpn',
    'wi fi': 'network-wifi',
    wifi: 'network-wifi',
    'windows update': 'windowsupdate',
  }),
)

/** Returns the address of the page that "Bluetooth settings" names, or null for other names. */
export function winSettingsUri(name: string): string | null {
  // "Settings > Date and time" becomes "settings date and time" once the separators and repeated
  // spaces are reduced, which leaves "date and time" as the key.
  const words = winNormalizeAppName(name).replace(/[-_>:]+/g, ' ')
  // Both alternatives need text beside "settings", so neither "settings" nor "bluetooth" alone
  // matches, and the lookup then finds no page.
  const page = /^(?:(.+?) settings|settings (.+))$/.exec(words.replace(/ +/g, ' ').trim())
  const end = PAGES.get(page?.[1] ?? page?.[2] ?? '')
  return end ? `ms-settings:${end}` : null
}
