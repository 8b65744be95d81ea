import { AX_TEXT_TAGS, type GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { isPrivateLabel, isPrivateTitle } from '../../../../shared/desktop/private-windows.ts'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import { urlDecoded } from '../../../../shared/util/url-decoded.ts'
import { isCredentialApp } from '../../apps/app-classes.ts'
import { isSameName } from '../../apps/app-names.ts'
import { canonicalBrowserApp } from '../../focus/browsers.ts'
import { isSecureRow, type ScreenRow } from './sensitive-rows.ts'

const CREDENTIAL_HOSTS = [
  '1password.com',
  '1password.eu',
  'accounts.google.com',
  'app.dashlane.com',
  'appleid.apple.com',
  'account.apple.com',
  'keepersecurity.com/vault',
  'lastpass.com',
  'login.live.com',
  'login.microsoftonline.com',
  'pass.proton.me',
  'passwords.google.com',
  'vault.bitwarden.com',
  'vault.bitwarden.eu',
]
const BROWSER_PASSWORD_PAGE =
  /^(?:about:logins|[a-z]+:\/\/(?:password-manager|(?:settings|wallet)\/passwords))/i
const CREDENTIAL_LEAF =
  /^(?:log[-_]?in|sign[-_]?in|(?:change|reset)?[-_]?passwords?|api[-_]?keys?|(?:personal[-_])?access[-_]tokens|credentials|recovery[-_]codes|2fa|mfa)$/i
const SETTINGS_SEGMENT = /^(?:settings|account|profile|preferences)$/i
const UNDER_SETTINGS = /^(?:security|tokens?|keys?|secrets?|passwords?|api[-_]?keys?|credentials)$/i
const CREDENTIAL_TITLE = /\b(?:log ?in|sign[ -]?in|passwords?|vault|api keys?|access tokens?)\b/i

export interface ScreenIdentity {
  app?: string
  bundle?: string
  /** The window's title. */
  window?: string
  url?: string
}

/** On Windows the executable takes the place of the bundle id. */
export const identityOf = ({ app, bundle, exe, title }: DesktopWindow) => ({
  app,
  bundle: bundle ?? exe,
  window: title,
})

export const addressInRows = (rows: readonly GuideElement[]): string | undefined =>
  rows.find(({ target }) => target?.document)?.target?.document

export const isBrowserApp = (app: string): boolean => canonicalBrowserApp(app) !== ''

/** The denylist holds lower-case app names and bundle ids. */
export function isSensitiveApp(app: string, bundle = '', denylist: readonly string[] = []): boolean {
  if (isCredentialApp({ name: app, bundle })) return true
  return [app, bundle].some((id) => id !== '' && denylist.some((each) => isSameName(each, id)))
}

export function isPrivateWindow(window = '', rows: readonly ScreenRow[] = [], app = ''): boolean {
  if (isPrivateTitle(window, app)) return true
  const otherApp = app !== '' && !isBrowserApp(app)
  return rows.some(({ tag = '', label = '', target }) => {
    if (AX_TEXT_TAGS.has(tag.toLowerCase()) || (otherApp && /^\s*private\s*$/i.test(label))) return false
    // In other languages, a choice in a form and the tab of a page may have such a name too.
    const isInToolbar = /button$/i.test(tag) && !target?.document
    return isPrivateLabel(label, isInToolbar ? app : '')
  })
}

export function isCredentialPage(address = ''): boolean {
  // A masked address has no scheme.
  const url = URL.parse(/^[\w+-]+:/.test(address) ? address : `https://${address}`)
  if (!url) return false
  const host = url.hostname.toLowerCase().replace(/^www\./, '')
  const isListed = (entry: string) =>
    entry.includes('/')
      ? (host + url.pathname.toLowerCase()).startsWith(entry)
      : `.${host}`.endsWith(`.${entry}`)
  const segments = url.pathname.split('/').filter(Boolean).map(urlDecoded)
  return (
    BROWSER_PASSWORD_PAGE.test(address) ||
    CREDENTIAL_HOSTS.some(isListed) ||
    CREDENTIAL_LEAF.test(segments.at(-1) ?? '') ||
    segments.some(
      (segment, at) => UNDER_SETTINGS.test(segment) && SETTINGS_SEGMENT.test(segments[at - 1] ?? ''),
    )
  )
}

/** Whether the screen must never be pictured. An unknown screen counts as sensitive. */
export function sensitiveScreen(
  screen: ScreenIdentity | null | undefined,
  rows: readonly ScreenRow[] = [],
): boolean {
  if (!screen) return true
  const { app = '', bundle, window, url } = screen
  return isSensitiveApp(app, bundle) || isPrivateWindow(window, rows, app) || isCredentialPage(url)
}

/** Some browsers mark a private window only in the toolbar, so test again once the window's rows are read. */
export const isPrivateFront = (
  { app, bundle, title, url }: Omit<ScreenIdentity, 'window'> & { title?: string },
  rows: readonly GuideElement[] = [],
): boolean => sensitiveScreen({ app, bundle, window: title, url: addressInRows(rows) || url }, rows)

/** Whether a browser window with an unknown address is shown by its title and rows not to be a credential page. */
export const clearedWithoutUrl = (title: string, rows: readonly ScreenRow[]): boolean =>
  title.trim() !== '' && !CREDENTIAL_TITLE.test(title) && !rows.some(isSecureRow)
