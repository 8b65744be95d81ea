/*
 * Checks how a plan's steps get their conditions, dependencies and effects adjusted, and when a
 * command's outcome counts as unread. The expected lists show that a step built without an id
 * takes its tool's name, so 'open' or 'files' in an after list names a step.
 */
import { expect, test } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { ReceiptData } from '../tool-contract.ts'
import {
  normalizeStepEffect,
  relocateSelfOpenWaitFor,
  sequenceFileUses,
  sequencePostActLooks,
  uncheckedCommand,
} from './shape-steps.ts'

test('an open step does not wait for its own result', () => {
  const own = { kind: 'url_is', target: 'front', value: 'example.com/docs' }
  const other = { kind: 'front_is', target: 'Mail', value: '' }
  const step = loopStep('open', { target: 'https://www.example.com/docs', wait_for: [own, other] })
  // The value example.com/docs lies within the opened address, so that check moves to done_when,
  // while Mail is another app and stays a condition.
  expect(relocateSelfOpenWaitFor(step)).toMatchObject({ wait_for: [other], done_when: [own] })
  // With a dependency in after, the function returns early and both conditions stay.
  expect(relocateSelfOpenWaitFor({ ...step, after: ['x'] }).wait_for).toEqual([own, other])
})

test('a look waits for the latest acting step before it', () => {
  const steps = [
    loopStep('look', { id: 'first' }),
    loopStep('open'),
    loopStep('files', { input: { action: 'List' } }),
    loopStep('look'),
  ]
  // 'List' is lowercased to a read, so it is no acting step and the last look goes past it to the
  // open.
  expect(sequencePostActLooks(steps).map(({ after }) => after)).toEqual([[], [], [], ['open']])
})

test('reading or opening a file waits for the latest change before it that may concern the file', () => {
  const path = { target: '~/list.txt' }
  const steps = [
    loopStep('open', path),
    loopStep('files', { ...path, action: 'write' }),
    loopStep('open', { ...path, id: 'shows' }),
    loopStep('open', { target: 'Notes', id: 'app' }),
    loopStep('open', { target: '~/report.pdf', id: 'other' }),
    loopStep('files', { target: '~', action: 'list', id: 'lists', effect: 'read' }),
  ]
  // The write concerns ~/list.txt. Opening that path waits for it, and so does listing ~, which is
  // a prefix of it; Notes is no file path, and ~/report.pdf and ~/list.txt are not prefixes of
  // each other.
  expect(sequenceFileUses(steps).map(({ after }) => after)).toEqual([[], [], ['files'], [], [], ['files']])
  const trashes = loopStep('files', { ...path, action: 'trash', input: { also: ['~/Drafts/old.txt'] } })
  const lists = loopStep('files', { target: '~/Drafts', action: 'list', id: 'lists', effect: 'read' })
  // The trash's own target lies outside ~/Drafts, so the match comes from the path under also.
  expect(sequenceFileUses([trashes, lists])[1]!.after).toEqual(['files'])
})

test('a look that the acting step waits for gets no dependency', () => {
  const steps = [loopStep('computer', { after: ['look'] }), loopStep('look')]
  // Making the look wait for the computer step would close a cycle, so the very same array comes
  // back.
  expect(sequencePostActLooks(steps)).toBe(steps)
})

test.each([
  ['find', 'read'],
  ['trash', 'delete'],
])('a files step that does %s has the effect %s', (action, effect) => {
  expect(normalizeStepEffect(loopStep('files', { action, effect: 'delete' })).effect).toBe(effect)
})

const start = { action: 'start', text: 'make' }
const send = { action: 'send', text: 'git pull', target: 's1' }
const shows = { kind: 'text_visible', target: 's1', value: 'up to date' }
// A finished start without an agent is unchecked even with exit code 0, while a send needs an exit
// code of exactly null. The coding agent's receipt has no exit code at all, so it does not count.
test.each<[string, Partial<LoopStep>, ReceiptData, boolean]>([
  ['a started command', start, { task_state: 'read', exit_code: 0 }, true],
  ['a started command that goes on', start, { task_state: 'read', is_running: true }, false],
  // It works on its own, and its end is told.
  ['a started coding agent', { ...start, input: { agent: 'claude-code' } }, {}, false],
  ['a sent line without an exit code', send, { task_state: 'read', exit_code: null }, true],
  ['a sent line that succeeded', send, { task_state: 'read', exit_code: 0 }, false],
  ['a sent line that goes on', send, { task_state: 'read', is_running: true }, false],
  ['a sent line with a condition', { ...send, done_when: [shows] }, { exit_code: null }, false],
  ['a text to a coding agent', send, { task_state: 'read', from: 'Codex' }, false],
])('%s is unchecked unless a later step reads', (_name, given, data, isUnchecked) => {
  const command = loopStep('session', given)
  const receipts = new Map([[command.id, { ok: true, data }]])
  // A look before the command does not read it back, one after it does.
  expect(uncheckedCommand([loopStep('look'), command], receipts)).toBe(isUnchecked)
  expect(uncheckedCommand([command, loopStep('look')], receipts)).toBe(false)
})
