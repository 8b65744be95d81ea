/*
 * Lists, tiles and moves windows by passing each call straight on under the `workspaces` domain.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { Frame, WindowTarget } from '../shared/ipc/windows.ts'
import type { IpcClient } from './client.ts'

/** The windows of the user's applications. */
export function createJarnWindows({ invokeOp }: IpcClient) {
  const { workspaces } = IPC_DOMAIN
  return {
    list: () => invokeOp(workspaces, 'jarn:windows:list'),
    // `app` is passed on as undefined when left out; no application is filled in here.
    tile: (app?: string) => invokeOp(workspaces, 'jarn:windows:tile', app),
    move: (target: WindowTarget, to: Frame) => invokeOp(workspaces, 'jarn:windows:move', target, to),
  }
}
