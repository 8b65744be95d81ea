import type { BackgroundTaskStep } from '../../../shared/tasks/task.ts'

/** The lines with which npm and the like repeat the script that they run. */
const SCRIPT_ECHO = /^(?:\s*\n|> .*\n)+/

/** Describes a command that has ended, as the task's card reads it. Undefined when the command did not run. */
export function endedRun(
  command: string,
  { output, failed }: { output: string; failed: boolean },
): Pick<BackgroundTaskStep, 'output' | 'exitCode'> | undefined {
  const [lead = '', code] = /^Exit (\d+|null): /.exec(output) ?? []
  if (failed && !code) return undefined
  const exitCode = !failed ? 0 : code === 'null' ? null : Number(code)
  const printed = failed ? output.slice(lead.length) : output
  const run = {
    kind: 'process',
    title: command,
    status: 'stopped',
    exitCode,
    output: printed.replace(SCRIPT_ECHO, ''),
  }
  return { output: JSON.stringify(run), exitCode }
}
