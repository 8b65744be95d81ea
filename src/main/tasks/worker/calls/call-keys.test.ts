/*
 * Checks that `routeKey` names a call by its program and target where it finds one, and that
 * `stepKey` takes the name of an ended terminal session from its output.
 */
import { expect, it } from 'vitest'
import { routeKey, stepKey } from './call-keys.ts'

it.each([
  ['run_command', { command: 'cat', args: ['./docs/guide.md'] }, 'run_command cat ./docs/guide.md'],
  [
    'run_command',
    { command: 'vitest', args: ['run', '--reporter', 'dot', 'file=a/b.ts'] },
    'run_command vitest a/b.ts',
  ],
  ['run_command', { command: 'rg', args: ['-n', 'needle', 'src/'] }, 'run_command rg -n needle src/'],
  ['run_command', { command: 'make', args: ['all'] }, 'run_command make all'],
  ['terminal', { action: 'read', command: 'make' }, undefined],
])('names the route of %s %j', (name, input, key) => {
  expect(routeKey({ name, input })).toBe(key)
})

it('shortens a long search, and tells two of them apart', () => {
  const keyOf = (end: string) =>
    routeKey({ name: 'run_command', input: { command: 'rg', args: ['x'.repeat(200) + end] } })
  // The key is longer than 160 characters, so its first 120 are kept. The two searches differ only
  // in their last letter, which is cut off, so the hash of the whole key must tell them apart.
  expect(keyOf('a')).toMatch(/^run_command rg x+\.\.\. #[\da-f]{8}$/)
  expect(keyOf('a')).not.toBe(keyOf('b'))
})

it('names the command with which a terminal session ended', () => {
  // The input holds no command, so the name can only come from `title`.
  const read = { name: 'terminal', input: { action: 'read' }, failed: false }
  expect(stepKey({ ...read, output: '{"status":"stopped","title":"npm test"}' })).toBe('npm test')
  expect(stepKey({ ...read, output: '{"status":"running","title":"npm test"}' })).toBeUndefined()
})
