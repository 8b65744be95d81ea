// Finds product files that no entry point imports, except those that are listed as waiting for their caller.
import { type Step, stepOf } from './static-checks.ts'
import { runTool } from './tools.ts'
import waiting from './waiting-for-caller.json' with { type: 'json' }

/**
 * The slash keeps an entry `src/a` from covering `src/ab.ts`. An entry with names after its path
 * matches no file here.
 */
const isWaiting = (file: string) =>
  Object.keys(waiting).some((path) => file === path || file.startsWith(`${path}/`))

export async function checkUnreachedFiles(): Promise<Step> {
  const name = 'unreached files'
  const run = await runTool('knip', [
    '--production',
    '--include',
    'files',
    '--reporter',
    'json',
    '--no-exit-code',
  ])
  // Findings leave the exit code at 0 because of `--no-exit-code`, so another code means that the
  // tool itself failed.
  if (run.code !== 0) return stepOf(name, run)
  const { issues } = JSON.parse(run.stdout) as { issues: { file: string }[] }
  const files = issues.map(({ file }) => file).filter((file) => !isWaiting(file))
  const advice =
    'The application does not reach these files. Call them, delete them, or list them in scripts/waiting-for-caller.json with the area that will call them:'
  // The advice is there even without findings, but `printSteps` shows the output of failed steps
  // only.
  return { name, ok: files.length === 0, output: [advice, ...files].join('\n') }
}
