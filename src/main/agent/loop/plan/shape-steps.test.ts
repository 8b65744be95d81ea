import { expect, test } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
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
  expect(relocateSelfOpenWaitFor(step)).toMatchObject({ wait_for: [other], done_when: [own] })
  expect(relocateSelfOpenWaitFor({ ...step, after: ['x'] }).wait_for).toEqual([own, other])
})

test('a look waits for the latest acting step before it', () => {
  const steps = [
    loopStep('look', { id: 'first' }),
    loopStep('open'),
    loopStep('files', { input: { action: 'List' } }),
    loopStep('look'),
  ]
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
  expect(sequenceFileUses(steps).map(({ after }) => after)).toEqual([[], [], ['files'], [], [], ['files']])
  const trashes = loopStep('files', { ...path, action: 'trash', input: { also: ['~/Drafts/old.txt'] } })
  const lists = loopStep('files', { target: '~/Drafts', action: 'list', id: 'lists', effect: 'read' })
  expect(sequenceFileUses([trashes, lists])[1]!.after).toEqual(['files'])
})

test('a look that the acting step waits for gets no dependency', () => {
  const steps = [loopStep('computer', { after: ['look'] }), loopStep('look')]
  expect(sequencePostActLooks(steps)).toBe(steps)
})

test.each([
  ['find', 'read'],
  ['trash', 'delete'],
])('a files step that does %s has the effect %s', (action, effect) => {
  expect(normalizeStepEffect(loopStep('files', { action, effect: 'delete' })).effect).toBe(effect)
})

test('a command is unchecked unless a later step reads', () => {
  const start = loopStep('session', { action: 'start', text: 'make' })
  expect(uncheckedCommand([loopStep('look'), start])).toBe(true)
  expect(uncheckedCommand([start, loopStep('look')])).toBe(false)
  // A coding agent works on its own, and its end is told.
  expect(uncheckedCommand([{ ...start, input: { agent: 'claude-code' } }])).toBe(false)
})
