import type { PhaseId } from './phase-graph.ts'

export interface RoadmapStep {
  /** Unique within the project. */
  id: string
  title: string
  detail: string
  /** The request that hands the step to Jarn. A blank one can't be handed over. */
  ask: string
  status: 'pending' | 'done'
  /** An ISO 8601 time, as are all times here. */
  done_at: string | null
  /** How certain the service is of the status: "open", "present", "verified" … */
  confidence: string
  playbook?: unknown
  learning_path?: unknown
}

export interface RoadmapPhase {
  id: PhaseId
  title: string
  status: 'done' | 'partial' | 'missing'
  /** What was found, such as a file or a package. */
  evidence: string[]
  steps: RoadmapStep[]
}

/** The service's assessment of one project. */
export interface ProjectRoadmap {
  version: number
  generated_at: string
  repo: {
    /** The project's key: "owner/name", "local:" and a folder's name, or "idea:" and a name. */
    full_name: string
    default_branch: string
    /** The commit that was assessed; empty when unknown. */
    commit_sha: string
    installation_id: number
    project_url: string | null
    /** The project's folder on this computer. */
    project_path?: string
  }
  project_summary: string
  stack: {
    /** "unknown", in any case, means not known; also for the hosting. */
    framework: string
    hosting: string
    notable_deps: string[]
  }
  /** The tools that the user has chosen. */
  stack_plan?: StackPlan
  /** "idea", "building" and others of the service. */
  stage: string
  /** The kind of project. */
  nature: string
  live_url: string | null
  /** The service reached the live site at its last check. */
  live_url_ok: boolean
  phases: RoadmapPhase[]
}

/** All roadmaps of an account. */
export interface RoadmapStore {
  version: number
  /** The project that the user works on now. */
  active_repo: string | null
  projects: Record<string, ProjectRoadmap>
}

export const STACK_ROLES = ['frontend', 'backend', 'database', 'hosting'] as const
export type StackRole = (typeof STACK_ROLES)[number]
/** What the user wants to build a project with. */
export type StackPlan = Partial<Record<StackRole, string>>

export interface RoadmapResult {
  ok: boolean
  signedOut?: true
  /** The service has no roadmaps. */
  unavailable?: true
  /** A hosting service for repositories is connected. */
  connected?: boolean
  repos?: unknown[]
  store?: RoadmapStore | null
  /** Only in replies to a change; absent when there was nothing to save. */
  saved?: boolean
}
