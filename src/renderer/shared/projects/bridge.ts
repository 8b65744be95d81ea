import type { ProjectPlanUpdate } from '../../../shared/ipc/project-plans.ts'
import type { ProjectContribution } from '../../../shared/ipc/registry.ts'
import type { ReadEvidence } from '../../../shared/memory/evidence.ts'
import type { GitSince, ProjectRoadmap } from './roadmap/project-status.ts'

/** What the pages ask the main process about the user's projects. They work without any of it. */
export interface ProjectBridge {
  /** "dep:" and a package, "fn:" and a function name, or a file name. */
  getLocalRepoSignals?(folder: string): Promise<unknown>
  getCodingProjects?(): Promise<{ name: string; path: string; packages?: string[] }[]>
  getProjectLinks?(folder: string): Promise<{ service: string; url: string }[]>
  getGitSince?(folder: string, commit: string | undefined): Promise<GitSince>
  memoryEvidence?: ReadEvidence
  /** Adds what a page has learned to the project records. */
  contributeProject?(claim: ProjectContribution): Promise<unknown>
  projectPlansUpdate?(updates: ProjectPlanUpdate[]): Promise<unknown>
  roadmapGet?(): Promise<{
    signedOut?: boolean
    ok?: boolean
    store?: { projects?: Record<string, ProjectRoadmap> } | null
  }>
}
