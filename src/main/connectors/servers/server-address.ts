import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { checkServerUrl } from '../../network/server-url.ts'
import type { Catalog } from '../contract/catalog.ts'

const MAX_CHARS = 2048

/**
 * The form in which addresses of servers are compared, without a login, a query and closing slashes. Returns undefined
 * for an address that can't be used, holds a key or has parts to fill in.
 */
export function safeRemoteUrl(raw: unknown): string | undefined {
  if (typeof raw !== 'string' || raw.length > MAX_CHARS || /[{}]|%7[bd]/i.test(raw)) return undefined
  const url = URL.parse(raw.trim())
  const checked = url && checkServerUrl(url.origin + url.pathname)
  return checked?.ok ? trimEndChars(checked.url, '/') : undefined
}

const hasAddress = ({ endpoint, readOnlyEndpoint }: ConnectorCatalogEntry, address: string) =>
  [endpoint, readOnlyEndpoint].some((each) => safeRemoteUrl(each) === address)

/** Finds the service to which a cleaned address belongs. */
export function matchCatalog(address: string, catalog: Catalog): ConnectorCatalogEntry | undefined {
  const { host } = new URL(address)
  return (
    catalog.entries().find((entry) => hasAddress(entry, address)) ??
    // Two servers that the user added may share a host, such as localhost.
    catalog.entries().find(({ id, endpoint }) => catalog.isBuiltIn(id) && URL.parse(endpoint)?.host === host)
  )
}
