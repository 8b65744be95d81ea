/*
 * Sends a body out for one account and hands back the reply only if nothing relevant changed while
 * it was out. The conditions are checked on both sides of the request: the session is on the bound
 * account, learning is on, and the store's wipe time equals the one in the binding. Any mismatch
 * gives the same refusal, so the caller can't tell the causes apart.
 */
import type { ReflectionBinding, ReflectionReply } from '../../../shared/ipc/memory.ts'
import { MEMORY_LOCAL_SCOPE } from '../../../shared/memory/scope.ts'
import { asObject, numberOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import type { Scopes } from './scopes.ts'

export interface ReflectionDeps {
  /** Resolves to null unless that user is the signed-in one. */
  accessTokenOf(userId: string): Promise<string | null>
  reflectFetch(accessToken: string, body: unknown): Promise<{ status: number; body: unknown }>
  log(line: string): void
}

const REFUSED: ReflectionReply = { status: 'refused' }

/**
 * A turn without a numeric `at` counts as time 0, so after a wipe it refuses the whole body. A
 * turn stamped exactly at the wipe counts as before it.
 */
const hasTurnBefore = (body: unknown, wipedAt: number) =>
  wipedAt !== 0 && objectsOf(asObject(body)?.thread).some(({ at }) => numberOr(at, 0) <= wipedAt)

/** Returns the call that posts a page's reflection. Nothing crosses an account change or a wipe, in either direction. */
export function createReflection(deps: ReflectionDeps, scopes: Scopes, learningEnabled: () => boolean) {
  return async function reflect(
    body: unknown,
    { account, wipedAt }: ReflectionBinding,
  ): Promise<ReflectionReply> {
    if (!account || account === MEMORY_LOCAL_SCOPE || !learningEnabled() || scopes.isStopped()) return REFUSED
    const token = await deps.accessTokenOf(account)
    const scope = await scopes.current()
    const { store } = scope
    if (!token || store.scope !== account) return REFUSED
    if (store.userModelWipedAt() !== wipedAt || hasTurnBefore(body, wipedAt)) {
      deps.log('[jarn-memory] reflection refused: the thread is from before the last memory wipe')
      return REFUSED
    }

    // A rejected request becomes status 0 and is still returned as sent, so `reflect` doesn't
    // throw for it.
    const reply = await deps.reflectFetch(token, body).catch(() => ({ status: 0, body: null }))
    // `isOpen` compares objects, so leaving the account and coming back during the request also
    // drops the reply.
    const sameAccount = (await scopes.sessionScope()) === account && scopes.isOpen(scope)
    if (sameAccount && learningEnabled() && store.userModelWipedAt() === wipedAt)
      return { status: 'sent', httpStatus: reply.status, body: reply.body }
    deps.log(
      '[jarn-memory] reflection reply dropped: the account changed or memory was wiped while it was out',
    )
    return REFUSED
  }
}
