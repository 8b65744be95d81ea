/*
 * Runs the crew manager through `crewsForTests`, which stands in for the lead, the tasks, the
 * screen and the project copy. The lead's replies are given as a list, one for each turn: first
 * the plan, then the closing answer. Most tests change a task by hand and wait with `soon` until
 * the manager has reacted, because its work goes on in the background. Restarts are played by
 * building a second manager on the folder and tasks of the first.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { NothingAppliedError, WorkspaceConflictError } from '../../tasks/project-copy/refusals.ts'
import type { SplitScreen } from '../contract/screen.ts'
import { crewsForTests, planCall, worker } from './crews.testing.ts'

// Keeps the manager's log lines out of the test output.
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

/**
 * Gives a list with a single lead reply, which can be spread in front of further replies. Where
 * one bare reply is needed, the tests take element 0.
 */
const plan = (...workers: ReturnType<typeof worker>[]) => [planCall({ workers })]
/**
 * b needs the file of a, and c needs the file of b, so at first only a can run.
 */
const CHAIN = plan(
  worker('a', { produces: ['x.md'] }),
  worker('b', { needs: ['a:x.md'], produces: ['y.md'] }),
  worker('c', { needs: ['b:y.md'] }),
)

describe('start', () => {
  it('corrects an unusable plan once, and then has one task do the work', async () => {
    // One reply with two plan calls, whose ids are "plan" and "second". It is refused, and so is
    // the next reply, in which worker a needs a file from itself. After these two tries the work
    // goes to a single task.
    const twice = [...planCall({ single: true }), { ...planCall({})[0]!, id: 'second' }]
    const crews = crewsForTests({ lead: [twice, plan(worker('a', { needs: ['a:x'] }))[0]!] })
    expect(await crews.start()).toMatchObject({
      ok: true,
      taskId: 'task-single',
      crew: { status: 'completed' },
    })
    // Both tool calls need a result with their own id, because a model's tool calls have to be
    // answered one by one.
    expect(crews.turns[1]!.messages.at(-1)!.content).toMatchObject([
      { type: 'tool_result', tool_use_id: 'plan', is_error: true },
      { type: 'tool_result', tool_use_id: 'second', content: expect.stringContaining('no single crew_plan') },
    ])
    // The user's answer must not mention that the plan failed.
    expect(crews.run().outcome).not.toContain('did not split')
  })

  // Covers a goal that is too long, a path that is not absolute, a path that does not exist and a
  // lead that answers with status 401. Each refusal must also carry a line for the user.
  it.each<[{ goal?: string; path?: string; lead?: Error[] }, string]>([
    [{ goal: 'x'.repeat(4001) }, 'invalid'],
    [{ path: 'shop' }, 'invalid'],
    [{ path: '/nowhere/at/all' }, 'invalid'],
    [{ lead: [Object.assign(new Error('No.'), { status: 401 })] }, 'signed-out'],
  ])('refuses %o as %s', async ({ goal, path, lead }, reason) => {
    const crews = crewsForTests({ lead })
    expect(await crews.start(goal, path)).toMatchObject({ ok: false, reason, line: expect.any(String) })
  })

  it('runs one crew at a time', async () => {
    const crews = crewsForTests({ lead: plan(worker('a')) })
    await crews.start()
    // The first crew still has its worker running, so the second start is turned away.
    expect(await crews.start()).toMatchObject({ ok: false, reason: 'busy' })
  })

  it('starts nothing for a crew that was stopped while it was planned', async () => {
    let reply = (_blocks: ReturnType<typeof planCall>) => {}
    // Keeps the planning turn open: `reply` becomes the function that resolves it, and the test
    // calls it when it is ready.
    const crews = crewsForTests({ lead: [() => new Promise((resolve) => (reply = resolve))] })
    const started = crews.start()
    // Waits until the lead has been asked, so that the stop falls into the planning.
    await soon(() => crews.turns.length).toBe(1)
    await crews.manager.control(crews.run().id, 'stop')
    // The plan arrives after the stop and is usable, yet no task may come of it.
    reply(plan(worker('a'))[0]!)
    expect(await started).toMatchObject({ crew: { status: 'canceled' } })
    expect(crews.tasks.listed).toEqual([])
  })
})

describe('schedule', () => {
  it('ends with the plain outcome when the user stops the crew while its answer is written', async () => {
    // A turn that does not settle by itself. If the crew waited for it after the stop, the test
    // would hang.
    const never = () => new Promise<never>(() => {})
    // The replies are the plan, the answer that does not come, and the plan of the second crew.
    const crews = crewsForTests({ lead: [...plan(worker('a')), never, ...plan(worker('a'))] })
    await crews.start()
    crews.end('a')
    await soon(() => crews.turns.length).toBe(2)
    await crews.manager.control(crews.run().id, 'stop')
    // The status is 'completed' despite the stop, because the only worker had already finished its
    // part.
    await soon(() => crews.run().status).toBe('completed')
    expect(crews.run().outcome).toBe('A: done.')
    // A new crew can start, so the unfinished turn no longer keeps the place taken.
    expect(await crews.start()).toMatchObject({ ok: true })
  })

  it('starts a worker when the file that it needs gets its final name', async () => {
    // Spreads the shared constant into a new list, so that nothing done to the list reaches the
    // other tests.
    const crews = crewsForTests({ lead: [...CHAIN] })
    await crews.start()
    expect(crews.states()).toBe('a running, b waiting, c waiting')
    // Begins the file without giving it its final name yet.
    const file = crews.begin('a', 'x.md')
    // The progress text serves as a signal: once it shows, the manager has handled an update while
    // the file was unfinished, and b must still be waiting.
    crews.tasks.set('task-a', { summary: 'Writing' })
    await soon(() => crews.run().workers[0]!.progress).toBe('Writing')
    expect(crews.states()).toBe('a running, b waiting, c waiting')
    // The final name appears now. That alone starts b, although a is still running; c goes on
    // waiting for y.md.
    file.finish()
    await soon(crews.states).toBe('a running, b running, c waiting')
    expect(crews.tasks.listed[1]!.goal).toContain('@crew/a/x.md (absolute path /')
  })

  it('blocks what a failed worker should have fed, and says why without a model', async () => {
    // The error takes the place of the lead's closing answer, so the outcome has to come from the
    // plain sentences.
    const crews = crewsForTests({ lead: [...CHAIN, new Error('offline')] })
    await crews.start()
    crews.end('a', 'failed')
    await soon(() => crews.run().status).toBe('failed')
    // The block travels down the chain: b names the failure of a as its reason, and c names b, not
    // a.
    expect(crews.run().outcome).toBe(
      'A: failed. B: did not run (A failed, so x.md was not made). C: did not run (B could not run, so y.md was not made).',
    )
  })

  it('ends as partial when a planned file is missing, and tells the lead', async () => {
    // Both workers complete, but a leaves no x.md, and this one file is enough for 'partial'.
    const crews = crewsForTests({ lead: [...plan(worker('a', { produces: ['x.md'] }), worker('b'))] })
    await crews.start()
    crews.end('a')
    crews.end('b')
    await soon(() => crews.run().status).toBe('partial')
    // No worker reports any usage here, so the cost of 1 does not come from the tasks.
    expect(crews.run()).toMatchObject({ outcome: 'All of it is done.', costUsd: 1 })
    expect(crews.turns.at(-1)!.messages[0]!.content).toContain('Missing deliverables: x.md.')
  })
})

describe('safety net', () => {
  it('asks, pauses everything, goes on once with more, and ends at the second net', async () => {
    // c needs a file that does not come during this test, so it stays in 'waiting' until the crew
    // is canceled.
    const crews = crewsForTests({ lead: plan(worker('a'), worker('b'), worker('c', { needs: ['a:x'] })) })
    await crews.start()
    const { id } = crews.run()
    const control = (action: 'continue-budget' | 'resume') => crews.manager.control(id, action)
    // Looks the task up again at each call, so that the test sees its present budget.
    const task = () => crews.tasks.listed[0]!

    // The 16 of worker a bring the question while the workers go on. Another 4 from b, 20
    // together, then pause both.
    crews.tasks.set('task-a', { usage: { costUsd: 16 } })
    await soon(() => crews.run().budgetAsk).toBeDefined()
    expect(crews.states()).toBe('a running, b running, c waiting')
    crews.tasks.set('task-b', { usage: { costUsd: 4 } })
    await soon(crews.states).toBe('a paused, b paused, c waiting')
    // Resuming is refused on both paths, for the single task and for the whole crew. Only
    // 'continue-budget' lets the work go on.
    expect(await crews.manager.hooks.controlVerdict(task(), 'resume', {})).toHaveProperty('refusal')
    expect(await control('resume')).toMatchObject({ ok: false })

    expect(await control('continue-budget')).toMatchObject({ ok: true })
    await soon(crews.states).toBe('a running, b running, c waiting')
    // Worker a had spent 16 and gets 19.5 more, so its new limit is 35.5. The 36 reported below go
    // past it.
    expect(task().budget!.maxCostUsd).toBeCloseTo(16 + 19.5)
    // The extension is granted once; asking again is refused.
    expect(await control('continue-budget')).toMatchObject({ ok: false })
    crews.tasks.set('task-a', { usage: { costUsd: 36 } })
    // No worker has completed and Jarn gave a reason for the stop, so the crew is 'failed' and not
    // 'canceled'.
    await soon(() => crews.run().status).toBe('failed')
    expect(crews.states()).toBe('a canceled, b canceled, c canceled')
    expect(crews.turns.at(-1)!.messages[0]!.content).toContain('safety net a second time')
  })

  it('asks nothing when the last worker ends at the net', async () => {
    const crews = crewsForTests({ lead: plan(worker('a')) })
    await crews.start()
    // The usage and the end arrive in one update. With nothing left to pause, a question would be
    // pointless.
    crews.tasks.set('task-a', { usage: { costUsd: 25 }, status: 'completed' })
    await soon(() => crews.run().status).toBe('completed')
    // The 25 of the worker and 1 more, the same extra as in the test without any usage.
    expect(crews.run()).toMatchObject({ costUsd: 26 })
    expect(crews.run().budgetAsk).toBeUndefined()
  })

  it('holds the crew also when a worker has stopped at its own share of the net', async () => {
    const crews = crewsForTests({ lead: plan(worker('a'), worker('b')) })
    await crews.start()
    // Only a reports a budget stop, but b has to pause with it. One 'continue-budget' then wakes
    // both.
    crews.tasks.set('task-a', { usage: { costUsd: 17 }, status: 'paused', budgetStop: { kind: 'near' } })
    await soon(crews.states).toBe('a paused, b paused')
    await crews.manager.control(crews.run().id, 'continue-budget')
    await soon(crews.states).toBe('a running, b running')
  })
})

// With b ended and a waiting for an answer, nothing runs. After the short `parkMs` the split
// screen ends, and it has to begin a second time once a runs again.
it('gives the user the whole screen while nothing runs, and takes its part again afterwards', async () => {
  const seen: string[] = []
  const split = vi.fn(async () => ({ end: async () => seen.push('end') }) as unknown as SplitScreen)
  const crews = crewsForTests({
    lead: plan(worker('a'), worker('b')),
    screen: { beginSplitScreen: split, restoreUserWindow: async () => ({ restored: true }) },
    parkMs: 10,
  })
  await crews.start()
  crews.end('b')
  crews.tasks.set('task-a', { status: 'waiting_for_input', question: 'Which?' })
  await soon(() => seen).toEqual(['end'])
  expect(crews.run().status).toBe('waiting_for_input')
  crews.tasks.set('task-a', { status: 'running' })
  await soon(() => split.mock.calls.length).toBe(2)
  // The order matters: the surfaces of the task are hidden while the crew is parked and shown
  // again afterwards.
  expect(crews.tasks.calls).toEqual(['hide task-a', 'show task-a'])
})

it('puts the window of the user back at the next start when that failed before', async () => {
  const userWindow = {
    pid: 7,
    frame: { x: 0, y: 0, w: 900, h: 600 },
    movedTo: { x: 0, y: 0, w: 600, h: 600 },
  }
  // The window could not be put back when the first manager was disposed of, so this has to be
  // made up for later.
  const end = async () => ({ restored: false, error: 'windows-unavailable' })
  const restoreUserWindow = vi.fn(async () => ({ restored: true }))
  const screen = {
    beginSplitScreen: async () => ({ end, restoreTarget: userWindow }) as unknown as SplitScreen,
    restoreUserWindow,
  }
  const first = crewsForTests({ lead: plan(worker('a')), screen })
  await first.start()
  await first.manager.dispose()
  const { folder, tasks } = first
  // A second manager on the same folder gets the window from the saved record alone, and must
  // restore it for the same crew id.
  await crewsForTests({ before: { folder, listed: tasks.listed }, screen }).manager.restore()
  expect(restoreUserWindow).toHaveBeenCalledWith(first.run().id, userWindow)
})

describe('restart', () => {
  /** Returns what a killed application leaves. */
  async function killed(lead = CHAIN) {
    const crews = crewsForTests({ lead: [...lead] })
    await crews.start()
    const { folder, tasks } = crews
    const path = join(folder, crews.run().id, 'crew.json')
    // Read before `dispose` and written back after it. Whatever `dispose` saves is thus undone,
    // and the file looks as it does after a sudden end.
    const record = readFileSync(path, 'utf8')
    await crews.manager.dispose()
    writeFileSync(path, record)
    // The tasks come back as paused copies, so the originals of the first manager stay as they
    // are.
    const listed = tasks.listed.map((task) => ({ ...task, status: 'paused' as const }))
    return { path, record: JSON.parse(record), before: { folder, listed } }
  }

  it('goes on with the workers that ran, or waits for the user at the safety net', async () => {
    const { path, record, before } = await killed(plan(worker('a'), worker('b')))
    // Cloned because this manager changes the tasks it is given, and the second half of the test
    // needs them paused again.
    const crews = crewsForTests({ before: structuredClone(before) })
    await crews.manager.restore()
    await soon(crews.states).toBe('a running, b running')
    await crews.manager.dispose()

    // Replaces what the first manager has saved since. Although only b is listed in
    // `budgetPaused`, the whole crew has to wait for the user.
    writeFileSync(path, JSON.stringify({ ...record, budgetPaused: ['b'] }))
    const held = crewsForTests({ before })
    await held.manager.restore()
    await soon(held.states).toBe('a paused, b paused')
    await held.manager.control(held.run().id, 'continue-budget')
    await soon(held.states).toBe('a running, b running')
  })

  it('ends the workers of a crew that the user had stopped', async () => {
    const { path, record, before } = await killed(plan(worker('a'), worker('b')))
    writeFileSync(path, JSON.stringify({ ...record, stopped: true }))
    const crews = crewsForTests({ before })
    await crews.manager.restore()
    await soon(() => crews.run().status).toBe('canceled')
    // No call reached the tasks, so the stopped workers were not resumed first.
    expect(crews.tasks.calls).toEqual([])
  })

  it('fails a worker that cannot go on, and tells what it blocks', async () => {
    const { before } = await killed()
    // The tasks are gone and each attempt to control one is rejected, so a cannot go on. Its
    // failure then blocks b and, through b, also c.
    const crews = crewsForTests({ before: { ...before, listed: [] } })
    crews.tasks.manager.control = () => Promise.reject(new Error('Its copy is gone.'))
    await crews.manager.restore()
    await soon(crews.states).toBe('a failed, b blocked, c blocked')
    expect(crews.run().workers[0]!.progress).toBe('Could not resume after Jarn restarted: Its copy is gone.')
  })

  // A plan that was cut off is not taken up again, but a missing answer is. Without workers there
  // is nothing unfinished, which makes the second crew 'completed'.
  it.each([
    ['planning', {}, 'failed'],
    ['synthesizing', { workers: [] }, 'completed'],
  ])('a crew that was %s becomes %s', async (status, more, ended) => {
    const { path, record, before } = await killed()
    writeFileSync(path, JSON.stringify({ ...record, run: { ...record.run, status, ...more } }))
    const crews = crewsForTests({ before })
    await crews.manager.restore()
    await soon(() => crews.run().status).toBe(ended)
  })

  it('leaves a record of another version alone', async () => {
    const { path, record, before } = await killed()
    // The manager must skip this record and still finish its restore without throwing.
    writeFileSync(path, JSON.stringify({ ...record, version: 2 }))
    const crews = crewsForTests({ before })
    await crews.manager.restore()
    expect(crews.manager.list()).toEqual([])
  })
})

describe('changes', () => {
  const PATCH = 'diff --git a/a.ts b/a.ts\n'
  // By default the worker may write to the project. The patch is in place before the start, so the
  // ended crew already has its changes recorded as 'unapplied'.
  async function ended(more: Parameters<typeof worker>[1] = { writer: true }, given: object = {}) {
    const crews = crewsForTests({ lead: plan(worker('a', more)), ...given })
    crews.copy.patch = PATCH
    await crews.start()
    crews.end('a')
    await soon(() => crews.run().status).toBe('completed')
    const control = async (action: 'review' | 'apply' | 'undo') => {
      const { ok, line, crew } = await crews.manager.control(crews.run().id, action)
      // The order of this tuple is what the tests below compare: ok, state, pending, line.
      return [ok, crew!.changes?.state, crew!.changes?.pending, line]
    }
    return { ...crews, control }
  }

  it('applies once and undoes what was applied', async () => {
    const { control, copy, tasks } = await ended()
    expect(await control('undo')).toEqual([
      false,
      'unapplied',
      undefined,
      'Only applied changes can be undone.',
    ])
    expect(await control('apply')).toEqual([true, 'applied', undefined, undefined])
    expect((await control('apply'))[3]).toContain('already in')
    expect(await control('undo')).toEqual([true, 'undone', undefined, undefined])
    // Four controls were called, but only two reached the project. The refused ones stopped before
    // the write.
    expect(copy.applied).toEqual(['apply', 'undo'])
    expect(tasks.calls).toContain('review task-a')
  })

  it('says that the project is unchanged only when that is certain', async () => {
    const { control, copy, settle } = await ended()
    const files = ['a.ts', 'b.ts', 'c.ts', 'd.ts', 'e.ts'].map((path) => ({ path, yours: '', task: '' }))
    // Five files conflict; the line names three of them and counts the other two.
    copy.error = new WorkspaceConflictError(files)
    expect((await control('apply'))[3]).toMatch(
      /\(a\.ts, b\.ts, c\.ts and 2 more\)\. Nothing in your project/,
    )
    // This error says itself that nothing was applied, so its text is shown as it is and no intent
    // stays behind.
    copy.error = new NothingAppliedError('Not applied: the disk is full.')
    expect(await control('apply')).toEqual([false, 'unapplied', undefined, 'Not applied: the disk is full.'])
    // An error of no known kind: the project may be half written, so `pending` stays and the line
    // must not say that nothing changed.
    copy.error = new Error('EIO')
    const [, , pending, line] = await control('apply')
    expect([pending, line]).toEqual(['apply', expect.not.stringContaining('Nothing in your project')])
    // Now the project can tell that the interrupted apply had worked. The next apply learns this
    // first and is refused instead of writing a second time.
    settle({ applied: true })
    expect((await control('apply'))[3]).toContain('already in')
  })

  it('erases an ended crew with its folder and tasks once its changes do not wait for the user', async () => {
    const { control, manager, folder, tasks } = await ended()
    // The changes still wait for the user, so this first erase must leave the crew and its task
    // alone.
    await manager.erase()
    expect([manager.list().length, tasks.listed.length]).toEqual([1, 1])
    await control('apply')
    await manager.erase()
    expect([manager.list(), tasks.listed, readdirSync(folder)]).toEqual([[], [], []])
  })

  it('shows a crew to no other account, which can neither apply nor erase its changes', async () => {
    // The id is looked up through a function, so changing this object switches the account of a
    // running manager.
    const account = { id: 'ada' }
    const { copy, manager, run, tasks } = await ended(undefined, { accountId: () => account.id })
    const { id } = run()
    account.id = 'bob'
    expect(manager.list()).toEqual([])
    expect(await manager.control(id, 'apply')).toMatchObject({ ok: false })
    account.id = 'ada'
    // After this apply the changes no longer protect the crew from an erase. Only the other
    // account can be what keeps it.
    await manager.control(id, 'apply')
    account.id = 'bob'
    await manager.erase()
    account.id = 'ada'
    expect([manager.list().length, tasks.listed.length, copy.applied]).toEqual([1, 1, ['apply']])
  })

  it('has nothing to apply without a worker that changes the project', async () => {
    // The empty object replaces the default, so this worker does not write to the project. An
    // apply is refused, while a review still gets an answer.
    const { control } = await ended({})
    expect((await control('apply'))[0]).toBe(false)
    expect((await control('review'))[0]).toBe(true)
  })
})
