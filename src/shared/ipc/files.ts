/*
 * Types the background operations that find, show and open files, and those that keep the list of
 * blocked folders. Reading, blocking and unblocking each answer with a folder list, so a page can
 * redraw from the reply.
 */
import type { FileFindRequest, FileFindResult } from '../connectors/file-find.ts'

/**
 * Test `ok` first: `error` exists only on a failure and `revealed` only on a success.
 */
type FileOutcome = { ok: true; revealed?: true } | { ok: false; error: string }

export const FILES_IPC = {
  find: 'jarn:fileFind',
  reveal: 'jarn:fileReveal',
  openResult: 'jarn:resultArtifact:open',
  blockedFolders: 'jarn:privacy:blockedFolders:get',
  blockFolder: 'jarn:privacy:blockedFolders:add',
  unblockFolder: 'jarn:privacy:blockedFolders:remove',
} as const

declare module './ipc.ts' {
  interface BackgroundOps {
    [FILES_IPC.find]: (request: FileFindRequest) => FileFindResult
    /** Shows a file in the file manager. */
    [FILES_IPC.reveal]: (path: string) => FileOutcome
    [FILES_IPC.openResult]: (path: string) => FileOutcome
    [FILES_IPC.blockedFolders]: () => { folders: readonly string[] }
    /** Without a path, the user chooses the folder. */
    [FILES_IPC.blockFolder]: (path?: string) => { folders: readonly string[]; error?: string }
    [FILES_IPC.unblockFolder]: (path: string) => { folders: readonly string[] }
  }
}
