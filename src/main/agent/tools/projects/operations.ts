import type { Projects } from '../../../projects/install.ts'
import { doctorOperations } from './doctor-operations.ts'
import { gitOperations } from './git-operations.ts'
import { importOperations } from './import-operations.ts'
import type { ProjectOperations } from './operation.ts'

/** All actions of the tool, one file for each group. */
export const projectOperations = (projects: Projects, home = ''): ProjectOperations => ({
  ...gitOperations(projects),
  ...doctorOperations(projects),
  ...importOperations(projects, home),
})
