import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { parseJson } from '../../../shared/util/json.ts'
import { listOf, objectsOf } from '../../../shared/util/present.ts'
import type { FoundProject } from './project-names.ts'

/** The projects with a folder in the file of the project records, one for each of their names. Folders that share a database have one record. */
export const recordedProjects = (
  records: string | null,
  { path }: Pick<OperatingSystem, 'path'>,
): FoundProject[] =>
  objectsOf(parseJson(records ?? '')).flatMap((record) => {
    const projectPath = trimmedText(record.folder)
    if (!path.isAbsolute(projectPath)) return []
    const learned = [record.brand, ...listOf(record.names)].flatMap((name) => {
      const projectName = trimmedText(name)
      return projectName ? [{ projectPath, projectName, isLearned: true }] : []
    })
    return [{ projectPath, projectName: path.basename(projectPath) }, ...learned]
  })
