/*
 * Runs the three source listeners against a real hub with temporary storage and checks which
 * outcomes remain. Most cases report a list twice, because a listener acts on the difference from
 * what came before. The spoken lines stand for the filed outcomes: an empty array means that
 * nothing was filed or that it was withdrawn.
 */
import { describe, expect, it, vi } from 'vitest'
import { tempStorage } from '../../stored-file.testing.ts'
import { OperationHub } from '../hub.ts'
import { agentSessionOperations, type ReportedSession } from './agent-sessions.ts'
import { backgroundTaskOperations, type ReportedTask } from './background-tasks.ts'
import { mailboxOperations } from './mailbox.ts'

/**
 * Each test gets its own hub and storage path, so no operation carries over from another test.
 */
function setUp() {
  const onChange = vi.fn()
  const hub = new OperationHub({ storagePath: tempStorage().storagePath, onChange })
  return { hub, onChange, spoken: () => hub.snapshot().outcomes.map(({ spoken }) => spoken) }
}

describe('background tasks', () => {
  const task: ReportedTask = { id: 't', status: 'running', goal: 'fix the build', projectName: 'site' }

  // Null stands for a change that files nothing: a cancel is not announced, a paused task is
  // reported as running, and a crew task is not published at all.
  it.each<[Partial<ReportedTask>, string | null]>([
    [{ status: 'completed', summary: 'All green.' }, 'site: All green.'],
    [{ status: 'completed', summary: 'Long.', spokenSummary: 'It builds.' }, 'It builds.'],
    [{ status: 'failed', projectName: '' }, 'A background task: the task failed.'],
    [{ status: 'waiting_for_input', question: 'Which branch?' }, 'site needs your input. Which branch?'],
    [
      { status: 'completed', connectorOutcome: 'uncertain' },
      "site needs a result check. I couldn't confirm the change went through.",
    ],
    [
      { status: 'failed', recovery: { required: true } },
      'site needs a result check before an interrupted action can be retried.',
    ],
    [
      { status: 'completed', workspaceChanges: true },
      'site has changes ready for review. The original problem still needs to be checked.',
    ],
    [{ status: 'canceled' }, null],
    [{ status: 'paused' }, null],
    [{ status: 'completed', crew: {} }, null],
  ])('after %o says %s', (change, line) => {
    const { hub, spoken } = setUp()
    const report = backgroundTaskOperations(hub)
    // The first list only seeds the listener. Without it the changed task would count as history
    // and file no outcome.
    report([task])
    report([{ ...task, ...change }])
    expect(spoken()).toEqual(line ? [line] : [])
  })

  it.each([
    ['an ask that went on in the background', 'Fix it', 'Fix it\n\nWhat I learned', { window: {} }],
    [
      'work with a longer brief',
      'Say how much I spent on trains',
      'Say how much I spent on trains in December 2026. Change no file.',
      { trigger: 'delegate' },
    ],
  ])('names %s by its title', (_, title, goal, more) => {
    const { hub } = setUp()
    const report = backgroundTaskOperations(hub)
    // The window or the trigger makes the title win. With neither, the longer goal would name the
    // operation.
    const handed = { ...task, title, goal, ...more }
    report([handed])
    report([{ ...handed, status: 'completed' }])
    expect(hub.snapshot().outcomes.map((outcome) => outcome.title)).toEqual([title])
  })

  it('marks work that has ended, but is not done', () => {
    const { hub } = setUp()
    const report = backgroundTaskOperations(hub)
    // In order, these stand for done, unapplied and partly done. Only the last two get the tag.
    const ends = [{}, { workspaceChanges: true }, { success: 'partial' as const }]
    report(ends.map((_, at) => ({ ...task, id: `${at}` })))
    report(ends.map((end, at) => ({ ...task, id: `${at}`, status: 'completed', ...end })))
    expect(hub.snapshot().outcomes.map(({ actionTag }) => actionTag)).toEqual([
      undefined,
      'Needs review',
      'Needs review',
    ])
  })

  it('files nothing for the first list, even when the hub knew the task as running', () => {
    const { hub, spoken } = setUp()
    backgroundTaskOperations(hub)([task])
    // A second listener on the same hub starts unseeded, as after a restart, so the end of the
    // task is taken as history although the hub has it as running.
    backgroundTaskOperations(hub)([{ ...task, status: 'completed' }])
    expect(spoken()).toEqual([])
  })

  // The last case works only because the list before it had the task as completed with changes to
  // apply. The listener remembers that, and a later false then means that the project has them
  // already.
  it.each([
    ['removed from the list', { dismissedAt: '2026-12-31' }],
    ['applied', { applied: true }],
    ['tried to apply, but that holds what the project has', { workspaceChanges: false }],
  ])('withdraws the outcome of a task that the user has %s, and keeps the others', (_name, change) => {
    const { hub, spoken } = setUp()
    const report = backgroundTaskOperations(hub)
    const tasks = ['site', 'docs'].map((name) => ({ ...task, id: name, projectName: name }))
    report(tasks)
    // The docs task also ends with workspaceChanges false, but it never had changes waiting, so
    // its outcome has to stay.
    const ended = tasks.map((each) => ({
      ...each,
      ...{ status: 'completed' as const, summary: 'All green.', workspaceChanges: each.id === 'site' },
    }))
    report(ended)
    report(ended.map((each) => (each.id === 'site' ? { ...each, ...change } : each)))
    expect(spoken()).toEqual(['docs: All green.'])
  })

  it('pushes nothing when only the summary of a running task changes', () => {
    const { hub, onChange } = setUp()
    const report = backgroundTaskOperations(hub)
    for (const summary of ['Reading', 'Editing']) report([{ ...task, summary }])
    // The one call comes from the first report. The second differs only in its summary, which is
    // left out of the result until the task has ended.
    expect(onChange).toHaveBeenCalledOnce()
  })
})

it('files an outcome only for a session that needs attention, and keeps it after the session has gone', () => {
  const { hub, spoken } = setUp()
  const report = agentSessionOperations(hub)
  const sessions = (state: ReportedSession['state']) =>
    ['site', 'docs'].map(
      (name): ReportedSession => ({
        sessionId: name,
        projectName: name,
        projectPath: `/${name}`,
        agent: 'codex',
        state,
        lastUserAsk: '',
        doneSummary: '',
        question: null,
      }),
    )
  report(sessions('working'), [])
  // Both sessions are done, but only docs is in the attention list, so site is published without
  // being announced.
  report(sessions('done'), ['docs'])
  // The empty list makes the hub forget both operations, while the outcome already filed for docs
  // stays.
  report([], [])
  expect(spoken()).toEqual(['docs finished in Codex.'])
  expect(hub.snapshot()).toMatchObject({ operations: [], outcomes: [{ voice: 'external' }] })
})

it('withdraws the card of a question that was answered in the terminal, also when the user missed it', () => {
  const { hub, spoken } = setUp()
  const report = agentSessionOperations(hub)
  const session: ReportedSession = {
    sessionId: 's',
    projectName: 'site',
    projectPath: '/site',
    agent: 'codex',
    state: 'working',
    lastUserAsk: '',
    doneSummary: '',
    question: null,
  }
  report([session], [])
  report([{ ...session, state: 'awaiting_input', question: { text: 'Red?', options: [] } }], ['s'])
  // Delivering the card as "away" stands for the user missing it. It is still listed afterwards,
  // so the next report has something to withdraw.
  hub.deliver([hub.snapshot().outcomes[0]!.id], 'away')
  expect(spoken()).toHaveLength(1)
  // The session works again while the hub still has it waiting for input, which is what makes the
  // listener acknowledge the question.
  report([session], [])
  expect(spoken()).toEqual([])
})

it('files the question of a paused run until it is answered, and nothing for its result', () => {
  const { hub, spoken } = setUp()
  const report = mailboxOperations(hub)
  // The mailbox listener skips this owner, so the expectation below finds only the engine's
  // question.
  report({ taskId: 'background:t', kind: 'question', text: 'Reported with the task.' })
  report({ taskId: 'engine:r', kind: 'question', text: 'Which Robin?' })
  expect(spoken()).toEqual(['Jarn has a question. Which Robin?'])
  // An answer sets the known operation back to running, and its question leaves the outcomes.
  report({ taskId: 'engine:r', kind: 'answer', text: 'The first' })
  expect(spoken()).toEqual([])
  report({ taskId: 'engine:r', kind: 'result', text: 'Sent.' })
  // The result completes the operation but is published with announce false, so the record changes
  // and no outcome appears.
  expect(hub.snapshot()).toMatchObject({ operations: [{ status: 'completed' }], outcomes: [] })
})
