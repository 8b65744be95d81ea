/*
 * Joins the id a person had on the web site to the account that signs in here. A pending id waits
 * in the client's remembered fields until a user id is known, is then claimed for that account and
 * sent as an $identify event, and moves to the merged fields once the service accepts it. The
 * stored copy of these fields can also be read by account, without a client.
 */
import { WEB_DISTINCT_ID_RE } from '../../../shared/analytics/attribution.ts'
import {
  ANALYTICS_KEYS,
  type AnalyticsClient,
  type AnalyticsStorage,
  currentClient,
  onceConfigured,
  remember,
  withAnalytics,
} from './client.ts'

const forget = (client: AnalyticsClient) =>
  remember(client, { webDistinctId: null, webDistinctIdOwner: null })

/** Whether an id is an account's, or was joined to one. */
function isSettled(client: AnalyticsClient, id: string, owner: string | null): boolean {
  // Any of these may be null, which never matches because the id is a string.
  const { userId, mergedWebId, knownUserIds } = client
  return [userId, owner, mergedWebId, ...knownUserIds].includes(id)
}

/** Sets the web site's visitor id, and links it to the account once there is one. */
export function setWebDistinctId(raw: string): void {
  const id = raw.trim()
  if (!WEB_DISTINCT_ID_RE.test(id)) return
  onceConfigured(() =>
    withAnalytics((client) => {
      if (isSettled(client, id, client.identityOwner)) return
      // Setting the same pending id again must keep its owner, otherwise another account could
      // claim it. A different id starts without one.
      if (id !== client.webDistinctId) remember(client, { webDistinctId: id, webDistinctIdOwner: null })
      void mergeWebDistinctId(client, client.userId)
    }),
  )
}

/** Links the web visitor to the identified account. The id is kept until the service acknowledges it. */
export async function mergeWebDistinctId(client: AnalyticsClient, knownOwner: string | null): Promise<void> {
  const { userId, webDistinctId: id, webDistinctIdOwner: owner } = client
  // The mergingWebId check stops a second send of an id whose first one is still awaited.
  if (userId === null || id === null || id === client.mergingWebId) return
  if (isSettled(client, id, knownOwner) || (owner !== null && owner !== userId)) {
    forget(client)
    return
  }
  // Claimed before the send, so that after a failure this account can retry, while another account
  // reaches the branch above and drops the id.
  if (owner === null) remember(client, { webDistinctIdOwner: userId })

  client.mergingWebId = id
  const accepted = await client.delivery.sendAcknowledged([
    {
      event: '$identify',
      properties: {
        ...client.superProps,
        distinct_id: userId,
        $anon_distinct_id: id,
        $is_identified: true,
        merge_source: 'web_deeplink',
      },
    },
  ])
  // A newer id may have begun merging during the await, and its marker must stay.
  if (client.mergingWebId === id) client.mergingWebId = null
  // Without acceptance the pending id and its owner remain for a later call. A client that was
  // replaced during the await must not be written to.
  if (!accepted || client !== currentClient()) return
  remember(client, { mergedWebId: id, mergedWebIdOwner: userId })
  // If visitor-2 was set while visitor-1 was being sent, visitor-2 stays pending.
  if (client.webDistinctId === id) forget(client)
}

/** Returns the visitor id that is linked to this account. */
export async function storedWebDistinctId(
  storage: Pick<AnalyticsStorage, 'get'>,
  userId: string,
): Promise<string | undefined> {
  // A failed read counts as a missing value, so the lookup doesn't reject.
  const read = (field: keyof typeof ANALYTICS_KEYS) =>
    storage.get(ANALYTICS_KEYS[field]).catch(() => undefined)
  const isVisitor = (id: unknown): id is string => typeof id === 'string' && WEB_DISTINCT_ID_RE.test(id)

  const [pending, owner] = [await read('webDistinctId'), await read('webDistinctIdOwner')]
  // The pending id wins over the merged one. With visitor-2 pending for ada, ada gets visitor-2,
  // and bob falls through to the merged pair.
  if (isVisitor(pending) && pending !== userId && (owner === undefined || owner === userId)) return pending
  const [merged, mergedOwner] = [await read('mergedWebId'), await read('mergedWebIdOwner')]
  return isVisitor(merged) && mergedOwner === userId ? merged : undefined
}
