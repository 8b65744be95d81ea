import { join } from 'node:path'
import { listProject } from '../../projects/files/list-project.ts'
import { isProtectedName } from '../../projects/files/protected-names.ts'

const LISTED = { depth: 2, offset: 0, limit: 80 }
const LEFT_OUT = new Set(['node_modules', '.git', 'dist', 'build', 'out', 'coverage', 'vendor', 'Pods'])

/** Returns the function that names the top files of a project, from which the lead learns what its parts are. */
export const createProjectOverview =
  (isBlockedPath: (path: string) => boolean) =>
  async (folder: string): Promise<string> => {
    if (isBlockedPath(folder)) return ''
    const isHidden = (path: string) => {
      const name = path.split('/').at(-1)!
      return LEFT_OUT.has(name) || isProtectedName(name) || isBlockedPath(join(folder, path))
    }
    return listProject(folder, isHidden, LISTED)
  }
