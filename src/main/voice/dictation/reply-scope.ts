import { asObject } from '../../../shared/util/json.ts'

const MAX_PENDING = 32
const SCOPE_MAX_CHARS = 200
const NOBODY = 'nobody'

/** Remembers who made each request, and stamps the replies that carry its id with that scope. */
export function createSessionReplyScope(newId: () => string) {
  const suggestions = new Map<unknown, string>()
  const dictations = new Map<unknown, string>()

  function remember(scopes: Map<unknown, string>, scope: unknown): string {
    const id = newId()
    scopes.set(id, (typeof scope === 'string' && scope.slice(0, SCOPE_MAX_CHARS)) || NOBODY)
    if (scopes.size > MAX_PENDING) scopes.delete(scopes.keys().next().value)
    return id
  }

  function take(scopes: Map<unknown, string>, id: unknown, isLast: boolean): string {
    const scope = scopes.get(id) ?? NOBODY
    if (isLast) scopes.delete(id)
    return scope
  }

  return {
    suggestAsked: (scope: unknown) => remember(suggestions, scope),
    suggestReplied(payload: unknown) {
      const reply = asObject(payload) ?? {}
      return { ...reply, scope: take(suggestions, reply.requestId, true) }
    },
    dictateAsked: (scope: unknown) => remember(dictations, scope),
    dictationRelayed<Relay extends { captureId: string; phase: string }>(relay: Relay) {
      const isLast = relay.phase === 'final' || relay.phase === 'cancel'
      return { ...relay, scope: take(dictations, relay.captureId, isLast) }
    },
  }
}
