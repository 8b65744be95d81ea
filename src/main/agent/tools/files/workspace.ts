import type { KnownFolders, SystemName } from '../../../../platform/operating-system.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { Picture } from '../../../documents/picture.ts'
import type { BlockedFolders } from '../../../safety/blocked-folders/blocked-folders.ts'
import type { WriteUserFile } from '../../../storage/user-files.ts'
import { createPathAccess } from './paths/access.ts'
import { homeOf } from './paths/home.ts'
import { rootFolderOf } from './paths/root-folders.ts'
import type { TakeScreenshot } from './take-screenshot.ts'

const WORKED_ASKS_MAX = 50
const CHECKED_MAX = 50

export interface FilesDeps {
  home: string
  knownFolders?: KnownFolders
  system: SystemName
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath' | 'within'>
  /** Whether the file is a text of Jarn's own, which may be read wherever it lies. */
  isOwnText?(path: string): boolean
  trash(path: string): Promise<void>
  writeFile: WriteUserFile
  indexSearch(args: readonly string[]): Promise<string[]>
  takeScreenshot: TakeScreenshot
  /** Shows the planner a picture in its next turn. Returns the picture's id. */
  showPicture(askId: string, picture: Picture): string
}

export type Workspace = ReturnType<typeof createWorkspace>

/** What the actions of the files tool share for the life of the tool. */
export function createWorkspace(deps: FilesDeps) {
  const home = homeOf(deps.home, deps.knownFolders)
  const locks = new Map<string, Promise<unknown>>()
  const worked = new Map<string, Set<string>>()
  const checked = new Map<string, string>()

  return {
    ...deps,
    home,
    access: createPathAccess(home, deps.blockedFolders.isBlockedPath, deps.isOwnText),
    /** By real path, the digest of each file that holds nothing but what the tool wrote. */
    written: new Map<string, string>(),
    workedIn: (askId: string): ReadonlySet<string> | undefined => worked.get(askId),

    /** Remembers the state of the file that a step will replace, from before the user is asked about the step. */
    noteChecked: (askId: string, stepId: string, stamp: string) =>
      setNewest(checked, `${askId} ${stepId}`, stamp, CHECKED_MAX),
    takeChecked(askId: string, stepId: string): string | undefined {
      const key = `${askId} ${stepId}`
      const stamp = checked.get(key)
      checked.delete(key)
      return stamp
    },

    noteWorked(askId: string, path: string): void {
      const root = rootFolderOf(path, home)
      if (root) setNewest(worked, askId, new Set(worked.get(askId)).add(root), WORKED_ASKS_MAX)
    },

    /** Runs the operation after every earlier one with the same key. */
    async withLock<Result>(key: string, operation: () => Promise<Result>): Promise<Result> {
      const result = (locks.get(key) ?? Promise.resolve()).then(operation)
      const tail = result.catch(() => {})
      locks.set(key, tail)
      try {
        return await result
      } finally {
        if (locks.get(key) === tail) locks.delete(key)
      }
    },
  }
}
