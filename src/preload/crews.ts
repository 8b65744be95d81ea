import type { CrewAction, CrewControlInput, CrewStartInput } from '../shared/crews/controls.ts'
import type { CrewRun } from '../shared/crews/crew.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

const { background } = IPC_DOMAIN

/** Crews of several workers, for the pages that start and steer them. */
export const crewMembers = ({ invokeOp, onDomainEvent }: IpcClient) => ({
  crewStart: (input: CrewStartInput) => invokeOp(background, 'jarn:crew:start', input),
  crewList: () => invokeOp(background, 'jarn:crew:list'),
  crewControl: (crewId: string, action: CrewAction, input?: CrewControlInput) =>
    invokeOp(background, 'jarn:crew:control', crewId, action, input),
  crewFocusWatch: (crewId: string) => invokeOp(background, 'jarn:crew:focusWatch', crewId),
  /** The callback gets every crew after a change of any. */
  onCrewUpdate: (callback: (crews: readonly CrewRun[]) => void) =>
    onDomainEvent(background, 'jarn:crew:update', (crews) => callback(Array.isArray(crews) ? crews : [])),
})
