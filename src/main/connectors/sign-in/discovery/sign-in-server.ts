/*
 * Finds the metadata of a sign-in server from its issuer address and reduces it to the fields that
 * a sign-in uses. The candidate addresses are fetched one after the other, and the first document
 * that names the right issuer and has https endpoints wins. A document that is absent or can't be
 * read is passed over, while a matching one without PKCE by S256 ends the search with an error.
 * `authServerMetadata` is the strict form, for an issuer that must have metadata, and
 * `findSignInServer` leaves it to the caller what a missing server means.
 */
import type { JsonObject } from '../../../../shared/util/json.ts'
import { definedFields, listOf } from '../../../../shared/util/present.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { ConnectorAuthError } from '../../contract/errors.ts'
import { fetchDocument, isHttps, wellKnownAddresses } from './published-documents.ts'

/** What a sign-in server publishes about itself, as far as a sign-in needs it. */
export interface SignInServer {
  /**
   * Kept as the server spells it, so it may differ from the requested issuer by a closing slash.
   * Compare it with `isSameIssuer`.
   */
  issuer: string
  authorization_endpoint: string
  token_endpoint: string
  registration_endpoint?: string
  revocation_endpoint?: string
  code_challenge_methods_supported: string[]
  scopes_supported?: string[]
  client_id_metadata_document_supported?: boolean
  authorization_response_iss_parameter_supported?: boolean
}

/** Some servers write their own name now with a closing slash, now without. */
export const isSameIssuer = (one: unknown, other: unknown): boolean =>
  typeof one === 'string' && typeof other === 'string' && trimEndChars(one, '/') === trimEndChars(other, '/')

/**
 * Entries of another type are dropped one by one, so a bad entry doesn't cost the rest of the
 * list.
 */
export const textsOf = (value: unknown): string[] =>
  listOf(value).filter((each): each is string => typeof each === 'string')

/**
 * An optional address that isn't https counts as not published, where a required one makes the
 * whole document unusable.
 */
const httpsOrNone = (address: unknown) => (isHttps(address) ? address : undefined)

function readServer(document: JsonObject): SignInServer | undefined {
  const { issuer, authorization_endpoint, token_endpoint } = document
  // Undefined lets the caller try the next address, whereas the missing S256 below throws and
  // stops the search.
  if (!isHttps(authorization_endpoint) || !isHttps(token_endpoint)) return undefined
  const methods = textsOf(document.code_challenge_methods_supported)
  if (!methods.includes('S256'))
    throw new ConnectorAuthError(
      'This sign-in server does not support PKCE, so Jarn will not use it.',
      'unsupported',
    )
  // The two flags are true just for a literal `true`, so a text such as "true" counts as no.
  return definedFields({
    issuer: String(issuer),
    authorization_endpoint,
    token_endpoint,
    registration_endpoint: httpsOrNone(document.registration_endpoint),
    revocation_endpoint: httpsOrNone(document.revocation_endpoint),
    code_challenge_methods_supported: methods,
    scopes_supported: textsOf(document.scopes_supported),
    client_id_metadata_document_supported: document.client_id_metadata_document_supported === true,
    authorization_response_iss_parameter_supported:
      document.authorization_response_iss_parameter_supported === true,
  })
}

/** Returns undefined when the issuer publishes nothing. Throws when what it publishes can't be used. */
export async function findSignInServer(
  send: typeof fetch,
  issuer: string,
  isIssuer = (published: unknown) => isSameIssuer(published, issuer),
): Promise<SignInServer | undefined> {
  // Without the closing slash, the last address below can't get a double one.
  const bare = trimEndChars(issuer, '/')
  const addresses = new Set([
    ...wellKnownAddresses(issuer, 'oauth-authorization-server'),
    ...wellKnownAddresses(issuer, 'openid-configuration'),
    `${bare}/.well-known/openid-configuration`,
  ])
  let namedAnother = false
  for (const address of addresses) {
    const document = await fetchDocument(send, address)
    if (!document) continue
    if (isIssuer(document.issuer)) {
      const server = readServer(document)
      if (server) return server
    } else {
      // One host may have several issuers, and then the host's own document is about another one.
      namedAnother = true
    }
  }
  // Raised after all addresses have been tried, because a later document may still be the right
  // one.
  if (namedAnother)
    throw new ConnectorAuthError('The sign-in server identified itself as a different issuer.', 'discovery')
  return undefined
}

export async function authServerMetadata(send: typeof fetch, issuer: string): Promise<SignInServer> {
  const server = await findSignInServer(send, issuer)
  if (!server)
    throw new ConnectorAuthError('This service did not publish its sign-in server details.', 'discovery')
  return server
}
