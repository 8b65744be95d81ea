/*
 * Checks how `endedRun` takes the exit code from the "Exit 2: " lead and strips the echoed script
 * lines.
 */
import { expect, it } from 'vitest'
import { endedRun } from './run-record.ts'

it.each([
  [false, '\n> shop@1.0.0 test\n> node test.js\n\n5 passed\n', 0, '5 passed\n'],
  [true, 'Exit 2: one failed', 2, 'one failed'],
  [true, 'Exit null: killed', null, 'killed'],
])('reads the exit and the output of a command: failed %j, %j', (failed, output, exitCode, printed) => {
  const run = endedRun('npm test', { output, failed })
  expect(run?.exitCode).toBe(exitCode)
  expect(JSON.parse(run!.output)).toMatchObject({ title: 'npm test', exitCode, output: printed })
})

// A failed command without an "Exit" lead has no exit code to report, hence undefined.
it('describes no command that did not run', () => {
  expect(endedRun('nosuch', { output: 'nosuch is not installed.', failed: true })).toBeUndefined()
})
