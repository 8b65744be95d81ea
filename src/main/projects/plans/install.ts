import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { ProjectPlanUpdate } from '../../../shared/ipc/project-plans.ts'
import { MEMORY_LOCAL_SCOPE } from '../../../shared/memory/scope.ts'
import type { UserModel } from '../../../shared/user-model/fold.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitToWindows, type WindowTarget } from '../../ipc/domain-events.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { type MirroredPlan, planUpdatesFromModel } from '../../memory/feeder/plan-goals.ts'
import { PlanStore, type PlanTarget } from './plan-store.ts'
import { PLAN_UPDATES } from './update-schema.ts'

interface PlansDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Pick<Lifecycle, 'keep' | 'onStart' | 'onAccountChange'>
  /** The id of the account that is signed in. */
  account(): Promise<string | undefined>
  /** The pages that show plans. */
  windows(): (WindowTarget | null)[]
  /** Mirrors the goals of the plans into the user model. */
  onPlans(plans: MirroredPlan[]): Promise<unknown>
  /** The goals in it may have changed since the plans did. */
  userModel(): Promise<UserModel>
}

/** The plans of the user's projects: suggestions, reports to read, finished work and goals. */
export function installProjectPlans(deps: PlansDeps) {
  const { platform, lifecycle, account, windows, onPlans, userModel } = deps
  const { messages } = platform
  const forget = () => store.dropNotes() && announce()
  const store: PlanStore = new PlanStore(lifecycle.keep('projectPlans', { memory: forget }))
  let isLoaded = false
  let ownerScope = MEMORY_LOCAL_SCOPE

  const announce = (): void => {
    const shown = windows().filter((window) => window !== null)
    emitToWindows(shown, IPC_DOMAIN.background, 'jarn:projectPlans:changed', store.list())
  }
  const changed = (): void => {
    void onPlans(
      store.list().map((plan) => ({ ...plan, goals: plan.goals.map((goal) => ({ ...goal, ownerScope })) })),
    )
    announce()
  }
  /** Takes over the goals that the user has confirmed, reached or dropped elsewhere. */
  async function readGoals(): Promise<void> {
    const model = await userModel().catch(() => null)
    if (model && store.update(planUpdatesFromModel(model, store.list())).length > 0) announce()
  }
  async function readAccount(): Promise<void> {
    const accountId = await account().catch(() => undefined)
    store.setAccount(accountId)
    ownerScope = accountId ?? MEMORY_LOCAL_SCOPE
  }

  lifecycle.onAccountChange('projects', async () => {
    await readAccount()
    announce()
  })
  lifecycle.onStart('project plans', async () => {
    await readAccount()
    store.load()
    isLoaded = true
    const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
    handle('jarn:projectPlans:list', { callers: TASK_PAGES }, async () => {
      await readGoals()
      return store.list()
    })
    handle('jarn:projectPlans:update', { callers: TASK_PAGES, args: [PLAN_UPDATES] }, (_event, updates) => {
      if (store.update(updates as ProjectPlanUpdate[]).length > 0) changed()
      return store.list()
    })
  })

  return {
    /** Null until the plans are loaded. */
    getPlans: () => (isLoaded ? store : null),
    /** Call it after a change of the plans in the store. */
    announcePlans: changed,
    /** Removes a project's plans. Returns whether it had any. */
    removePlans(target: PlanTarget): boolean {
      const isRemoved = isLoaded && store.remove(target)
      if (isRemoved) changed()
      return isRemoved
    },
  }
}
