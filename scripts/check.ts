// Checks the given folders (everything when none is named): lint, types, imports, and their unit, integration and
// page tests. Faults outside the folders are not shown, so that several people can work in one tree.
import { existsSync } from 'node:fs'
import { relative, resolve, sep } from 'node:path'
import { ensureChromium, giveUp } from './prepare.ts'
import { checkImports, checkLint, checkTypes, printSteps, stepOf } from './static-checks.ts'
import { runTool } from './tools.ts'

const folders = process.argv
  .slice(2)
  .map((folder) => relative(process.cwd(), resolve(folder)).replaceAll(sep, '/') || '.')
if (folders.length === 0) folders.push('.')
for (const folder of folders) if (!existsSync(folder)) giveUp(`There is no ${folder} to check.`)
const inScope = (file: string) => folders.some((f) => f === '.' || file === f || file.startsWith(`${f}/`))

if (process.platform === 'linux') ensureChromium()
const projects = ['unit', 'integration', 'pages'].flatMap((project) => ['--project', project])
const tests = runTool('vitest', [
  'run',
  ...projects,
  '--passWithNoTests',
  ...folders.filter((f) => f !== '.'),
])
const steps = await Promise.all([
  checkLint(folders),
  checkTypes(inScope),
  checkImports(inScope),
  tests.then((run) => stepOf('tests', run)),
])
process.exit(printSteps(steps) ? 0 : 1)
