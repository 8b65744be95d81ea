// Firefox does not expose its address to the accessibility tree, so its window title has to stand in.

import type { StepCheck } from '../../../../shared/loop/steps.ts'
import { parseAddress, urlKey } from '../../names/url-key.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import type { ProbeFront } from './probe/target-probe.ts'
import { type CheckReading, dataText, fold, UNREAD } from './reading.ts'

/**
 * Every part is optional, so an empty title counts as generic too. "new tab — mozilla firefox"
 * matches, while "docs — mozilla firefox" does not, as it names a page.
 */
const GENERIC_TITLE =
  /^(?:(?:new tab|loading…?|restore session|problem loading page|server not found)(?: [—–-] |$))?(?:(?:mozilla )?firefox(?: developer edition| nightly)?)?(?: private browsing)?$/
const COMMON_LABELS = new Set('com org net edu gov io dev app co ai'.split(' '))
const QUERY_MEMBERS = ['q', 'query', 'search_query', 'p', 'k', 's']
const TOKEN_MIN = 3

export const isFirefox = (...appsOrBundles: (string | undefined)[]): boolean =>
  appsOrBundles.some((name) => /^(?:mozilla |org\.mozilla\.)?firefox/i.test(name ?? ''))

export const openedFirefox = (receipt: ToolReceipt | undefined): boolean =>
  isFirefox(dataText(receipt, 'app'), dataText(receipt, 'bundle'))

const isGenericTitle = (title: string): boolean => GENERIC_TITLE.test(fold(title))

function tokensOf(url: URL): string[] {
  const labels = url.hostname.replace(/^www\./, '').split('.')
  return [
    ...labels.filter((label) => !COMMON_LABELS.has(label)),
    ...url.pathname.split('/').map((segment) => segment.replace(/\.[a-z\d]{1,5}$/i, '')),
    ...QUERY_MEMBERS.flatMap((member) => url.searchParams.get(member)?.split(/\s+/) ?? []),
  ]
    .map(fold)
    .filter((token) => token.length >= TOKEN_MIN)
}

function firefoxTitleMatchesTarget(title: string, targetUrl: string): boolean {
  const url = parseAddress(targetUrl)
  if (!url || isGenericTitle(title)) return false
  const tokens = tokensOf(url)
  // A host made only of common or short labels leaves no tokens, as with dev.to; then its first
  // label, "dev", is tried.
  const candidates = tokens.length > 0 ? tokens : [urlKey(targetUrl)?.host.split('.')[0] ?? '']
  return candidates.some((token) => token.length >= TOKEN_MIN && fold(title).includes(token))
}

/** Judges an address check for which no address could be read. */
export function firefoxFallback(
  expected: string,
  front: ProbeFront | null,
  receipt: ToolReceipt | undefined,
  owner: StepCheck['owner'],
): CheckReading {
  // What is in front now decides whether Firefox is concerned; the receipt is asked only when
  // there is no front reading.
  if (!(front ? isFirefox(front.app, front.bundle) : openedFirefox(receipt))) return UNREAD
  const title = front ? (front.title ?? '') : dataText(receipt, 'title')
  // From here the evidence gets weaker and the conditions stricter: a matching title needs no
  // receipt, any other page title needs a successful one, and a generic title passes only for a
  // tool's own check after Firefox was opened. No branch reports a failure, because a title cannot
  // disprove an address.
  if (firefoxTitleMatchesTarget(title, expected)) return { pass: true, observed: `firefox-title: ${title}` }
  if (!receipt?.ok) return UNREAD
  if (!isGenericTitle(title)) return { pass: true, observed: `firefox-nav: ${title}` }
  if (owner !== 'tool' || !openedFirefox(receipt)) return UNREAD
  return { pass: true, observed: title ? `firefox: ${title}` : 'firefox-open' }
}
