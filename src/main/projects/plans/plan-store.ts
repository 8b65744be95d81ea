import type { ProjectPlan, ProjectPlanUpdate } from '../../../shared/ipc/project-plans.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { StoredList } from '../../storage/stored-list.ts'
import { applyOps } from './apply-ops.ts'
import { emptyPlan, storedPlan } from './project-plan.ts'

const PLANS_MAX = 200

/** Names a project in any of the ways in which its plans may be filed. */
export interface PlanTarget {
  repoKey?: string
  projectPath?: string
  projectName?: string
}

interface OwnedPlan {
  plan: ProjectPlan
  /** The account whose work the plan tells of. */
  account?: string
}

/** The plans of the user's projects. Each account sees its own and those that were made while nobody was signed in. */
export class PlanStore {
  readonly #stored: StoredList
  #plans: OwnedPlan[] = []
  #account: string | undefined

  constructor(path: string) {
    this.#stored = new StoredList(path, 'project plans')
  }

  load(): void {
    this.#plans = this.#stored.read().flatMap((row) => {
      const plan = storedPlan(row)
      return plan ? { plan, ...presentFields({ account: textOr(asObject(row)?.account, '') }) } : []
    })
  }

  /** Sets the id of the account that is signed in. Call it before the first read and at every change. */
  setAccount(account: string | undefined): void {
    this.#account = account
  }

  /** The plan that changed last comes first. */
  list(): ProjectPlan[] {
    return this.#plans
      .filter((owned) => this.#isVisible(owned))
      .map(({ plan }) => plan)
      .sort((a, b) => b.updatedAt - a.updatedAt)
  }

  /** Returns the plans that have changed. */
  update(updates: readonly ProjectPlanUpdate[], now = Date.now()): ProjectPlan[] {
    const changed = new Set<string>()
    for (const update of updates) {
      const { projectId, projectName, projectPath, repoKey, ops } = update
      const known = this.#plans.find((owned) => owned.plan.projectId === projectId && this.#isVisible(owned))
      const plan = known
        ? {
            ...known.plan,
            ...presentFields({ projectPath, repoKey }),
            projectName: projectName || known.plan.projectName,
          }
        : emptyPlan(update, now)
      const next = applyOps(plan, ops, now)
      if (next === plan) continue
      const account = this.#account ?? known?.account
      const owned = { plan: next, ...presentFields({ account }) }
      this.#plans = [...this.#plans.filter((each) => each !== known), owned].slice(-PLANS_MAX)
      changed.add(projectId)
    }
    if (changed.size > 0) this.#save()
    return this.list().filter(({ projectId }) => changed.has(projectId))
  }

  /** Returns whether the project had a plan. */
  remove({ repoKey, projectPath, projectName }: PlanTarget): boolean {
    const isTarget = ({ plan }: OwnedPlan) =>
      (!!repoKey && (plan.repoKey === repoKey || plan.projectId === `repo:${repoKey}`)) ||
      (!!projectPath && (plan.projectPath === projectPath || plan.projectId === `path:${projectPath}`)) ||
      (!!projectName && plan.projectId === `name:${projectName.toLowerCase()}`)
    const kept = this.#plans.filter((owned) => !(this.#isVisible(owned) && isTarget(owned)))
    if (kept.length === this.#plans.length) return false
    this.#plans = kept
    this.#save()
    return true
  }

  /** Removes the advisor's notes, which quote what the user has said. Returns whether there were any. */
  dropNotes(): boolean {
    let isChanged = false
    this.#plans = this.#plans.map((owned) => {
      const actions = owned.plan.actions.filter(({ source }) => source !== 'cto')
      if (!this.#isVisible(owned) || actions.length === owned.plan.actions.length) return owned
      isChanged = true
      return { ...owned, plan: { ...owned.plan, actions } }
    })
    if (isChanged) this.#save()
    return isChanged
  }

  #isVisible({ account }: OwnedPlan): boolean {
    return account === undefined || account === this.#account
  }

  #save(): void {
    this.#stored.write(this.#plans.map(({ plan, account }) => ({ ...plan, ...presentFields({ account }) })))
  }
}
