import type { IconRequest } from '../../../../../shared/ipc/project-knowledge.ts'
import type { RoadmapDispatchRequest } from '../../../../../shared/roadmap/dispatch.ts'
import type { PhaseId } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap, RoadmapPhase, RoadmapStep } from '../../../../../shared/roadmap/roadmap.ts'

/** Which picture stands for a tool or a project. */
export type LogoRef =
  | { kind: 'none' }
  | { kind: 'provider'; id: string }
  | { kind: 'site'; host: string }
  | { kind: 'app'; name: string }
  | { kind: 'agent'; name: string }
  | ({ kind: 'project' } & IconRequest)

/** "planned" is a choice that no code shows yet. */
export type Provenance = 'detected' | 'planned' | 'inferred'

export interface ToolRef {
  id: string
  name: string
  role: 'code' | 'host' | 'domain' | 'database' | 'analytics' | 'framework'
  logo: LogoRef
  provenance: Provenance
  url?: string
}

export type ActionDispatch =
  | { kind: 'ask'; text: string }
  | { kind: 'connect'; service: string }
  /** Connects a folder with the planned project of this key. */
  | { kind: 'folder'; project: string }
  | { kind: 'assess' | 'confirm' | 'choose'; key: string }
  | { kind: 'roadmap'; request: RoadmapDispatchRequest; step: RoadmapStep }

/** The one thing that the page offers next for a project. */
export interface NextAction {
  kind: 'fix' | 'confirm' | 'choose' | 'migrate' | 'connect' | 'assess' | 'step' | 'done'
  title: string
  why: string
  cta: string
  dispatch: ActionDispatch
}

export interface FactLink {
  label: 'Connect' | 'Open'
  href?: string
  action?: NextAction
}

export type FactKey = 'code' | 'host' | 'domain' | 'database' | 'analytics'

/** "unknown" is a planned choice that is not verified yet. */
export type FactState = 'ok' | 'attention' | 'missing' | 'unknown'

export interface ProjectFact {
  key: FactKey
  label: string
  tool: ToolRef | null
  value: string
  detail: string
  state: FactState
  provenance: Provenance
  link?: FactLink
}

export interface StageCount {
  depth: number
  title: string
  done: number
  /** The phases that apply to the project. */
  total: number
  /** Those that were not assessed. */
  unknown: number
}

export interface ProjectJourney {
  stages: StageCount[]
  /** The title of the first stage with work left. */
  nextPhase: string | null
  covered: number
  total: number
}

export interface Freshness {
  verdict: 'fresh' | 'drifted' | 'stale'
  /** In milliseconds; 0 when unknown. */
  assessedAt: number
  /** The commits since then. */
  ahead: number
  dirtyFiles: number
  ageDays: number
}

/** One of the places in which a project exists. */
export interface ProjectCopy {
  tool: Pick<ToolRef, 'id' | 'name' | 'logo'>
  /** Its folder or address. */
  location: string
  /** The user edits this one. */
  canonical: boolean
  deployedFrom: boolean
}

export interface ProjectView {
  key: string
  name: string
  /** Empty unless the live site was reached. */
  domainHost: string
  stage: string
  stageLabel: string
  summary: string
  provenance: Provenance
  mark: LogoRef
  /** Code, hosting, live site, database and analytics, in this order. */
  facts: ProjectFact[]
  stack: ToolRef[]
  /** Empty for a project of the service's roadmaps, which each know one place. */
  copies: ProjectCopy[]
  next: NextAction
  attention: { text: string; factKey: FactKey }[]
  journey: ProjectJourney
  freshness: Freshness
  roadmap: ProjectRoadmap
}

export interface ProjectCard
  extends Pick<ProjectView, 'key' | 'name' | 'mark' | 'domainHost' | 'stageLabel' | 'stack' | 'provenance'> {
  /** Null when a live address is known but was not reached. */
  live: boolean | null
  nextTitle: string
  attention: number
  /** Empty when it has none on this computer. */
  folder: string
}

/** Who does a step: Jarn, the user with Jarn's help, or the user alone. */
export interface StepAbility {
  kind: 'do' | 'show' | 'none'
  /** The label of the step's button; empty when the step is the user's. */
  shortLabel: string
  why: string
}

/** How certain it is that a step is done, from the weakest: not done, found in the files, seen working. */
export const CONFIDENCE_ORDER = ['open', 'present', 'verified'] as const
export type ConfidenceTier = (typeof CONFIDENCE_ORDER)[number]

/** The state of one phase of the graph for one project. */
export interface NodeState {
  id: PhaseId
  phase: RoadmapPhase | null
  status: RoadmapPhase['status'] | null
  evidence: string[]
  total: number
  done: number
  /** The weakest confidence among its steps. */
  tier: ConfidenceTier
  /** It was not assessed. */
  unknown: boolean
  /** It does not apply to the project. */
  na: boolean
  /** Nothing of it holds up the phases that build on it. */
  satisfied: boolean
}
