/*
 * Keeps the asker's scope under a new id for each request, in separate maps for suggestions and
 * dictations. A reply is looked up by its id; a suggestion is forgotten with its first reply, a
 * dictation with its last phase.
 */
import { asObject, textOr } from '../../../shared/util/json.ts'

const MAX_PENDING = 32
const SCOPE_MAX_CHARS = 200
const NOBODY = 'nobody'

/** Remembers who made each request, and stamps the replies that carry its id with that scope. */
export function createSessionReplyScope(newId: () => string) {
  const suggestions = new Map<string, string>()
  const dictations = new Map<string, string>()

  function remember(scopes: Map<string, string>, scope: unknown): string {
    const id = newId()
    scopes.set(id, (typeof scope === 'string' && scope.slice(0, SCOPE_MAX_CHARS)) || NOBODY)
    // A Map keeps the order of insertion, so its first key is the oldest. Each call adds one entry
    // at most, so removing one is enough.
    if (scopes.size > MAX_PENDING) scopes.delete(scopes.keys().next().value!)
    return id
  }

  function take(scopes: Map<string, string>, id: string, isLast: boolean): string {
    const scope = scopes.get(id) ?? NOBODY
    if (isLast) scopes.delete(id)
    return scope
  }

  return {
    suggestAsked: (scope: unknown) => remember(suggestions, scope),
    suggestReplied(payload: unknown) {
      const reply = asObject(payload) ?? {}
      // The scope comes after the spread, so it replaces one that the reply brought along.
      return { ...reply, scope: take(suggestions, textOr(reply.requestId, ''), true) }
    },
    dictateAsked: (scope: unknown) => remember(dictations, scope),
    /** Returns the id of the scope's dictation until that is over. */
    dictationOf: (scope: unknown) => [...dictations].find(([, asker]) => asker === scope)?.[0],
    dictationRelayed<Relay extends { captureId: string; phase: string }>(relay: Relay) {
      const isLast = relay.phase === 'final' || relay.phase === 'cancel'
      return { ...relay, scope: take(dictations, relay.captureId, isLast) }
    },
  }
}
