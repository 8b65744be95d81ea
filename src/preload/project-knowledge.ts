import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IconRequest } from '../shared/ipc/project-knowledge.ts'
import type { ProjectPlan, ProjectPlanUpdate } from '../shared/ipc/project-plans.ts'
import type { IpcClient } from './client.ts'

/** What is known of the user's projects, and their plans. */
export function projectKnowledgeMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    getCodingProjects: () => invokeOp(background, 'jarn:projects:coding'),
    getProjectLinks: (folder: string) => invokeOp(background, 'jarn:projects:links', folder),
    getLocalRepoSignals: (folder: string) => invokeOp(background, 'jarn:projects:signals', folder),
    projectIcon: (request: IconRequest) => invokeOp(background, 'jarn:projects:icon', request),
    projectPlans: () => invokeOp(background, 'jarn:projectPlans:list'),
    projectPlansUpdate: (updates: ProjectPlanUpdate[]) =>
      invokeOp(background, 'jarn:projectPlans:update', updates),
    onProjectPlansChanged: (callback: (plans: ProjectPlan[]) => void) =>
      onDomainEvent(background, 'jarn:projectPlans:changed', callback),
  }
}
