/*
 * Picks at most three labelled https links out of the action log of an ask. Addresses are gathered
 * as plain text, noted lists before the rest, and lose their trailing punctuation. Then known API
 * addresses are swapped for human pages, repeats merge and the list is ranked. Nothing is kept
 * between calls.
 */
import { humanUrlForApiUrl, isMachineApiUrl } from '../../../../shared/asks/machine-urls.ts'
import type { AskLink } from '../../../../shared/loop/outcome.ts'
import { ADDRESS_REST } from '../../../../shared/util/address-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { type ActionLogEntry, entriesOf } from '../action-log/entries.ts'

const LINKS_MAX = 3
const TRAILING = `.,;:'"!?]>`
const MARKER_RE = /\[(?:image|favicon):\s*https?:\/\/[^\]\s]+\]/gi
const ADDRESS_RE = new RegExp(`https://${ADDRESS_REST}`, 'gi')

/** The states of a step that did nothing. */
export const UNDONE_STATES = ['failed', 'skipped', 'blocked', 'declined']

const addressesIn = (text: string): string[] => text.replace(MARKER_RE, ' ').match(ADDRESS_RE) ?? []

function withoutTrailing(address: string): string {
  let text = trimEndChars(address, TRAILING)
  while (text.endsWith(')') && text.split('(').length < text.split(')').length)
    text = trimEndChars(text.slice(0, -1), TRAILING)
  return text
}

/** The addresses that the loop noted, then those in the steps and answers. */
function mentionedAddresses(entries: readonly ActionLogEntry[]): string[] {
  const noted = entriesOf(entries, 'artifact')
    .flatMap(({ kind, text = '' }) => (kind === 'url' ? text.split('\n') : []))
    .flatMap((line) => {
      // When the head before the dash is an https address, the note after it is not searched.
      const head = line.split(' — ')[0]!.trim()
      return /^https:\/\//i.test(head) ? head : addressesIn(line)
    })
  const seen = entries.flatMap((entry) => {
    if (entry.t === 'artifact' && entry.kind === 'text') return addressesIn(entry.text ?? '')
    if (entry.t !== 'step' || UNDONE_STATES.includes(entry.result.state)) return []
    return addressesIn(`${entry.target ?? ''}\n${entry.result.out ?? ''}`)
  })
  return [...noted, ...seen].map(withoutTrailing)
}

/** The web pages that an ask found or used. Addresses of machine interfaces come last. */
export function askLinks(entries: readonly ActionLogEntry[]): AskLink[] {
  const found = new Map<string, AskLink & { machine: boolean; bare: boolean }>()
  for (const address of mentionedAddresses(entries)) {
    const parsed = URL.parse(address)
    if (parsed?.protocol !== 'https:') continue
    const page = humanUrlForApiUrl(parsed)
    const url = page ?? address
    const { hostname, pathname, search } = new URL(url)
    const label = hostname.replace(/^www\./, '')
    // Setting a known key again keeps its first place in the Map, so a repeat does not change the
    // order.
    found.set(url, {
      label,
      url,
      machine: !page && isMachineApiUrl(parsed),
      bare: pathname === '/' && !search,
    })
  }
  const human = [...found.values()].filter(({ machine }) => !machine)
  const deepHosts = new Set(human.filter(({ bare }) => !bare).map(({ label }) => label))
  // The cut comes after the ranking, so a machine address shows only when fewer than three human
  // pages are left.
  return [
    ...human.filter(({ bare, label }) => !bare || !deepHosts.has(label)),
    ...[...found.values()].filter(({ machine }) => machine),
  ]
    .slice(0, LINKS_MAX)
    .map(({ label, url }) => ({ label, url }))
}
