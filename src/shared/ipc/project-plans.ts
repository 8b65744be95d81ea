import './ipc.ts'

export type PlanStatus = 'open' | 'done' | 'dropped'

export interface PlanGoal {
  id: string
  text: string
  status: PlanStatus
  /** "stated" when the user stated it. */
  source: string
  confirmed: boolean
  evidence?: string
  dueAt?: number
  createdAt: number
  updatedAt: number
}

/** A row of a project's plan: a suggestion, a report to read or finished work. */
export interface PlanAction {
  id: string
  /** Chosen by the writer, who changes the row by it later. */
  key: string
  text: string
  status: PlanStatus
  why?: string
  /** The ask that does it. */
  ask?: string
  tryLabel?: string
  question?: string
  /** Who would do it. */
  owner?: string
  /** "cto", "task" or "watcher" */
  source?: string
  ctoKind?: string
  badge?: string
  doneEvidence?: string
  reportPath?: string
  createdAt: number
  updatedAt: number
}

export interface ProjectPlan {
  version: number
  /** "path:" and a folder, "repo:" and a repository, or "name:" and a lower-case name. */
  projectId: string
  projectName: string
  projectPath?: string
  repoKey?: string
  goals: PlanGoal[]
  actions: PlanAction[]
  /** Goals that the user has dropped, which must not be offered again. */
  suppressed: string[]
  updatedAt: number
}

export type PlanOp =
  /** Adds the row, or replaces the one with this key. Any other field of an action may be given. */
  | ({ op: 'upsertAction'; key: string } & Record<string, string>)
  | { op: 'setActionStatus'; key: string; status: string; evidence?: string }
  | { op: 'setGoalStatus'; goalId: string; status: 'done' | 'dropped' }
  | { op: 'confirmGoal'; goalId: string }

/** Changes to one project's plan. */
export interface ProjectPlanUpdate {
  projectId: string
  projectName: string
  projectPath?: string
  repoKey?: string
  ops: PlanOp[]
}

declare module './ipc.ts' {
  interface BackgroundOps {
    'jarn:projectPlans:list': () => ProjectPlan[]
    /** Returns all plans after the change. */
    'jarn:projectPlans:update': (updates: ProjectPlanUpdate[]) => ProjectPlan[]
  }
  interface BackgroundEvents {
    'jarn:projectPlans:changed': (plans: ProjectPlan[]) => void
  }
}
