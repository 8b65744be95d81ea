/*
 * Gives a page its questions about projects and repositories, and lets it read and update plans.
 * Requests go to the background domain, except that contributeProject goes to workspaces, so a new
 * method needs the domain that belongs to its channel. Plans can be pulled with projectPlans or
 * followed with onProjectPlansChanged, whose callback gets a list of plans and not a single
 * change.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { GhReadAsk, RepositoryQuestion } from '../shared/ipc/project-git.ts'
import type { IconRequest, SourceRequest } from '../shared/ipc/project-knowledge.ts'
import type { ProjectPlan, ProjectPlanUpdate } from '../shared/ipc/project-plans.ts'
import type { ProjectContribution } from '../shared/ipc/registry.ts'
import type { IpcClient } from './client.ts'

/** What is known of the user's projects, and their plans. */
export function projectKnowledgeMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { background, workspaces } = IPC_DOMAIN
  return {
    getCodingProjects: (isAsked?: boolean) => invokeOp(background, 'jarn:projects:coding', isAsked),
    getProjectLinks: (folder: string) => invokeOp(background, 'jarn:projects:links', folder),
    getLocalRepoSignals: (folder: string) => invokeOp(background, 'jarn:projects:signals', folder),
    // The channel is named for history, not memory, so look for the handler under the channel's
    // name.
    memoryEvidence: (query: { ask: string }) => invokeOp(background, 'jarn:projects:history', query),
    projectIcon: (request: IconRequest) => invokeOp(background, 'jarn:projects:icon', request),
    /** Since a commit, or the latest. */
    getGitSince: (folder: string, commit?: string | null) =>
      invokeOp(background, 'jarn:projects:gitSince', folder, commit),
    getRepositoryAnswer: (question: RepositoryQuestion) =>
      invokeOp(background, 'jarn:projects:gitAnswer', question),
    getPullRequestAnswer: (ask: GhReadAsk) => invokeOp(background, 'jarn:projects:pullRequests', ask),
    readLocalSources: (request: SourceRequest) => invokeOp(background, 'jarn:source:read', request),
    // Takes the same request type as readLocalSources, so one request can be used first to check
    // and then to read.
    localSourcesExist: (request: SourceRequest) => invokeOp(background, 'jarn:source:exists', request),
    contributeProject: (claim: ProjectContribution) => invokeOp(workspaces, 'jarn:project:contribute', claim),
    projectPlans: () => invokeOp(background, 'jarn:projectPlans:list'),
    // Takes a list, so several updates can travel in one call.
    projectPlansUpdate: (updates: ProjectPlanUpdate[]) =>
      invokeOp(background, 'jarn:projectPlans:update', updates),
    onProjectPlansChanged: (callback: (plans: ProjectPlan[]) => void) =>
      onDomainEvent(background, 'jarn:projectPlans:changed', callback),
  }
}
