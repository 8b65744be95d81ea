/*
 * Checks which steps workerTrail lists, how it names terminal steps and what it returns for none.
 */
import { expect, it } from 'vitest'
import type { BackgroundTaskStep } from '../../../shared/tasks/task.ts'
import { workerTrail } from './worker-report.ts'

const step = (label: string, fields: Partial<BackgroundTaskStep> = {}): BackgroundTaskStep => ({
  label,
  command: 'run_command',
  status: 'completed',
  output: '',
  exitCode: 0,
  ...fields,
})
const terminal = (output: object) => step('terminal', { command: 'terminal', output: JSON.stringify(output) })

it('names the last steps that a worker completed, each once in a row', () => {
  const steps = [
    ...Array.from({ length: 9 }, (_, index) => step(`Read ${index}`)),
    step('Broken', { status: 'failed' }),
    ...[step('npm  test'), step('npm test')],
    terminal({ title: 'npm start', status: 'running' }),
    terminal({ title: 'npm run build', status: 'stopped', exitCode: 1 }),
  ]
  // The failed step is dropped and the two spellings of "npm test" become one, so 9 reads, 1 test
  // run and 2 terminal steps make 12, of which the last 3 are shown.
  expect(workerTrail(steps, 3)).toBe(
    [
      'Before it ended, it had done (last 3 of 12):',
      '- npm test',
      '- npm start (started)',
      '- npm run build (exit 1)',
    ].join('\n'),
  )
  expect(workerTrail([])).toBe('')
})
