/*
 * Registers the handlers for finding, revealing and opening files and for editing the blocked
 * folders. Values from a page arrive untyped: a search passes through pageFindRequest before
 * findFiles, and a path to reveal through pathProblem before the opener. Revealing and opening use
 * the same isBlocked test, and the ops that change the list answer with the list as saved.
 */
import type { MessageEndpoint } from '../../../platform/messages.ts'
import { FILES_IPC } from '../../../shared/ipc/files.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { NO_PAGE, TASK_PAGES } from '../../ipc/own-pages.ts'
import type { BlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import { sameBlockedFolder } from '../../safety/blocked-folders/matching.ts'
import type { FindFiles } from './find-files.ts'
import { openResultArtifact, type ResultOpener } from './open-result.ts'
import { pageFindRequest, pathProblem } from './page-request.ts'

interface FileIpcDeps extends Omit<ResultOpener, 'isBlocked'> {
  messages: MessageEndpoint
  blocked: Pick<BlockedFolders, 'list' | 'isBlockedPath' | 'normalize' | 'save'>
  findFiles: FindFiles
  /** Null when the user cancels. */
  pickFolder(request: { title: string; buttonLabel: string }): Promise<string | null>
}

/** The ops with which pages find and show files, and change the list of blocked folders. */
export function registerFileIpc({ messages, blocked, findFiles, pickFolder, ...opener }: FileIpcDeps): void {
  const ipc = createDomainIpcShim(messages, IPC_DOMAIN.background)
  const forTasks = { callers: TASK_PAGES }
  // Taken off its object and passed on alone, so isBlockedPath must work without "this".
  const isBlocked = blocked.isBlockedPath

  ipc.handle(FILES_IPC.find, { callers: NO_PAGE }, async (_event, request) => {
    const result = await findFiles(pageFindRequest(request))
    const { via, hits, total, ms, timedOut, contentSkipped, noise } = result
    // Facts that don't apply are false and fall out at the join, while a noise of 0 is still
    // printed. The line tells how many hits came back, not their paths.
    const facts = [
      timedOut && ' timed-out',
      contentSkipped && ' content-skipped',
      noise !== undefined && ` noise=${noise}`,
    ]
    console.log(
      `[jarn-files] find via=${via} hits=${hits.length}/${total} ${ms}ms${facts.filter(Boolean).join('')}`,
    )
    return result
  })
  ipc.handle(FILES_IPC.reveal, forTasks, async (_event, path) => {
    const problem = pathProblem(path, isBlocked)
    if (problem) return { ok: false, error: problem }
    // pathProblem has turned away all but strings by now, so String changes nothing here.
    await opener.showInFolder(String(path))
    return { ok: true }
  })
  ipc.handle(FILES_IPC.openResult, forTasks, (_event, path) =>
    openResultArtifact(path, { ...opener, isBlocked }),
  )

  ipc.handle(FILES_IPC.blockedFolders, forTasks, () => ({ folders: blocked.list() }))
  ipc.handle(FILES_IPC.blockFolder, forTasks, async (_event, given) => {
    // A given path skips the picker. A picker that fails counts as a cancel, as both give null.
    const chosen =
      typeof given === 'string'
        ? given
        : await pickFolder({ title: 'Choose a folder to block', buttonLabel: 'Block' }).catch(() => null)
    const folder = blocked.normalize(chosen)
    if (folder) return { folders: blocked.save([...blocked.list(), folder]) }
    // A cancel is no error, so only a chosen folder that normalize turned down gets the message.
    return { folders: blocked.list(), ...(chosen !== null && { error: 'Jarn cannot block that folder.' }) }
  })
  ipc.handle(FILES_IPC.unblockFolder, forTasks, (_event, path) => {
    // The empty path is ruled out before the comparison, so it removes nothing and the same list
    // is saved again.
    const isNamed = (folder: string) =>
      typeof path === 'string' && path !== '' && sameBlockedFolder(folder, path)
    return { folders: blocked.save(blocked.list().filter((folder) => !isNamed(folder))) }
  })
}
