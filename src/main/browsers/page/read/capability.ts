import type { SystemName } from '../../../../platform/operating-system.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { canonicalBrowserApp } from '../../../desktop/focus/browsers.ts'
import type { ScriptAccess, ScriptsOffReason } from '../../apple-events/script-access.ts'
import { browserJsTarget, isFirefoxFamily } from '../../apple-events/targets.ts'

const READER = /^(?:about:reader\b|read:\/\/|safari-reader:)/i
const PDF_VIEWER = /^chrome-extension:\/\/mhjfbmdgcfjbbpaeojofohoefgiehjai\//i
const ADDRESS_LIKE = /^(?:https?|file|about|read|safari-reader|chrome-extension):/i

export interface ReadCapability {
  browser: string
  /** Why no script can read the page; absent when one can. */
  domOff?:
    | ScriptsOffReason
    | 'not-a-browser'
    | 'no-apple-events-on-windows'
    | 'no-page-script-api'
    | 'reader-or-pdf'
  pageKind?: 'reader' | 'pdf'
  /** The page holds a frame of another site, whose fields only accessibility can read. */
  framesViaAx?: true
}

interface SeenPage {
  url?: string
  webArea?: boolean
  crossOriginFrames?: boolean
}

function browserPageKind(url: string): ReadCapability['pageKind'] {
  if (READER.test(url)) return 'reader'
  const path = URL.parse(url)?.pathname
  const isPdf =
    PDF_VIEWER.test(url) || (path === undefined ? /\.pdf(?:$|[?#])/i.test(url) : /\.pdf$/i.test(path))
  return isPdf ? 'pdf' : undefined
}

/** Decides whether a page can be read by a script, and if not, why. */
export function browserReadCapability(
  name: string,
  { system, offReason }: { system: SystemName } & Pick<ScriptAccess, 'offReason'>,
  { url = '', webArea, crossOriginFrames }: SeenPage = {},
): ReadCapability {
  const browser = name.trim()
  if (!(webArea || canonicalBrowserApp(browser) || isFirefoxFamily(browser)))
    return { browser, domOff: 'not-a-browser' }
  const pageKind = browserPageKind(url.trim())
  if (pageKind) return { browser, domOff: 'reader-or-pdf', pageKind }
  const target = browserJsTarget(browser, system)
  const withoutTarget = system === 'win32' ? 'no-apple-events-on-windows' : 'no-page-script-api'
  return {
    browser,
    domOff: target ? offReason(target.app) : withoutTarget,
    ...(crossOriginFrames && { framesViaAx: true }),
  }
}

/** The web area's address, or else the text of an address field. */
export function axPageUrl(rows: readonly GuideElement[]): string | undefined {
  const tagged = (pattern: RegExp) => rows.filter(({ tag }) => pattern.test(tag))
  return [
    ...tagged(/^webarea$/i).map(({ target }) => target?.document),
    ...tagged(/^(?:textfield|combobox|edit)$/i).map(({ value }) => value),
  ]
    .map((text) => text?.trim())
    .find((text) => text && ADDRESS_LIKE.test(text))
}
