/*
 * Exercises the operation hub from report to outcome, through delivery, restart, limits, waits and
 * accounts. The tests lean on one rule: a first report only makes an operation known, and a later
 * move to another state files an outcome. That is why many of them report "running" before the
 * status under test.
 */
import { writeFileSync } from 'node:fs'
import { afterEach, expect, it, vi } from 'vitest'
import type { OperationReport } from '../../../shared/daily/operations.ts'
import { tempStorage } from '../stored-file.testing.ts'
import { MAX_FINISHED_OPERATIONS, MAX_OPEN_OUTCOMES, OperationHub } from './hub.ts'

afterEach(() => vi.useRealTimers())

function setUp() {
  const { storagePath, movedAside } = tempStorage()
  const onChange = vi.fn()
  // Can be called again on the same storage path, which acts as a restart of the app.
  function start() {
    const hub = new OperationHub({ storagePath, onChange })
    hub.load()
    // The given fields override the defaults, so `report({})` means that "background:a" is
    // running.
    const report = (fields: Partial<OperationReport>) =>
      hub.publish({ id: 'background:a', kind: 'background-task', status: 'running', ...fields })
    return { hub, report }
  }
  return { movedAside, storagePath, onChange, start, ...start() }
}

// A label takes the place of the title, and an error is told instead of the result.
it.each<[Partial<OperationReport>, string]>([
  [{ status: 'completed' }, 'Fix the build finished.'],
  [{ status: 'completed', label: 'site', result: 'It passes.' }, 'site: It passes.'],
  [{ status: 'failed', result: 'Half done.', error: 'No disk.' }, 'Fix the build failed. No disk.'],
  [{ status: 'canceled' }, 'Fix the build was canceled.'],
  [{ status: 'waiting_for_input', question: 'Which one?' }, 'Fix the build needs your input. Which one?'],
  [
    { status: 'waiting', wait: { kind: 'sign-in', detail: 'GitHub', userAction: 'Please sign in.' } },
    'Fix the build is waiting on GitHub. Please sign in.',
  ],
])('files a pending outcome for a move to %o', (fields, line) => {
  const { hub, report } = setUp()
  // Only this report carries the title, so the lines also show that later reports keep it.
  report({ title: 'please fix the build' })
  report(fields)
  expect(hub.snapshot().outcomes).toMatchObject([
    { text: line, spoken: line, state: 'pending', voice: 'speak' },
  ])
})

it.each([{ id: 'stranger:a' }, { id: 7 }, { kind: 'errand' }, { status: 'queued' }])(
  'refuses %o',
  (fields) => {
    const { hub, report } = setUp()
    report(fields as never)
    expect(hub.snapshot().operations).toEqual([])
  },
)

it('files nothing for a first report, and pushes nothing for a repeated one', () => {
  const { hub, report, onChange } = setUp()
  // There is no earlier state to move from, so no outcome is filed. The repeat changes neither
  // status nor texts and returns before anything is saved or pushed.
  report({ status: 'completed' })
  report({ status: 'completed' })
  expect(onChange).toHaveBeenCalledOnce()
  expect(hub.snapshot()).toMatchObject({ operations: [{ title: 'Background work' }], outcomes: [] })
})

it('supersedes pending outcomes and missed questions at the next transition, but keeps a missed result', () => {
  const { hub, report } = setUp()
  const ask = (question: string) => report({ status: 'waiting_for_input', question })!
  report({})
  // Being away does not save this question: its status is not a finished one, so the next
  // transition removes it.
  hub.deliver([ask('One?').id], 'away')
  const second = ask('Two?')
  expect(hub.snapshot().outcomes.map(({ id }) => id)).toEqual([second.id])
  hub.deliver([report({ status: 'completed' })!.id], 'away')
  // The operation runs again, which would clear a pending outcome. The completed one stays because
  // it is away and its status is finished.
  report({})
  expect(hub.snapshot().outcomes).toMatchObject([{ status: 'completed', state: 'away' }])
})

it('counts each outcome as delivered at most once, and a dismissed one never', () => {
  const { hub, report } = setUp()
  // The outcome of "c" is filed as already delivered, so it is counted but never joins the open
  // ones.
  const [said, dismissed] = ['a', 'b', 'c'].map((name) => {
    report({ id: `background:${name}` })
    return report({ id: `background:${name}`, status: 'completed', delivered: name === 'c' })!.id
  })
  // The second call finds both outcomes already away and changes nothing.
  expect([hub.deliver([said, dismissed], 'away'), hub.deliver([said, dismissed], 'away')]).toEqual([2, 0])
  // Once acknowledged, the outcome leaves the open list, so delivering it again finds nothing to
  // count.
  expect([hub.acknowledge('background:a'), hub.deliver([said], 'delivered')]).toEqual([1, 0])
  hub.deliver([dismissed], 'dismissed')
  // All three were filed. The two delivered are "c" at filing and "a" by the acknowledgement.
  expect(hub.snapshot()).toMatchObject({ outcomes: [], available: 3, delivered: 2 })
})

it('restores finished operations and open outcomes, and gives a later outcome an id of its own', () => {
  vi.useFakeTimers()
  const { hub, report, start } = setUp()
  // Both end up with a missed question, but "engine" is not among the stored owners, so only the
  // one of "background:a" comes back. The count of 2 still includes both.
  for (const id of ['background:a', 'engine:b']) {
    report({ id })
    hub.deliver([report({ id, status: 'waiting_for_input', question: 'Go on?' })!.id], 'away')
  }
  report({ id: 'background:done', status: 'completed' })
  vi.advanceTimersByTime(1000)

  const later = start()
  expect(later.hub.snapshot()).toMatchObject({
    operations: [{ id: 'background:done' }],
    outcomes: [{ operationId: 'background:a', state: 'away' }],
    available: 2,
  })
  // The waiting operation itself was not restored, so it has to be reported once before a move can
  // file an outcome.
  later.report({})
  expect(later.hub.deliver([later.report({ status: 'completed' })!.id], 'delivered')).toBe(1)
})

it('moves an unreadable history aside', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { storagePath, start, movedAside } = setUp()
  // Valid JSON, but without `outcomes`. The hub starts empty, and the report below makes it save,
  // which must not cost the old text.
  writeFileSync(storagePath, '{"version":1,"operations":[]}')
  start().report({ status: 'completed' })
  expect(movedAside()).toEqual(['{"version":1,"operations":[]}'])
})

it('drops the oldest outcomes and finished operations over the limits, and never a running one', () => {
  const { hub, report } = setUp()
  report({ id: 'background:running' })
  // The `<=` makes 101 finished operations, one over the limit, so "background:0" is dropped. The
  // running one is older still but does not count towards the limit.
  for (let count = 0; count <= MAX_FINISHED_OPERATIONS; count++)
    for (const status of ['running', 'completed'] as const) report({ id: `background:${count}`, status })
  const { operations, outcomes } = hub.snapshot()
  expect(operations.slice(0, 2).map(({ id }) => id)).toEqual(['background:running', 'background:1'])
  expect(outcomes).toHaveLength(MAX_OPEN_OUTCOMES)
  expect(outcomes.at(-1)?.operationId).toBe(`background:${MAX_FINISHED_OPERATIONS}`)
})

it('hands cleared and expired waits to their owner, also after the handler has thrown', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { hub, report } = setUp()
  const woken: string[] = []
  // An owner has one handler, so the next `onWake` replaces this one. Calling the outdated remover
  // afterwards must leave the new handler in place.
  const removeReplaced = hub.onWake('background', () => woken.push('replaced'))
  hub.onWake('background', ({ id }, reason) => {
    woken.push(`${id} ${reason}`)
    // The throw must not keep "background:c" from being woken after "background:a".
    throw new Error('cannot resume')
  })
  removeReplaced()
  for (const [name, detail] of Object.entries({ a: 'Mail', b: 'Notes', c: 'Mail' }))
    report({ id: `background:${name}`, status: 'waiting', wait: { kind: 'app', detail } })
  // Only this wait has a deadline, already past by 1 ms. The sweep passes over waits without one.
  report({ id: 'background:d', status: 'waiting', wait: { kind: 'unlock', deadlineAt: Date.now() - 1 } })
  hub.conditionMet('app', ({ detail }) => detail === 'Mail')
  hub.sweepWaits()
  expect(woken).toEqual(['background:a condition-met', 'background:c condition-met', 'background:d deadline'])
})

it('shows the work of an account to nobody else, also while nobody is signed in', () => {
  const { hub, report } = setUp()
  const end = (id: string) => {
    for (const status of ['running', 'completed'] as const) report({ id, status })
  }
  end('background:unowned')
  hub.setAccount('ada')
  end('background:of-ada')
  // Work reported before any sign-in has no account and shows for everyone. Ada's own adds to it
  // only when she is signed in.
  const shown = [undefined, 'bob', 'ada'].map((account) => {
    hub.setAccount(account)
    const { operations, outcomes } = hub.snapshot()
    return [operations.length, outcomes.length]
  })
  expect(shown).toEqual([
    [1, 1],
    [1, 1],
    [2, 2],
  ])
})
