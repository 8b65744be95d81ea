/*
 * Reads and changes the user model of whichever scope the session is in. Changes pass through the
 * shared write queue, where the ops are filtered, compared with the state they were decided under,
 * stored, flushed and only then announced. Reads skip the queue; `apply` reads its view after its
 * own write has settled.
 */
import type { UserModelView } from '../../../shared/ipc/memory.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { countOf } from '../../../shared/util/words.ts'
import { isOver } from '../feeder/task-ops.ts'
import { forgetUserModelEntries, readUserModel, storeUserModelOps } from '../store/user-model-shard.ts'
import { type OpenScope, type Scopes, userModelViewOf } from './scopes.ts'

interface UserModelDeps {
  scopes: Scopes
  /** The queue of the memory's writes. */
  enqueue<Result>(task: () => Promise<Result>): Promise<Result>
  learningEnabled(): boolean
  log(line: string): void
}

/** What the ops were decided under. */
interface Expectation {
  expectScope?: string
  expectWipedAt?: number
}

export function createUserModelAccess({ scopes, enqueue, learningEnabled, log }: UserModelDeps) {
  const get = async () => userModelViewOf(await scopes.current())

  async function storeAndAnnounce(scope: OpenScope): Promise<void> {
    // The flush comes first: if it rejects, neither the sync nor the windows hear of a change that
    // isn't on disk.
    await scope.store.flush()
    scope.sync?.noteLocalWrite()
    scopes.announceUserModel(scope)
  }

  async function write(requested: unknown, { expectScope, expectWipedAt }: Expectation): Promise<void> {
    // With learning off only additions are dropped; the other ops still go through, so existing
    // entries can be changed.
    const ops = objectsOf(requested).filter(({ op }) => op !== 'add' || learningEnabled())
    if (ops.length === 0) return
    // The scope is resolved inside the queued task, so an account switch while the task waited is
    // noticed by the checks below.
    const scope = await scopes.current()
    const { store } = scope
    const refuse = (why: string) =>
      log(`[jarn-memory] user model write refused: decided ${why} (${countOf(ops.length, 'op')})`)
    if ((expectScope ?? store.scope) !== store.scope) return refuse('for another account')
    // Zero is a real expectation, meaning no wipe so far, so only undefined skips this check.
    if (expectWipedAt !== undefined && expectWipedAt !== store.userModelWipedAt())
      return refuse('before the last memory wipe')
    if (!storeUserModelOps(store, ops)) return
    await storeAndAnnounce(scope)
  }

  return {
    learningEnabled,
    scope: async () => (await scopes.current()).store.scope,
    get,
    /** The model without its caps. */
    getAll: async () => readUserModel((await scopes.current()).store, { all: true }),
    /** Forgets what the user no longer works on. Rejects when that could not be stored. */
    forgetEnded: () =>
      enqueue(async () => {
        const scope = await scopes.current()
        if (forgetUserModelEntries(scope.store, isOver)) await storeAndAnnounce(scope)
      }),
    /** Resolves to the view after the ops, also when they were refused or failed. */
    async apply(ops: unknown, expectation: Expectation = {}): Promise<UserModelView> {
      // A failure ends as a log line here, whereas `forgetEnded` passes it on to its caller.
      await enqueue(() => write(ops, expectation)).catch((error) =>
        log(`[jarn-memory] user model write failed: ${messageOf(error)}`),
      )
      return get()
    },
  }
}
