/*
 * Lists, adds and finds project folders through the `background` domain; each call returns the
 * main process's answer, and no list is kept here that could go stale.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The folders of the user's projects. */
export function backgroundProjectMembers({ invokeOp }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    getBackgroundProjects: () => invokeOp(background, 'jarn:backgroundProjects:list'),
    addBackgroundProject: (path: string) => invokeOp(background, 'jarn:backgroundProjects:add', path),
    findBackgroundProjects: (query: string) => invokeOp(background, 'jarn:backgroundProjects:find', query),
  }
}
