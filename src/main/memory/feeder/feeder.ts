/*
 * Turns lists of tasks, jobs and plans into user model ops and applies them. The public methods
 * differ only in how they build ops; a shared runner queues the pass, reads scope and model,
 * decides which items belong to the account, and applies the result. The one state kept between
 * passes is the set of job refs from the last list.
 */
import { MEMORY_LOCAL_SCOPE } from '../../../shared/memory/scope.ts'
import type { UserModel } from '../../../shared/user-model/fold.ts'
import type { UserModelOp } from '../../../shared/user-model/ops.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { createSerialQueue } from '../../../shared/util/serial-queue.ts'
import { countOf } from '../../../shared/util/words.ts'
import { type MirroredPlan, planGoalOps } from './plan-goals.ts'
import {
  backgroundTaskOps,
  jobOps,
  jobRef,
  type MirroredJob,
  type MirroredTask,
  type Owned,
  staleTaskOps,
} from './task-ops.ts'

interface FeederDeps {
  model: {
    learningEnabled(): boolean
    scope(): Promise<string>
    getAll(): Promise<UserModel>
    apply(ops: UserModelOp[], options: { expectScope: string; expectWipedAt: number }): Promise<unknown>
  }
  now?(): number
  log?(line: string): void
}

type BuildOps = (model: UserModel, isOwned: (item: Owned) => boolean, now: number) => UserModelOp[]

/** Mirrors background tasks, scheduled jobs and plan goals into the user model. Its passes never reject. */
export class UserModelFeeder {
  readonly #deps: FeederDeps
  /** Each pass reads the model after the previous one's ops, so nothing is added twice. */
  readonly #enqueue = createSerialQueue()
  /**
   * Lets a pass tell a job that vanished from this machine's list from one that was never on it.
   * It lives in memory only, so a new instance starts with none.
   */
  #localJobRefs = new Set<string>()

  constructor(deps: FeederDeps) {
    this.#deps = deps
  }

  onBackgroundTasks(tasks: readonly MirroredTask[]): Promise<void> {
    return this.#run('background tasks', (model, isOwned, now) =>
      backgroundTaskOps(
        tasks.filter(({ memoryScope, createdAt }) => isOwned({ ownerScope: memoryScope, createdAt })),
        model,
        now,
      ),
    )
  }

  onJobs(jobs: readonly MirroredJob[]): Promise<void> {
    return this.#run('jobs', (model, isOwned, now) => {
      const owned = jobs.filter(isOwned)
      const ops = jobOps(owned, model, now, this.#localJobRefs)
      // Replaced only after `jobOps` has compared the new list with the previous refs.
      this.#localJobRefs = new Set(owned.map(({ id }) => jobRef(id)))
      return ops
    })
  }

  onPlans(plans: readonly MirroredPlan[]): Promise<void> {
    // Goals are filtered one by one, so a plan can be passed on with an empty list.
    return this.#run('plan goals', (model, isOwned) =>
      planGoalOps(
        plans.map((plan) => ({ ...plan, goals: plan.goals.filter(isOwned) })),
        model,
      ),
    )
  }

  sweep(): Promise<void> {
    return this.#run('stale sweep', (model, _isOwned, now) => staleTaskOps(model, now))
  }

  #run(name: string, buildOps: BuildOps): Promise<void> {
    const { model: access, now = Date.now, log = console.log } = this.#deps
    return this.#enqueue(async () => {
      // Checked when the pass gets its turn, so a change of the setting also counts for passes
      // already waiting.
      if (!access.learningEnabled()) return
      const scope = await access.scope()
      const model = await access.getAll()
      const { wipedAt = 0 } = model
      // An item without an owner belongs to the local scope. After a wipe at 1000, an item created
      // at 1000 is ignored and one created at 1001 is mirrored; an unreadable date fails the
      // comparison too.
      const isOwned = ({ ownerScope, createdAt }: Owned) =>
        (ownerScope ?? MEMORY_LOCAL_SCOPE) === scope &&
        (wipedAt === 0 || new Date(createdAt).getTime() > wipedAt)
      const ops = buildOps(model, isOwned, now())
      if (ops.length === 0) return
      // Scope and wipe time may change while the pass awaits, so the ops carry the values they
      // were built from.
      await access.apply(ops, { expectScope: scope, expectWipedAt: wipedAt })
      log(`[jarn-user-model] ${name}: ${countOf(ops.length, 'op')}`)
    }).catch((error) => log(`[jarn-user-model] ${name} failed: ${messageOf(error)}`))
  }
}
