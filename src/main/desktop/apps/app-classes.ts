import type { SystemName } from '../../../platform/operating-system.ts'
import { type AppList, identityFromPair, inAppList } from './app-identity.ts'

export type AppLists = Partial<Record<SystemName, AppList>>

/** Password managers and similar apps, whose content is for the user alone. */
const CREDENTIAL_APPS: AppLists = {
  darwin: {
    prefixes: [
      'com.1password.',
      'com.agilebits.onepassword',
      'com.apple.keychainaccess',
      'com.apple.passwords',
      'com.bitwarden.',
      'com.callpod.keeper',
      'com.dashlane.',
      'com.keepassium.',
      'com.lastpass.',
      'com.markmcguill.strongbox',
      'com.nordpass.',
      'com.nordsec.nordpass',
      'com.siber.roboform',
      'in.sinew.enpass',
      'me.proton.pass',
      'org.keepassx',
    ],
    namePattern:
      /^(?:1password|bitwarden|dashlane|enpass|keepass\w*|keeper password manager|keychain access|lastpass|nordpass|passwords|proton pass|roboform|strongbox)(?![\p{L}\d])/iu,
  },
  win32: {
    ids: ['credentialuibroker.exe', 'proton pass.exe', 'protonpass.exe'],
    prefixes: [
      '1password',
      'bitwarden',
      'dashlane',
      'enpass',
      'keepass',
      'keeperpasswordmanager',
      'lastpass',
      'nordpass',
      'roboform',
    ],
  },
}

/** The Start menu of Windows, its search and its other panes. */
export const WIN_SHELL_EXES = [
  'searchapp.exe',
  'searchhost.exe',
  'shellexperiencehost.exe',
  'shellhost.exe',
  'startmenuexperiencehost.exe',
  'textinputhost.exe',
]

/** System surfaces that appear briefly over other windows without taking their input. */
const TRANSIENT_SURFACES: AppLists = {
  darwin: {
    ids: [
      'com.apple.controlcenter',
      'com.apple.dock',
      'com.apple.notificationcenterui',
      'com.apple.spotlight',
      'com.apple.systemuiserver',
      'com.apple.windowmanager',
    ],
    prefixes: ['com.apple.inputmethod.', 'com.apple.textinput', 'com.apple.wallpaper'],
    names: [
      'control center',
      'control centre',
      'dock',
      'notification center',
      'notification centre',
      'spotlight',
      'systemuiserver',
      'window server',
      'windowmanager',
    ],
  },
  win32: {
    ids: WIN_SHELL_EXES,
  },
}

/** Infers the system from the bundle, which is an executable on Windows. */
export function isListed(name: string, bundle: string, lists: AppLists): boolean {
  const platform = /\.exe$/i.test(bundle.trim()) ? 'win32' : 'darwin'
  return inAppList(identityFromPair(platform, name, bundle), lists)
}

export function isCredentialApp(app: { name: string; bundle: string } | null | undefined): boolean {
  return Boolean(app && isListed(app.name, app.bundle, CREDENTIAL_APPS))
}

/** `owner` is the name of the application that the window belongs to. */
export function isTransientSurface({ owner, bundle }: { owner: string; bundle: string }): boolean {
  return isListed(owner, bundle, TRANSIENT_SURFACES)
}
