/*
 * Lets a page read the roadmap, change its projects and folders, and dispatch steps. Requests go
 * to the background domain, while offers arrive over setup. PHASE_GRAPH is handed out beside the
 * methods as plain data, so reading it costs no request.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type {} from '../shared/ipc/roadmap.ts'
import type { RoadmapDispatchRequest, RoadmapOffer } from '../shared/roadmap/dispatch.ts'
import { PHASE_GRAPH } from '../shared/roadmap/phase-graph.ts'
import type { StackPlan } from '../shared/roadmap/roadmap.ts'
import type { IpcClient } from './client.ts'

/** Where the user's projects stand, and their next steps. */
export function roadmapMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { background, setup } = IPC_DOMAIN
  return {
    PHASE_GRAPH,
    roadmapGet: () => invokeOp(background, 'jarn:roadmap:get'),
    roadmapSetActive: (key: string) => invokeOp(background, 'jarn:roadmap:setActive', key),
    roadmapRefresh: (key: string) => invokeOp(background, 'jarn:roadmap:refresh', key),
    // The signals are typed unknown and are forwarded unchecked, so checking their shape falls to
    // the receiver.
    roadmapRefreshLocal: (name: string, folder: string, signals: unknown) =>
      invokeOp(background, 'jarn:roadmap:refreshLocal', name, folder, signals),
    roadmapLocalFolders: () => invokeOp(background, 'jarn:roadmap:folders'),
    roadmapChooseFolder: () => invokeOp(background, 'jarn:roadmap:chooseFolder'),
    // The folder has to be given even when there is none, as null. It can't simply be left out.
    roadmapRemoveProject: (key: string, folder: string | null) =>
      invokeOp(background, 'jarn:roadmap:removeProject', key, folder),
    roadmapRemoveLocalFolder: (folder: string) => invokeOp(background, 'jarn:roadmap:removeFolder', folder),
    roadmapSaveStackPlan: (key: string, plan: StackPlan) =>
      invokeOp(background, 'jarn:roadmap:saveStackPlan', key, plan),
    roadmapFromIdea: (idea: string) => invokeOp(background, 'jarn:roadmap:fromIdea', idea),
    // Accepts a full request or a bare string and sends either as it is, so the receiver has to
    // tell them apart.
    roadmapDispatchStep: (request: RoadmapDispatchRequest | string) =>
      invokeOp(background, 'jarn:roadmap:dispatch', request),
    onRoadmapOffer: (callback: (offer: RoadmapOffer | null) => void) =>
      onDomainEvent(setup, 'roadmap:offer', callback),
  }
}
