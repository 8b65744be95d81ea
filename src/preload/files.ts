/*
 * Forwards file searches and requests to open or reveal a path to the main process, under the
 * `background` domain.
 */
import type { FileFindRequest } from '../shared/connectors/file-find.ts'
import { FILES_IPC } from '../shared/ipc/files.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The user's own files. */
export function fileMembers({ invokeOp }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    // Takes its channel from `FILES_IPC`, as the others do, so a rename there needs no change
    // here.
    fileFind: (request: FileFindRequest) => invokeOp(background, FILES_IPC.find, request),
    /** Shows a file in the system's file manager. */
    revealFile: (path: string) => invokeOp(background, FILES_IPC.reveal, path),
    openResultArtifact: (path: string) => invokeOp(background, FILES_IPC.openResult, path),
  }
}
