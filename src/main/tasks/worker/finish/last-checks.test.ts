/*
 * Checks how commands are recognised as checks and how a conversation yields the latest failure of
 * each kind. Conversations are built with the same message helpers that the worker uses, then read
 * by failedChecks and compared as "command: exit code". Many cases start from a failed run,
 * because a later result shows its effect by clearing, replacing or leaving that failure.
 */
import { expect, it } from 'vitest'
import type { WorkerMessage } from '../../../../shared/backend/protocol/worker-turn.ts'
import { type CheckKind, checkKindOf } from '../calls/check-commands.ts'
import { appendUser, toolResult, withUserBlocks } from '../turns/messages.ts'
import { failedChecks } from './last-checks.ts'

// A tool's name isn't enough: installing vitest or printing a file under build checks nothing. A
// shell prefix such as bash -lc doesn't hide the check behind it.
it.each<[string, CheckKind | undefined]>([
  ['npm run build', 'build'],
  ['npm test', 'test'],
  ['node test.js', 'test'],
  ['npx tsc --noEmit', 'types'],
  ['./gradlew assembleDebug lint', 'lint'],
  ['cargo build', 'build'],
  ['cat build/index.html', undefined],
  ['npm install vitest', undefined],
  ['npx playwright install', undefined],
  ['node hang.js', undefined],
  ['bash -c cat logs/test.log | grep error', undefined],
  ['bash -lc cd app && npm test 2>&1 | tail -20', 'test'],
])('recognises a check by its command: %s', (command, kind) => {
  expect(checkKindOf(command)).toBe(kind)
})

/** A conversation of calls with their results, as the worker's turns write it. */
function conversation(...runs: [name: string, input: object, output: string, failed?: boolean][]) {
  let messages: readonly WorkerMessage[] = []
  runs.forEach(([name, input, output, failed], at) => {
    // Ids count from zero, so the second run is call-1, which the test of late results refers to.
    const id = `call-${at}`
    // The call has to stand before its result, since failedChecks looks a result up by the id of a
    // call already seen.
    messages = [...messages, { role: 'assistant', content: [{ type: 'tool_use', id, name, input }] }]
    messages = withUserBlocks(messages, [toolResult(id, output, failed)])
  })
  return messages
}
const build = { command: 'npm', args: ['run', 'build'] }
const commandsOf = (messages: readonly WorkerMessage[]) =>
  failedChecks(messages).map(({ command, exitCode }) => `${command}: ${exitCode}`)

it('finds the checks whose latest run failed', () => {
  const read = { action: 'read', sessionId: 's' }
  // Mimics what a terminal read returns; the expected "npm test: 2" shows that the title serves as
  // the command.
  const ended = (exitCode: number | null) =>
    JSON.stringify({ status: 'stopped', title: 'npm test', exitCode, output: '' })
  const failed = ['run_command', build, 'Exit 1: no cart.js', true] as const
  // Spread into a new array because the readonly tuple made by "as const" doesn't fit the mutable
  // parameter.
  expect(commandsOf(conversation([...failed]))).toEqual(['npm run build: 1'])
  expect(commandsOf(conversation([...failed], ['run_command', build, 'built']))).toEqual([])
  expect(commandsOf(conversation(['terminal', read, ended(2)]))).toEqual(['npm test: 2'])
  // The worker stopped it.
  expect(commandsOf(conversation(['terminal', read, ended(null)]))).toEqual([])
  // Failed, but without an "Exit n:" prefix, so the code is NaN and no run is recorded.
  expect(commandsOf(conversation(['run_command', build, 'Interrupted: Jarn stopped', true]))).toEqual([])
})

// True marks lines whose exit code 0 proves nothing: "npm test || true" ends with 0 even if the
// tests fail. With set -e a plain failing command stops the shell, but one before && doesn't,
// hence the different results of the two lines that begin with set.
it.each([
  ['npm test | head -5', true],
  ['yes | npm test | tail -5', true],
  ['npm test || true', true],
  ['npm test; echo done', true],
  ['npm test; npm run build', true],
  ['head -1 package.json; npm test | tail -5', true],
  ['set -e; npm test && echo ok; echo done', true],
  ['set -euo pipefail; npm test; echo done', false],
  ['npm test || exit 1; echo done', false],
  ['npm test; exit $?', false],
  ['npm test | tail -5', false],
  ["npm test | sed -n '1p;$p'", false],
  ['cd app; npm test && echo done', false],
])('takes exit code 0 of "%s" for no passed check: %s', (line, isUnknown) => {
  const sh = { command: 'sh', args: ['-c', line] }
  const runs = conversation(
    ['run_command', { command: 'npm', args: ['test'] }, 'Exit 1: x', true],
    ['run_command', sh, ''],
  )
  // A code that proves nothing is dropped, so the earlier failure stays; an accepted 0 replaces it
  // and the list is empty.
  expect(commandsOf(runs)).toEqual(isUnknown ? ['npm test: 1'] : [])
})

it('takes the result of a long check from the later message', () => {
  const late = (failed: string, output: string) =>
    commandsOf(
      appendUser(
        conversation(
          ['run_command', build, 'Exit 1: x', true],
          ['run_command', build, 'Still running after 3 min.'],
        ),
        `Result of the earlier run_command call (call-1)${failed}:\n${output}`,
      ),
    )
  expect(late('', 'built')).toEqual([])
  // Both runs are builds, so exit code 2 replaces the earlier 1 instead of adding a second entry.
  expect(late(', which failed', 'Exit 2: y')).toEqual(['npm run build: 2'])
})
