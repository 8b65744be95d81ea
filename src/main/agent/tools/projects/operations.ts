/*
 * Merges the groups of actions into one record keyed by action name, giving each group the
 * projects service or the knowledge it reads from, and one shared home object where paths need it.
 */
import type { Projects } from '../../../projects/install.ts'
import type { ProjectKnowledge } from '../../../projects/install-knowledge.ts'
import { homeOf } from '../files/paths/home.ts'
import { debugOperations } from './debug-operations.ts'
import { doctorOperations } from './doctor-operations.ts'
import { gitOperations } from './git-operations.ts'
import { githubOperations } from './github-operations.ts'
import { importOperations } from './import-operations.ts'
import type { ProjectOperations } from './operation.ts'
import { overviewOperation } from './overview-operation.ts'

/** All actions of the tool, one file for each group. */
export function projectOperations(
  projects: Projects,
  knowledge: ProjectKnowledge,
  homeFolder: string,
): ProjectOperations {
  const home = homeOf(homeFolder)
  // Names must differ between groups, since a later spread silently replaces an earlier entry of
  // the same name.
  return {
    ...gitOperations(projects),
    ...doctorOperations(projects, home),
    ...importOperations(projects, home),
    ...debugOperations(knowledge, home),
    ...githubOperations(knowledge),
    ...overviewOperation(knowledge),
  }
}
