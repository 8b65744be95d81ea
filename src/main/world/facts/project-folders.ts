import { mergeById } from '../../../shared/ranking/facts.ts'
import type { WorldFact } from './fact.ts'
import { weightOfUse } from './names.ts'

const folderName = (path: string) => path.split(/[\\/]/).findLast(Boolean) ?? ''

/** The user's projects, the most used first. One whose folder has another name than the project is listed under both. */
export const projectFolders = (all: readonly WorldFact[], now: number) =>
  mergeById(all)
    .filter(({ kind }) => kind === 'repo' || kind === 'project')
    .sort((a, b) => weightOfUse(b, now) - weightOfUse(a, now))
    .flatMap(({ attrs: { name = '', path = '' } }) =>
      [...new Set([folderName(path), name])]
        .filter((projectName) => projectName && path)
        .map((projectName) => ({ projectName, projectPath: path })),
    )
