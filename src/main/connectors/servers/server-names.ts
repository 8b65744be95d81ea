import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import { capitalised, wordSet } from '../../../shared/util/words.ts'
import { LOOPBACK_HOSTS } from '../../network/private-address.ts'
import type { Catalog } from '../contract/catalog.ts'
import { cleanName } from './other-apps.ts'

const MAX_TYPED_NAME_CHARS = 48
const MAX_ID_LETTERS = 20
/** Parts of host names that say nothing about the service. */
const GENERIC_LABELS = wordSet(
  'mcp api www app apps server servers remote gateway connect ai dev prod beta sse com',
)

export function defaultServerName(url: string): string {
  const { hostname } = new URL(url)
  if (LOOPBACK_HOSTS.includes(hostname)) return 'Server on this Mac'
  const labels = hostname.split('.')
  return capitalised(labels.find((label) => /[a-z]/i.test(label) && !GENERIC_LABELS.has(label)) ?? labels[0]!)
}

/** The name that the user typed, marked when a built-in service has it too. */
export function customServerName(typed: string, url: string, catalog: Catalog): string {
  const name = cleanName(typed, MAX_TYPED_NAME_CHARS) || defaultServerName(url)
  const isTaken = catalog
    .entries()
    .filter(({ id }) => catalog.isBuiltIn(id))
    .flatMap(({ id, name: other, keywords = [], namespaces = [] }) => [id, other, ...keywords, ...namespaces])
    .some((other) => other.toLowerCase() === name.toLowerCase())
  return isTaken ? `${name} (yours)` : name
}

const lettersOf = (text: string) => text.toLowerCase().replace(/[^a-z]/g, '')

/** Returns an id that neither a service nor the tools of one have: the letters of the name, and more if need be. */
export function freeServerId(
  { name, url }: { name: string; url: string },
  entries: readonly ConnectorCatalogEntry[],
): string {
  const taken = new Set(entries.flatMap(({ id, namespaces = [] }) => [id, ...namespaces]))
  const letters = lettersOf(name) || lettersOf(defaultServerName(url)) || 'server'
  // No tool of Jarn's own begins so.
  const base = `custom${letters.slice(0, MAX_ID_LETTERS)}`
  let id = base
  for (let count = 0; taken.has(id); count++)
    id = base + String.fromCharCode(97 + (count % 26)).repeat(Math.floor(count / 26) + 1)
  return id
}
