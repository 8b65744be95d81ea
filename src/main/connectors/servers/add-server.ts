/*
 * Takes an address that the user typed through a series of checks, finds out how the server wants
 * people to sign in, stores a record of it and connects. The order matters: the destination is
 * checked before a request goes out, and the record is written after all checks have passed. One
 * set of destination rules applies to the typed address and to those the server publishes later.
 * Expected problems come back as refusals with a text for the user, and a failed connection takes
 * the stored record away again.
 */
import type { Network } from '../../../platform/network.ts'
import type { CustomServerRecord } from '../../../shared/connectors/custom-server.ts'
import { CUSTOM_SERVER_PRESETS } from '../../../shared/connectors/presets.ts'
import type { AddServerRequest, AddServerResult } from '../../../shared/connectors/requests.ts'
import { registeredClientId } from '../../../shared/replies/client-id.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { destinationProblem, PRIVATE_DESTINATION } from '../../network/destination.ts'
import { guardedFetch } from '../../network/guarded-fetch.ts'
import { checkServerUrl, NOT_PUBLIC } from '../../network/server-url.ts'
import { connectUnavailable } from '../catalog/connector-catalog.ts'
import type { Catalog } from '../contract/catalog.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import { ConnectorAuthError } from '../contract/errors.ts'
import { chooseAuth, refused } from './choose-auth.ts'
import { probeServer, type ServerSignIn } from './probe-server.ts'
import { redirectedAddress } from './redirected-address.ts'
import { matchCatalog, safeRemoteUrl } from './server-address.ts'
import { customServerName, freeServerId } from './server-names.ts'
import { customEntry, type ImportedServerStore } from './server-store.ts'

const MAX_ERROR_CHARS = 240

export interface AddServerDeps {
  host: Pick<ConnectorHost, 'connect'>
  catalog: Catalog
  store: ImportedServerStore
  network: Pick<Network, 'lookup' | 'connect'>
}

/** An error of the network or of a library can be long. */
const failed = (error: unknown) =>
  refused(ellipsize(messageOf(error).trim(), MAX_ERROR_CHARS) || 'Could not connect.')

/** Adds the server at an address that the user typed, and signs in to it. Nothing stays of one that fails. */
export async function addCustomServer(
  request: AddServerRequest,
  deps: AddServerDeps,
): Promise<AddServerResult> {
  const { host, catalog, store, network } = deps
  const checked = checkServerUrl(request.url)
  if (!checked.ok) return refused(checked.error)
  const { url: typed, loopback: allowLoopback } = checked
  // Both sides of a comparison go through this form. An address that has no such form is compared
  // as it stands.
  const addressOf = (url: string) => safeRemoteUrl(url) ?? url
  const preset = CUSTOM_SERVER_PRESETS.find((each) => each.url === typed)
  const secret = request.secret?.trim() ?? ''
  const typedClientId = request.clientId?.trim() ?? ''
  // An empty app ID is allowed and becomes undefined below; one that was typed but is not accepted
  // is refused, with the field named so that it can be corrected.
  const clientId = registeredClientId({ registeredClientId: typedClientId })
  if (typedClientId && !clientId)
    return refused('That app ID does not look right. It is letters and numbers only.', 'clientId')

  const known = matchCatalog(addressOf(typed), catalog)
  // A server of a service that Jarn can't sign in to yet may still be added with the user's own app ID.
  if (known && catalog.isBuiltIn(known.id) && !connectUnavailable(known))
    return refused(`${known.name} is already in your list. Connect it there.`)
  // Looks at added servers alone, since built-in services were handled just above.
  const isAdded = (url: string) =>
    catalog
      .entries()
      .some(({ id, endpoint }) => !catalog.isBuiltIn(id) && safeRemoteUrl(endpoint) === addressOf(url))
  if (isAdded(typed)) return refused('You already added this server.')

  const guard = { lookup: network.lookup, allowLoopback }
  const problem = await destinationProblem(typed, guard)
  if (problem) return refused(problem === PRIVATE_DESTINATION ? NOT_PUBLIC : problem)

  // Holds the first reason for which a request was blocked. It is filled from the callback while
  // requests run, so it has to be read after they have settled.
  let blocked: string | undefined
  const send = guardedFetch(network, {
    allowLoopback,
    onBlocked(reason) {
      blocked ??= reason
    },
  })
  const url = await redirectedAddress(send, typed)
  // The typed address may lead to a server that is already in the list under its final address, so
  // the check is repeated. From here on `url` is the one that is probed and stored.
  if (isAdded(url)) return refused('You already added this server.')
  let signIn: ServerSignIn
  try {
    signIn = await probeServer(send, url)
  } catch (error) {
    // A blocked request usually surfaces as a general network error, so the recorded reason is
    // preferred as the clearer message.
    return blocked ? refused(blocked) : failed(error)
  }
  // A recorded block ends the attempt even when the probe itself returned normally.
  if (blocked) return refused(blocked)

  const auth = await chooseAuth(signIn, {
    hasKey: secret !== '',
    hasClientId: clientId !== undefined,
    ...(preset && { clientIdHelp: preset.clientIdHelp }),
    problemOf: (published) => destinationProblem(published, guard),
  })
  // A text names the way to sign in; anything else is a finished answer for the user and is passed
  // on.
  if (typeof auth !== 'string') return auth
  const name = customServerName(request.name || preset?.name || '', url, catalog)
  // The app ID is kept just for the `registered` way. The secret is not part of this record and
  // goes straight to `connect`.
  const record: CustomServerRecord = {
    id: freeServerId({ name, url }, catalog.entries()),
    name,
    endpoint: url,
    auth,
    ...presentFields({ clientId: auth === 'registered' ? clientId : undefined, preset: preset?.id }),
  }
  // The entry is built before anything is stored, so a record that can't become one leaves nothing
  // to undo.
  const entry = customEntry(record)
  if (!entry) return refused('Jarn could not save this server.')
  // `connect` gets an id and no address, so the record has to be in the store before the call.
  store.addCustom(record)
  try {
    await host.connect(entry.id, auth === 'static' ? { secret } : {})
    return { ok: true, service: entry.id }
  } catch (error) {
    // Removes the record for every kind of failure, so that the user can try the same address
    // again without being told it was already added.
    store.remove(entry.id)
    // A server that does not support signing in without a registered app gets a request for an app
    // ID; other errors show their own shortened message.
    const needsClient =
      auth === 'oauth' && error instanceof ConnectorAuthError && error.code === 'unsupported'
    return needsClient
      ? refused(
          'This server did not let Jarn sign in on its own. Paste an app ID from its owner to try again.',
          'clientId',
        )
      : failed(error)
  }
}
