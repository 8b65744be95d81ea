/*
 * Turns the addresses of a catalog entry into sign-in server metadata, once the issuer matches
 * exactly and each endpoint is https, or http on this computer.
 */
import type { PinnedSignInServer } from '../../../shared/connectors/catalog-entry.ts'
import { ConnectorAuthError } from '../contract/errors.ts'

function isSecure(address: string): boolean {
  // An address that can't be parsed gives null here, and so counts as not secure.
  const url = URL.parse(address)
  const isLocal = url?.hostname === '127.0.0.1' || url?.hostname === 'localhost'
  return url?.protocol === 'https:' || (url?.protocol === 'http:' && isLocal)
}

/** The metadata of a sign-in server whose addresses stand in the catalog, so that nothing has to be fetched. */
export function pinnedServer(issuer: string, pinned: PinnedSignInServer) {
  const { authorizationEndpoint, tokenEndpoint, revocationEndpoint } = pinned
  // The revocation endpoint is optional. Without one, the token endpoint is checked twice, which
  // changes nothing.
  const endpoints = [authorizationEndpoint, tokenEndpoint, revocationEndpoint ?? tokenEndpoint]
  if (pinned.issuer !== issuer || !endpoints.every(isSecure))
    throw new ConnectorAuthError('This service did not publish its sign-in server details.', 'discovery')
  return {
    issuer,
    authorization_endpoint: authorizationEndpoint,
    token_endpoint: tokenEndpoint,
    ...(revocationEndpoint && { revocation_endpoint: revocationEndpoint }),
    code_challenge_methods_supported: ['S256'],
  }
}
