// The scripts that run in a tab of the user's browser through Apple Events.
import { callOf, jsonCallOf } from './call.ts'
import { type BrowserActRequest, normalizeTitle, type TabIdentity } from './contract.ts'
import act from './in-page/entries/act.ts?page-script'
import digest from './in-page/entries/digest.ts?page-script'
import identityChange from './in-page/entries/identity-change.ts?page-script'
import links from './in-page/entries/links.ts?page-script'
import readiness from './in-page/entries/readiness.ts?page-script'
import text from './in-page/entries/text.ts?page-script'

export const PAGE_READY_JS = jsonCallOf(readiness)
export const PAGE_LINKS_JS = jsonCallOf(links)
export const PAGE_TEXT_JS = jsonCallOf(text)

/** The nonce is stored only in a page that has none yet. */
export const pageDigestJs = (nonce: string, maxControls: number): string =>
  jsonCallOf(digest, { nonce, maxControls })

export const browserActJs = (request: BrowserActRequest): string => jsonCallOf(act, request)

/** Evaluates `body` only while the tab holds the page that was identified there. */
export function identityGuardJs({ url, title, nonce }: TabIdentity, body: string): string {
  const change = callOf(identityChange, { url, title: normalizeTitle(title), nonce })
  return `((why)=>why?JSON.stringify({ok:false,error:"tab-changed",why}):(${body}))(${change})`
}
