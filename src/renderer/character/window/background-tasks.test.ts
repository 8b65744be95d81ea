import { describe, expect, it, vi } from 'vitest'
import { CONNECTORS_IPC } from '../../../shared/ipc/connectors.ts'
import { RESULT_CHECKS_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { MAILBOX_IPC } from '../../../shared/ipc/mailbox.ts'
import type { IslandPeek } from '../../../shared/island/records.ts'
import type { HandoffOffer, StartedTask } from '../../../shared/tasks/start-input.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { openWindow } from './app.testing.ts'

const { background, island, loop, memory } = IPC_DOMAIN
const shop = { projectName: 'shop', projectPath: '/code/shop' }

/** The character window with a main process that knows two projects and keeps the tasks. */
async function setUp(stored: Partial<BackgroundTask>[] = [], peek: IslandPeek = { closed: false }) {
  let tasks: BackgroundTask[] = []
  const taskOf = (fields: Partial<BackgroundTask>): BackgroundTask => ({
    id: `t${tasks.length + 1}`,
    kind: 'agent-task',
    provider: 'jarn',
    title: 'Fix the tests',
    goal: 'fix the tests',
    ...shop,
    status: 'running',
    summary: '',
    steps: [],
    createdAt: new Date().toISOString(),
    updatedAt: new Date().toISOString(),
    ...fields,
  })
  tasks = stored.map(taskOf)
  const page = await openWindow((main) => {
    main.answer(memory, 'jarn:world:projects', () => [
      shop,
      { projectName: 'blog', projectPath: '/code/blog' },
    ])
    main.answer(background, 'jarn:backgroundTasks:list', () => tasks)
    main.answer(background, 'jarn:crew:list', () => [])
    main.answer(background, 'jarn:backgroundProjects:list', () => [])
    main.answer(background, 'jarn:backgroundTasks:start', (input) => {
      const task = taskOf({ goal: input.goal, projectPath: input.projectPath })
      tasks = [...tasks, task]
      main.emit(background, 'jarn:backgroundTasks:update', tasks)
      return task as StartedTask
    })
    main.answer(background, 'jarn:backgroundTasks:cancel', () => true)
    main.answer(background, MAILBOX_IPC.answer, () => ({ delivered: true, detail: 'The task goes on.' }))
    main.answer(island, 'jarn:island:peek', () => peek)
  })
  const { main, app, wait } = page
  return {
    ...page,
    started: () =>
      main
        .calls(background, 'jarn:backgroundTasks:start')
        .map(([{ goal, projectPath }]) => ({ goal, projectPath })),
    answers: () => main.calls(background, MAILBOX_IPC.answer),
    canceled: () => main.calls(background, 'jarn:backgroundTasks:cancel').flat(),
    async say(words: string) {
      app.intake.submitAsk(words)
      await wait()
    },
    async change(fields: Partial<BackgroundTask>, id?: string) {
      tasks = tasks.map((task) => (id && task.id !== id ? task : { ...task, ...fields }))
      main.emit(background, 'jarn:backgroundTasks:update', tasks)
      await wait()
    },
  }
}

it('starts a task beside the ask that runs, and leaves what is no work for it to the loop', async () => {
  const { ask, requests, started, stops, island: shown } = await setUp()
  await ask('open Notes')
  await ask('in the background, fix the tests in shop')
  expect(started()).toEqual([{ goal: 'fix the tests in shop', projectPath: '/code/shop' }])
  expect([requests().length, stops().length, shown().active]).toEqual([1, 0, true])
  await ask('open Spotify in the background')
  expect([requests().length, started().length]).toEqual([2, 1])
})

const IN_BACKGROUND = 'On it in the background'
const OFF = { ok: false, reason: 'background-acting-off' } as const

it.each<[began: string, name: string, offer: object, place: string, line: string]>([
  ['Notes', 'Safari', OFF, 'Safari', IN_BACKGROUND],
  ['Safari', 'Notes', OFF, 'Safari', IN_BACKGROUND],
  ['Notes', 'Notes', OFF, '', "I can't work in Notes in the background on this computer."],
  ['Notes', 'Notes', { ok: false, reason: 'user-in-app' }, '', "You're in Notes right now"],
  ['Notes', 'Files', { ok: true }, 'the window of Notes', IN_BACKGROUND],
  ['Notes', 'Safari', { ok: true, isAtWork: true }, 'the window of Notes', IN_BACKGROUND],
])(
  'moves an ask that began in %s to the background, told so in %s, if it can go on there: %j',
  async (began, name, offer, place, line) => {
    const { ask, wait, stops, requests, main, island: shown } = await setUp()
    main.answer(loop, 'jarn:lastUserFrontmostApp', () => began)
    main.answer(loop, 'jarn:userFocusTarget', () => ({ name, url: 'https://tables.example/' }))
    main.answer(
      background,
      'jarn:backgroundTasks:handoffWindow',
      (app) => ({ app, observationId: 'seen', ...offer }) as HandoffOffer,
    )
    await ask('find a table for two')
    await ask('finish that in the background')
    // The loop of this test never says how the ask ended.
    await wait(3000)
    const started = main.calls(background, 'jarn:backgroundTasks:start').map(([input]) => input)
    const places = started.map(({ handoff, window }) => handoff?.app ?? `the window of ${window?.app}`)
    expect(places).toEqual(place ? [place] : [])
    for (const { said, goal, window } of started) {
      expect([said, goal.split('\n')[0]]).toEqual([['find a table for two'], 'find a table for two'])
      if (window) expect(window.observationId).toBe('seen')
    }
    expect([requests().length, stops().length > 0]).toEqual([1, place !== ''])
    expect(JSON.stringify(shown())).toContain(line)
  },
)

it('shows what became of a reply to a task, also after the user has stopped an ask', async () => {
  const { ask, change, stop, say, answers, island: shown } = await setUp([{}])
  await ask('open Notes')
  stop()
  await change({ status: 'waiting_for_input', question: 'Which port, 3000 or 8080?' })
  await say('8080')
  expect(answers()).toHaveLength(1)
  expect(JSON.stringify(shown())).toContain('The task goes on.')
})

it('asks which project is meant, and starts there', async () => {
  const { ask, reply, started, island: shown } = await setUp()
  await ask('run the tests in the background')
  expect(shown()).toMatchObject({ question: 'Which project do you mean?', choices: ['shop', 'blog'] })
  await reply('blog')
  expect(started()).toEqual([{ goal: 'run the tests', projectPath: '/code/blog' }])
})

it('leaves new work that belongs to no project to the loop', async () => {
  const { ask, wait, started, requests, island: shown } = await setUp()
  const body = { success: true, delegate: { goal: 'a script for photos', needsProject: false } }
  const route = vi.spyOn(window.jarn.route, 'call').mockResolvedValue({ ok: true, status: 200, body })
  const words = 'write a script that renames my photos in the background'
  await ask(words)
  await wait(5000)
  expect(route.mock.lastCall?.[0].body).toMatchObject({ ask: words })
  expect([requests().map(({ said }) => said), started(), shown().question]).toEqual([[words], [], ''])
})

it('tells how the task is going and stops it by voice, but only while no ask runs', async () => {
  const { ask, say, end, canceled, requests, island: shown } = await setUp([{ id: 'fix' }])
  await say("How's it going?")
  expect(shown()).toMatchObject({
    answer: 'Fix the tests: still working, getting started.',
    backgroundResult: { id: 'fix' },
  })
  await ask('open Notes')
  await say('stop that')
  expect(canceled()).toEqual([])
  await end({ status: 'stopped' })
  await say('any progress on the tests?')
  await say('stop that')
  expect([canceled(), requests().length]).toEqual([['fix'], 1])
})

it('asks which of several tasks is to stop, and takes the name that the user says', async () => {
  const {
    say,
    reply,
    canceled,
    requests,
    island: shown,
  } = await setUp([
    { id: 'fix' },
    { id: 'hotels', title: 'Research hotels in Lisbon', projectName: '', createdAt: '2020-01-01T00:00:00Z' },
  ])
  await say('stop that')
  expect(shown().choices).toEqual(['Fix the tests', 'Research hotels in Lisbon', 'All of them'])
  await reply('never mind')
  expect([canceled(), requests()]).toEqual([[], []])
  await say('stop the task')
  await reply('the hotels')
  expect(canceled()).toEqual(['hotels'])
})

it('pauses every running task for "pause all tasks"', async () => {
  const {
    say,
    main,
    island: shown,
  } = await setUp([{ id: 'fix' }, { id: 'hotels' }, { id: 'old', status: 'paused' }])
  main.answer(background, 'jarn:backgroundTasks:control', () => ({}))
  await say('pause all tasks')
  const controls = main.calls(background, 'jarn:backgroundTasks:control')
  expect(controls.map(([id, action]) => `${action} ${id}`).sort()).toEqual(['pause fix', 'pause hotels'])
  expect(shown().answer).toBe('Okay, I paused them all.')
})

it('stops no task when "stop that" is typed while the voice speaks', async () => {
  const { app, ask, canceled, voice, wait } = await setUp([{ id: 'fix' }])
  voice.outcome = 'connect'
  app.line.host.attachAmbient()
  await wait()
  const { session } = voice.lines[0]!
  session.speaking = true
  await ask('stop that')
  expect(canceled()).toEqual([])
  session.speaking = false
  await ask('stop that')
  expect(canceled()).toEqual(['fix'])
})

it.each([
  ['stop it', 'Which port?', ['fix'], []],
  ['Cancel it.', 'Which port?', ['fix'], []],
  ['stop', 'Which port?', ['fix'], []],
  ['cancel it', 'Shall I cancel the old order?', [], [['background:fix', 'cancel it']]],
])('%j, typed after a task has asked %j, stops the tasks %j and answers %j', async (...given) => {
  const [words, question, stopped, sent] = given
  const { ask, answers, canceled, requests, change } = await setUp([
    { id: 'fix' },
    { id: 'hotels', title: 'Research hotels in Lisbon' },
  ])
  await change({ status: 'waiting_for_input', question }, 'fix')
  await ask(words)
  expect([canceled(), answers(), requests()]).toEqual([stopped, sent, []])
})

const publishing: Partial<BackgroundTask> = {
  status: 'waiting_for_input',
  question: 'This task wants to run `npm publish`.',
  heldCommand: { key: 'k', command: 'npm publish', reason: '', verdict: 'ask' },
}

describe('a question about a command', () => {
  it.each([
    ['Yes', {}, [['background:fix', 'Yes']]],
    ['No', {}, [['background:fix', 'No']]],
    ['Yes', { question: 'This task wants to run `rm -r build`.' }, []],
  ])('takes %j unless the task asks something else by then (%#)', async (choice, later, sent) => {
    const { reply, answers, change, requests, island: shown } = await setUp([{ id: 'fix' }])
    await change(publishing)
    expect(shown()).toMatchObject({
      question: expect.stringContaining('npm publish'),
      choices: ['Yes', 'No'],
    })
    await change(later)
    await reply(choice)
    expect([answers(), requests()]).toEqual([sent, []])
  })

  it('takes what to do instead, unless the words are about an ask that runs', async () => {
    const { ask, answers, requests, readings, change, end } = await setUp([{ id: 'fix' }])
    const words = 'use npm pack instead'
    await ask('pack my shop')
    await change(publishing)
    await ask(words)
    expect([answers(), requests().length]).toEqual([[], 2])
    await end()
    await change({ status: 'running' })
    await change(publishing)
    readings.push('They say what to do instead')
    await ask(words)
    expect([answers(), requests().length]).toEqual([[['background:fix', words]], 2])
  })

  type Page = Awaited<ReturnType<typeof setUp>>
  const asksAboutIt = async (page: Page) => {
    await page.ask('what does that do?')
    page.answer('It puts the package on the registry.')
    await page.end({ mode: 'answer' })
    expect(page.island()).toMatchObject({ question: '', answer: expect.stringContaining('registry') })
  }
  const closes = async (page: Page) => {
    page.stop()
    page.main.emit(island, 'guide:dismissed')
    await page.wait()
  }

  it.each<[string, ((page: Page) => unknown)[], boolean]>([
    ['an answer about it has closed', [asksAboutIt, closes], true],
    [
      'an answer about it has closed by itself',
      [asksAboutIt, ({ main }) => main.emit(island, 'guide:dismissed')],
      true,
    ],
    ['the user has thanked for an answer about it', [asksAboutIt, ({ ask }) => ask('thanks')], true],
    [
      'another ask, said without regard to it, has been answered',
      [({ say }) => say('open Notes'), ({ end }) => end(), closes],
      true,
    ],
    ['the user has closed it', [closes, asksAboutIt, closes], false],
    ['nobody has replied in time', [({ wait }) => wait(61_000), asksAboutIt, closes], false],
    [
      'the task has gone on meanwhile',
      [asksAboutIt, ({ change }) => change({ status: 'running', question: undefined }), closes],
      false,
    ],
  ])('is shown again only while it is open: %s', async (_name, turns, isShown) => {
    const page = await setUp([{ id: 'fix' }])
    await page.change(publishing)
    for (const turn of turns) await turn(page)
    await page.wait()
    expect(page.island().question).toEqual(isShown ? expect.stringContaining('npm publish') : '')
  })
})

it('shows the end of a task, but not over an ask that runs', async () => {
  const { ask, change, end, island: shown } = await setUp([{ id: 'fix' }])
  await ask('open Notes')
  await change({ status: 'waiting_for_input', question: 'Which port?' })
  expect(shown().backgroundResult).toBeNull()
  await end()
  await change({ status: 'completed', spokenSummary: 'Done for shop: The tests pass.' })
  expect(shown()).toMatchObject({
    answer: 'Done for shop: The tests pass.',
    answerTitle: 'Fix the tests',
    backgroundResult: { id: 'fix' },
  })
})

it('asks only after the user has closed an answer that had waited for a sign-in', async () => {
  const { ask, answer, change, end, main, wait, island: shown } = await setUp([{ id: 'fix' }])
  const closes = async () => {
    main.emit(island, 'guide:dismissed')
    await wait()
  }
  await ask('who is Mara?')
  await change({ status: 'waiting_for_input', question: 'Which port?' })
  const line = 'I dropped the earlier Linear request.'
  const park = { id: 'park-1', service: 'linear', name: 'Linear' }
  main.emit(IPC_DOMAIN.connectors, CONNECTORS_IPC.resume, { ...park, ok: false, line })
  answer('Mara is in Chat.')
  await end({ mode: 'answer' })
  await closes()
  expect(shown().answer).toBe(line)
  await closes()
  expect(shown().answer).toBe('Which port?')
})

it('shows the result of a fixed command as it is written, not as it is said', async () => {
  const { change, island: shown } = await setUp([{ id: 'install' }])
  const summary = 'Installed the dependencies of shop with npm.'
  await change({ status: 'completed', summary })
  expect(shown().answer).toBe(summary)
})

it('says on the card of a finished task that its draft still goes into an application', async () => {
  const { change, island: shown } = await setUp([{ id: 'trip' }])
  const deliver = { kind: 'app', app: 'Notes', display: 'Notes' } as const
  await change({ status: 'completed', summary: 'The plan is written.', deliver })
  expect(shown().answer).toBe('The plan is written.\n\nIts result goes into Notes once you pause.')
})

it('calls off the paste of a finished draft for "stop the task"', async () => {
  const deliver = { kind: 'app', app: 'Notes', display: 'Notes' } as const
  const { say, canceled, island: shown } = await setUp([{ id: 'trip', status: 'completed', deliver }])
  await say('stop the task')
  expect(canceled()).toEqual(['trip'])
  expect(shown().answer).toBe("Okay, this won't go into Notes: fix the tests.")
})

it('keeps the end of a task on show when an ask has just ended, or the user has just answered the task', async () => {
  const { ask, say, change, end, wait, answers, island: shown } = await setUp([{ id: 'fix' }])
  const ended = { answer: 'Done for shop: The tests pass.', active: false }
  const completed = { status: 'completed', spokenSummary: ended.answer } as const
  await ask('open Notes')
  await end({ done_basis: 'verified' })
  await change(completed)
  await wait(60_000)
  expect(shown()).toMatchObject(ended)

  await change({ status: 'waiting_for_input', question: 'Shall I fix the others too?' })
  await say('yes')
  expect(answers()).toHaveLength(1)
  await change(completed)
  await wait(60_000)
  expect(shown()).toMatchObject(ended)
})

it.each([
  ['an answer that the user reads', {}],
  ['what another task brought', { taskId: 'other' }],
])('leaves %s when a task ends or asks, and tells it in a line', async (_name, showsAnswer) => {
  const { change, wait, island: shown } = await setUp([{ id: 'fix' }], { closed: false, showsAnswer })
  await change({ status: 'completed', spokenSummary: 'Done for shop: The tests pass.' })
  expect(shown()).toMatchObject({ voiceNotice: 'shop finished.' })
  expect(shown().answer).toBeUndefined()
  await change(publishing)
  expect(shown()).toMatchObject({ voiceNotice: 'shop is waiting on you.' })
  expect(shown().question).toBeFalsy()
  await wait(60_000)
  expect(shown().voiceNotice).toBe('')
})

it.each<[string, Partial<BackgroundTask>, boolean]>([
  ['began it', { askId: 'a1' }, true],
  ['was added to it', { askId: 'a0', joinedAskIds: ['a1'] }, true],
  ['began another one', { askId: 'a0' }, false],
])('shows the end of a task in place of the receipt of the ask that %s: %s', async (_name, task, isShown) => {
  const peek = { closed: false, showsAnswer: { receiptOf: 'a1' } }
  const { change, island: shown } = await setUp([{ id: 'fix', ...task }], peek)
  await change({ status: 'completed', spokenSummary: 'The tests pass.' })
  expect(shown().answer).toBe(isShown ? 'The tests pass.' : undefined)
  expect(shown().voiceNotice).toBe(isShown ? undefined : 'shop finished.')
})

it('keeps the question of a task on show after a remark below it, and when another task ends meanwhile', async () => {
  const { ask, change, main, island: shown } = await setUp([{ id: 'fix' }, { id: 'page' }])
  await change({ status: 'waiting_for_input', question: 'Which port?' }, 'fix')
  await ask('great')
  // The island has cleared the card for the words that were typed below it.
  expect(main.calls(island, 'jarn:island:update').at(-1)).toMatchObject([{ answer: 'Which port?' }])
  await change({ status: 'completed', spokenSummary: 'The page is there.' }, 'page')
  expect(shown()).toMatchObject({ answer: 'Which port?', voiceNotice: 'shop finished.' })
})

it('asks about a command in a question of its own, not in an answer with a field for asks', async () => {
  const { change, reply, answers, island: shown } = await setUp([{ id: 'fix' }])
  await change(publishing)
  expect(shown()).toMatchObject({
    question: expect.stringContaining('npm publish'),
    choices: ['Yes', 'No'],
  })
  expect(shown().answer).toBeFalsy()
  await reply('Yes')
  expect(answers()).toEqual([['background:fix', 'Yes']])
})

it('shows a question on the closed island as a card without a "Yes" to press, and the end of a task only in a line', async () => {
  const { change, wait, main, island: shown } = await setUp([{ id: 'fix' }], { closed: true })
  await change(publishing)
  // Nobody may be there.
  await wait(10 * 60_000)
  expect(shown()).toMatchObject({
    answer: publishing.question,
    answerChips: [],
    backgroundResult: { id: 'fix' },
  })
  expect(shown().question).toBeFalsy()
  const updates = () => main.calls(island, 'jarn:island:update').length
  const before = updates()
  await change({ id: 'other', status: 'completed', question: undefined })
  expect(updates()).toBe(before)
  expect(main.calls(island, 'jarn:island:peek').map(([line]) => line)).toEqual(['', 'shop finished.'])
})

it('tells of a question about a command only in a line while the user may be typing', async () => {
  const { change, island: shown } = await setUp([{ id: 'fix' }], { closed: false, hasKeyboard: true })
  await change(publishing)
  expect([shown().question, shown().voiceNotice]).toEqual(['', 'shop is waiting on you.'])
})

it('leaves the page of the panel that the user reads when a task ends', async () => {
  const { change, island: shown } = await setUp([{ id: 'fix' }], { closed: false, showsPage: true })
  await change({ status: 'completed', spokenSummary: 'Done for shop: The tests pass.' })
  expect(shown().answer).toBeFalsy()
})

it('brings up a task whose last change the user must check, once it is quiet', async () => {
  const { change, wait, main } = await setUp([{}])
  main.answer(background, RESULT_CHECKS_IPC.mentioned, () => [])
  main.answer(background, RESULT_CHECKS_IPC.quiet, () => ({ locked: false, inMeeting: false }) as never)
  await change({ status: 'completed', connectorOutcome: 'uncertain' })
  await wait(60_000)
  expect(main.calls(background, RESULT_CHECKS_IPC.mark)).toContainEqual([['t1'], true])
})
