/*
 * Takes a service from its catalog entry to the tokens and connection fields that the caller can
 * store. It finds the sign-in server, settles the scopes, resolves a client, and passes all of
 * this to `authorize` with an open loopback callback. A client that registers needs the callback's
 * address early, while others get theirs after the client is known.
 */
import { definedFields, presentFields } from '../../../shared/util/present.ts'
import type { LoopbackCallback, SignIn, SignInRequest } from '../contract/sign-in.ts'
import { authorize, untilCancelled } from './authorize.ts'
import { createClientMetadataCheck } from './client/client-metadata.ts'
import { resolveClient } from './client/resolve-client.ts'
import { OFFLINE_ACCESS, requestScopes, splitScopes } from './client/scopes.ts'
import { type Discovery, discover } from './discovery/discover.ts'
import { authServerMetadata, isSameIssuer } from './discovery/sign-in-server.ts'
import { requireExchange } from './exchange/backend-exchange.ts'
import { edgeRedeemCode } from './exchange/exchanged-tokens.ts'
import { pinnedServer } from './pinned-server.ts'

const CONSENT = { prompt: 'consent' }

/** Many sign-in servers give a refresh token only after a consent, and Google only when it is asked for one as well. */
function extraParameters(issuer: string, scopes: readonly string[]): Record<string, string> | undefined {
  if (isSameIssuer(issuer, 'https://accounts.google.com')) return { access_type: 'offline', ...CONSENT }
  return scopes.includes(OFFLINE_ACCESS) ? CONSENT : undefined
}

interface SignInDeps {
  /** The address of Jarn's client metadata document. */
  clientMetadataUrl: string
  /** The address of the product's web site. */
  siteUrl: string
  now?: () => number
}

type SignInPlace = Pick<Discovery, 'server' | 'challengeScope'> & {
  /** Absent for a service without an MCP server. */
  resource?: Discovery['resource']
}

async function findPlace({ entry, endpoint, fetch: send }: SignInRequest): Promise<SignInPlace> {
  const { authServer: issuer, pinnedSignIn } = entry
  // Without a named issuer, the service's endpoint leads to the server. With one, no `resource` is
  // returned, so the scopes and the later requests do without it.
  if (!issuer) return discover(send, endpoint)
  return {
    server: pinnedSignIn ? pinnedServer(issuer, pinnedSignIn) : await authServerMetadata(send, issuer),
  }
}

/** Creates the sign-in in the browser, for every service without one of its own. */
export function createSignIn({ clientMetadataUrl, siteUrl, now = Date.now }: SignInDeps): SignIn {
  const clientMetadataLive = createClientMetadataCheck(now)

  return async function signIn(request) {
    const { entry, readOnly, openBrowser, openCallback, onMode, signal, fetch: send } = request
    // Comes before discovery and the browser, so that a sign-in whose code could not be redeemed
    // fails at once. For an entry without `tokenExchange` it stays empty, and `authorize` gets no
    // `redeem`.
    const exchange = entry.tokenExchange && (await requireExchange(request.tokenExchange))
    const { server, resource, challengeScope } = await untilCancelled(findPlace(request), signal)
    const { read = [], write = [] } = entry.scopeSets ?? {}
    const scopes = requestScopes({
      missed: request.scopes,
      wanted: readOnly ? read : [...read, ...write],
      challenge: challengeScope,
      listed: resource?.scopes_supported,
      readOnly,
      supported: server.scopes_supported,
    })

    let callback: LoopbackCallback | undefined
    try {
      const resolving = resolveClient({
        send,
        server,
        entry,
        clientMetadataUrl,
        clientMetadataLive,
        siteUrl,
        async redirectUri() {
          callback = await openCallback({ anyPort: true })
          // The cancellation may come while the port is being opened. `untilCancelled` has then
          // already ended the sign-in and `finally` found no callback, so this late one has to be
          // closed here.
          if (signal.aborted) callback.close()
          signal.throwIfAborted()
          return callback.redirectUri
        },
      })
      const client = await untilCancelled(resolving, signal)
      onMode(client.mode)
      if (client.mode !== 'dcr') {
        // Resolving may have opened a callback on any port before it settled on another mode. That
        // one is given up first.
        callback?.close()
        // A client that was registered beforehand can come back to one port only.
        callback = await openCallback()
      }
      const { clientId } = client
      const tokens = await authorize({
        send,
        server,
        client,
        scopes,
        openBrowser,
        signal,
        now,
        callback: callback!,
        resource: resource?.resource,
        userScopes: entry.userScopes,
        extra: extraParameters(server.issuer, scopes),
        redeem:
          exchange &&
          ((code, redirectUri, verifier) =>
            edgeRedeemCode(exchange, { provider: entry.id, clientId, code, redirectUri, verifier }, now)),
      })
      const granted = splitScopes(tokens.scope)
      // Asked for `read` and granted `read admin`, this gives `admin`. If no scopes were asked
      // for, there is nothing to compare with and the list stays empty.
      const beyond = scopes.length > 0 ? granted.filter((scope) => !scopes.includes(scope)) : []
      // When the reply names no scopes, the connection records the ones that were asked for. The
      // client secret travels with the tokens and stays out of the connection fields.
      return {
        tokens: definedFields({ ...tokens, clientSecret: client.clientSecret }),
        connection: {
          authMode: client.mode,
          clientId,
          issuer: server.issuer,
          tokenEndpoint: server.token_endpoint,
          scopes: granted.length > 0 ? granted : scopes,
          ...presentFields({
            revocationEndpoint: server.revocation_endpoint,
            resource: resource?.resource,
            account: tokens.account,
            grantedBeyondAsk: beyond,
            tokenExchange: entry.tokenExchange,
          }),
        },
      }
    } finally {
      // Runs after success, failure and cancellation alike. The callback may be closed already,
      // for example after a timeout, and closing it again does no harm.
      callback?.close()
    }
  }
}
