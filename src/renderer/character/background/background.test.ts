/*
 * Checks how asks about background work are told apart, from their wording to the task that is
 * started. The tables call the readers directly, for task talk, start asks and replies to a
 * waiting task. The tests after `setUp` mostly drive a router on mocked bridge calls, and look at
 * its answer and at what it passed on. The tables share their task constants, so a changed title,
 * age or question can alter the expected result of many rows.
 */
import { expect, it, vi } from 'vitest'
import type { CrewStartResult } from '../../../shared/crews/controls.ts'
import type { CrewRun } from '../../../shared/crews/crew.ts'
import { BUDGET_QUESTION } from '../../../shared/crews/crew-task.ts'
import type { StartedTask } from '../../../shared/tasks/start-input.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { readPlainly } from '../task/questions/reply-reader.ts'
import { createBackgroundTaskRouter } from './router.ts'
import { startAskOf, startPlaceOf } from './start-ask.ts'
import {
  answersQuestion,
  askingTask,
  asksForWords,
  mayAnswerInOtherWords,
  taskQuestionOf,
} from './task-replies.ts'
import { TaskReports } from './task-reports.ts'
import { taskTalkOf } from './task-talk.ts'

const MINUTE_MS = 60_000
/**
 * Times are relative to the moment of the call, so a task made five minutes ago stays recent
 * whenever the tests run.
 */
const ago = (minutes: number) => new Date(Date.now() - minutes * MINUTE_MS).toISOString()

/**
 * Fills in a plain running task, so that a test names only what matters to it. `fields` is spread
 * last and wins over the defaults.
 */
function taskOf(id: string, fields: Partial<BackgroundTask> = {}): BackgroundTask {
  // The goal falls back to the title and then to the id, and the title to the goal. With only a
  // title, as in HOTELS, both hold the same text; with neither, both hold the id.
  const goal = fields.goal ?? fields.title ?? id
  return {
    id,
    goal,
    title: goal,
    kind: 'agent-task',
    provider: 'jarn',
    projectPath: '',
    projectName: '',
    status: 'running',
    summary: '',
    steps: [],
    createdAt: ago(5),
    updatedAt: ago(1),
    ...fields,
  }
}

/**
 * "garden" is not among these, and only the lookup by name in `setUp` finds it.
 */
const projects = ['shop', 'blog'].map((projectName) => ({ projectName, projectPath: `/code/${projectName}` }))
const FIX = taskOf('fix', { title: 'Fix the failing test in shop', projectName: 'shop' })
/**
 * Created four minutes before FIX and tied to no project. Two tasks are running, so "how's it
 * going?" covers both, while "pause the task" settles on FIX.
 */
const HOTELS = taskOf('hotels', { title: 'Research hotels in Lisbon', createdAt: ago(9) })
/**
 * Already completed. The rows expect it when an ask names the login page, but not for "any
 * progress?" or "stop everything".
 */
const LOGIN = taskOf('login', { title: 'Redesign the login page', projectName: 'site', status: 'completed' })

/** What the page does with an ask while two tasks run. Null leaves it to the planner. */
function routeOf(ask: string): string | null {
  // Talk about a known task is read before a new start, so "cancel the shop task please" steers
  // FIX and does not reach `startAskOf`.
  const talk = taskTalkOf(ask, [FIX, HOTELS, LOGIN])
  if (talk)
    return `${talk.kind}${talk.stopsAll ? ' all' : ''}: ${talk.tasks.map(({ id }) => id).join(', ')}${talk.text ? `: ${talk.text}` : ''}`
  const start = startAskOf(ask)
  const place = start && startPlaceOf(start, projects)
  if (!place) return null
  // Only the goal is shown for a start in a project. Without one the title is shown if there is
  // one, so the two kinds of rows check different fields.
  if (place.kind === 'project') return `start in ${place.project.projectName}: ${start.goal}`
  return place.kind === 'unclear' ? 'which project?' : `start: ${start.title ?? start.goal}`
}

// Many null rows are a few words away from a routed one: "fix the failing test in shop" does not
// hand the work over, "pause it" names no task, and "how far is Lisbon?" asks about a place, where
// "how far is the hotel research?" is a check-in.
it.each([
  // Starts a task
  ['In the background, fix the failing test in shop', 'start in shop: fix the failing test in shop'],
  ['could you update the readme of blog in the background?', 'start in blog: update the readme of blog'],
  ['in the background for shop: upgrade the dependencies', 'start in shop: upgrade the dependencies'],
  ['delegate: refactor the cart module in shop', 'start in shop: refactor the cart module in shop'],
  ['run the tests in the background', 'which project?'],
  [
    "research the best noise-cancelling headphones in the background and tell me when you're done",
    'start: research the best noise-cancelling headphones',
  ],
  [
    'have an agent write a comparison of Postgres and SQLite',
    'start: write a comparison of Postgres and SQLite',
  ],
  ['in the background, compare the best note-taking apps', 'start: compare the best note-taking apps'],
  ['research how people take notes in the background', 'start: research how people take notes'],
  ['add a note to the readme of shop in the background', 'start in shop: add a note to the readme of shop'],
  ['migrate the blog posts into notes in the background', 'start in blog: migrate the blog posts into notes'],
  ['search github issues for that electron crash', 'start: search github issues for that electron crash'],
  // Hands it to a coding agent, which works in a project
  ['let Claude handle the shop checkout in the background', 'start in shop: handle the shop checkout'],
  ['have codex fix the login in the background', 'which project?'],
  // Starts a crew in a project, or one task without a project
  ['use a crew to build a shop prototype and its docs', 'start in shop: build a shop prototype and its docs'],
  ['use three agents to compare Larch and Elm and build a prototype', 'which project?'],
  ['have a few workers compare hotels in Lisbon and Porto', 'start: compare hotels in Lisbon and Porto'],
  // Adds to one
  ['tell the shop task to also update the changelog', 'tell: fix: also update the changelog'],
  ['tell the hotel task that it must have a pool', 'tell: hotels: it must have a pool'],
  // Asks about one
  ["how's it going?", 'check-in: fix, hotels'],
  ['any progress?', 'check-in: fix, hotels'],
  ['how is the shop task going', 'check-in: fix'],
  ['any update on the hotels?', 'check-in: hotels'],
  ['is the login page done yet?', 'check-in: login'],
  ["what's running in the background?", 'check-in: fix, hotels'],
  ['are you done?', 'check-in: fix, hotels'],
  // Steers one
  ['stop that', 'stop: fix, hotels'],
  ['stop everything', 'stop all: fix, hotels'],
  ['cancel both tasks', 'stop all: fix, hotels'],
  ['cancel the shop task please', 'stop: fix'],
  ['pause the hotel research', 'pause: hotels'],
  ['pause all tasks', 'pause: fix, hotels'],
  ['pause the background tasks', 'pause: fix, hotels'],
  ['pause the task', 'pause: fix'],
  ['stop working on the hotels', 'stop: hotels'],
  // Is none of its business
  ['fix the failing test in shop', null],
  ['open Spotify in the background', null],
  ['play some jazz in the background', null],
  ['do that in the background', null],
  ['keep that running in the background', null],
  ['download the invoice in the background', null],
  ['send Mara the file in the background', null],
  ['write a summary of this page in the background', null],
  ['clean up my inbox in the background', null],
  ['in the background, find out which e-bike is best and write it into a note', null],
  ['research e-bikes in the background and write the result to Notes', null],
  ['have an agent research e-bikes and add it to the e-bike note', null],
  ['make the background blue', null],
  ['in the background for tomorrow: book a table', null],
  ['fix the tests in shop, but not in the background', null],
  ["write a report on tea but don't do it in the background", null],
  ['build a game with two agents that fight each other', null],
  ["don't run the tests in the background", null],
  ["fix the login and the docs in shop, but don't use a crew", null],
  ['send the crew an email about the login and the docs in shop', null],
  ['remind me to search GitHub issues for crashes', null],
  ['write a report on tea in the background tomorrow', null],
  ['write a report on tea in the background tomorrow morning', null],
  ['tomorrow, write a report on tea in the background', null],
  ["while I'm away, water the plants", null],
  ['start a background task to find out why the checkout is slow', null],
  ['how are you doing?', null],
  ['how is the weather going to be?', null],
  ['how is Mara doing?', null],
  ['any news about Lisbon?', null],
  ['how long is the bridge?', null],
  ['how far is Lisbon?', null],
  ['how far is the hotel research?', 'check-in: hotels'],
  ['how do I cancel it?', null],
  ['I want to quit my job', null],
  ['is the store open?', null],
  ['stop', null],
  ['stop the music', null],
  ['cancel my meeting', null],
  ['cancel the hotel', null],
  ["tell the shop that I'm late", null],
  ['cancel the timer', null],
  ['pause it', null],
  ['quit Safari', null],
  ['tell Mara to call me', null],
  ['tell me a joke', null],
  ['tell Codex to stop in the background', null],
])('%j is routed to %j', (ask, route) => {
  expect(routeOf(ask)).toBe(route)
})

// A completed task whose text is still to be delivered can be stopped, so "stop everything" takes
// both tasks, while "stop the task" takes only the running one. Undefined means that the ask was
// not read as task talk.
it.each([
  ['stop the rome task', ['rome']],
  ['stop the task', ['hotels']],
  ['stop that', ['hotels']],
  ['stop everything', ['hotels', 'rome']],
  ['stop working on rome', ['rome']],
  ['cancel the flight to rome', undefined],
  ['stop the music', undefined],
])('takes "%s" for %j while a finished text still waits to be pasted', (ask, stopped) => {
  const deliver = { kind: 'app', app: 'Notes', display: 'Notes' } as const
  // The title holds "Music" and "Rome", so "stop the music" and "cancel the flight to rome" share
  // a word with it and must still leave it alone.
  const text = taskOf('rome', { title: 'Music history of Rome', status: 'completed', deliver })
  expect(taskTalkOf(ask, [HOTELS, text])?.tasks.map(({ id }) => id)).toEqual(stopped)
})

it('takes "how is it going?" for a greeting when the only task stopped long ago', () => {
  // Three hours without an update, where the default task had one a minute ago.
  const old = taskOf('old', { status: 'paused', updatedAt: ago(180) })
  expect(taskTalkOf('how is it going?', [old])).toBeNull()
  // Saying "the task" makes it a question about the work again, even with a task this old.
  expect(taskTalkOf('how is the task going?', [old])?.tasks).toEqual([old])
})

const waiting = { status: 'waiting_for_input' } as const
/**
 * Offers two values, so a reply can be a value ("8080"), a place in the list ("the second one") or
 * a sentence around one of them.
 */
const PORT = taskOf('port', { ...waiting, question: 'Which port should the server use, 3000 or 8080?' })
const PUBLISH = taskOf('publish', {
  ...waiting,
  question: 'May I run npm publish?',
  heldCommand: { key: 'k', command: 'npm publish', reason: '', verdict: 'ask' },
})
/**
 * Has no `question`, so the one to answer must come from the held command. "send" occurs only in a
 * file name there: "yes, send it" must not release a deletion, while "yes, delete it" fits what
 * the command does.
 */
const ERASE = taskOf('erase', {
  ...waiting,
  heldCommand: { key: 'k', command: 'rm -r send-queue', reason: 'deletes files', verdict: 'ask' },
})
/**
 * Its choices are "Keep going" and "Stop", so a bare "stop" is an answer here, though the routing
 * table leaves the same word to the planner.
 */
const CREW = taskOf('crew', { ...waiting, question: BUDGET_QUESTION })
/**
 * The sign-in is only offered, so the choices are to sign in, with the name of the app in the
 * label, or to skip it.
 */
const SIGN_IN = taskOf('sign-in', {
  ...waiting,
  signIn: { state: 'offered', host: 'a.example', app: 'Arc', options: ['user-browser', 'skip'] },
})
const SIGNING_IN = taskOf('signing-in', { ...waiting, signIn: { state: 'showing', host: 'a.example' } })

// The same words can count when spoken but not when typed, as "the one from yesterday" does.
// Orders, thanks and greetings count in neither case, so a waiting task does not swallow them.
it.each([
  ['8080', true, true],
  ['the second one', true, true],
  ['yes', true, true],
  ['I would rather have 3000 because the other one is taken', true, true],
  ['the one from yesterday', true, false],
  ['open Notes', false, false],
  ['what is the weather', false, false],
  ['thanks', false, false],
  ['good morning', false, false],
  ['say that again', false, false],
  ['next song', false, false],
  ['every Monday at 9 open my mail', false, false],
  ['hold on', false, false],
])('%j answers "Which port?" when it was said: %s, and typed: %s', (text, spoken, typed) => {
  expect([answersQuestion(text, PORT, 'voice'), answersQuestion(text, PORT, 'typed')]).toEqual([
    spoken,
    typed,
  ])
})

it.each([
  ['Which port should I use, 3000 or 8080?', true],
  ['I found two files. Which one is it, a.txt or b.txt?', true],
  ['Shall I delete what is left?', false],
  ['What about deleting the drafts?', false],
  ['When you are back, shall I pay?', false],
  ['What is the budget? Shall I pay now?', false],
])('%j asks for words, not for a yes: %s', (question, isOpen) => {
  expect(asksForWords(taskOf('asking', { ...waiting, question }))).toBe(isOpen)
})

// False covers two cases: "8080" and "yes" are plain answers that need no model, while "play some
// jazz" is an ask of its own. "open Notes" is true here although `answersQuestion` refuses it, so
// the two functions are not opposites.
it.each([
  ['8080', false],
  ['the one from yesterday', true],
  ['put it in the settings', true],
  ['open Notes', true],
  ['run the server', true],
  ['yes', false],
  ['why?', false],
  ['what is the weather', false],
  ['play some jazz', false],
  ['next song', false],
  ['set a timer', false],
  ['set a timer for 5 minutes', false],
  ['every Monday at 9 open my mail', false],
  ['stop it', false],
  ['thanks', false],
])('only the model can tell if %j answers "Which port?": %s', (text, isOpen) => {
  expect(mayAnswerInOtherWords(text, PORT)).toBe(isOpen)
})

// A choice is picked only when the whole reply fits it. "yes, and open Notes" begins with consent
// but adds an order, and "use npm pack instead" wants another command, so neither may release the
// held one.
it.each([
  ['yes', PUBLISH, 'Yes'],
  ['yes, publish it', PUBLISH, 'Yes'],
  ["don't publish it", PUBLISH, 'No'],
  ['send it', PUBLISH, null],
  ['yes, and open Notes', PUBLISH, null],
  ['use npm pack instead', PUBLISH, null],
  ['yes, delete it', ERASE, 'Yes'],
  ['yes, send it', ERASE, null],
  ['yes', CREW, 'Keep going'],
  ['please keep going', CREW, 'Keep going'],
  ['stop', CREW, 'Stop'],
  ['sure', SIGN_IN, 'Sign in in Arc'],
  ['not now', SIGN_IN, 'Skip signing in'],
  ["I'm done", SIGNING_IN, "I'm done"],
  ['play some jazz', SIGN_IN, null],
])('%j picks at once, for the question of %o: %j', (text, task, choice) => {
  // The `!` holds because the tasks in this table all wait with a question, a held command or a
  // sign-in. A new row needs one of these too.
  const reading = readPlainly(text, taskQuestionOf(task)!)
  // A reading of another kind also ends as null, so a null row rules out a picked choice but not
  // that something was read.
  expect(reading?.kind === 'choice' ? reading.choice : null).toBe(choice)
})

it.each([
  ['8080', [PORT], PORT, 'port'],
  ['8080', [PORT], undefined, undefined],
  ['sure', [SIGN_IN], undefined, undefined],
  ["I'm done", [SIGNING_IN], undefined, 'signing-in'],
  ["I'm done", [SIGNING_IN, SIGN_IN], undefined, undefined],
  ['Okay, done.', [SIGNING_IN], undefined, 'signing-in'],
  ["I'm in Paris", [SIGNING_IN], undefined, undefined],
  ['done with the dishes', [SIGNING_IN], undefined, undefined],
  ['Sign in in Arc', [SIGN_IN], undefined, 'sign-in'],
])('%j may answer, among the tasks %o, when Jarn spoke last of %o: %s', (text, tasks, spokenOf, id) => {
  expect(askingTask(text, tasks, spokenOf)?.id).toBe(id)
})

/**
 * Builds a router on new mocks at each call, so call counts do not leak between tests. By default
 * a start gives task 7, a crew is refused as busy, and a goal needs a project. Passing `undefined`
 * for `start` keeps its default while the options change.
 */
function setUp(
  start = vi.fn(async () => ({ id: '7' }) as StartedTask),
  { hasOtherMachine = false, needsProject = true } = {},
) {
  const goalNeedsProject = vi.fn(async () => needsProject)
  const crewStart = vi.fn<Window['jarn']['crewStart']>(async () => ({
    ok: false,
    reason: 'busy',
    line: 'Busy.',
  }))
  const router = createBackgroundTaskRouter({
    startBackgroundTask: start,
    crewStart,
    getProjects: async () => projects,
    // A name without a project gives an empty list and not an error.
    findProjects: async (name) =>
      name === 'garden' ? [{ projectName: name, projectPath: '/code/garden' }] : [],
    hasOtherMachine: async () => hasOtherMachine,
    goalNeedsProject,
  })
  return { router, start, crewStart, goalNeedsProject }
}

it('starts a crew in the named project, and one task for what is no work for a crew', async () => {
  const { router, start, crewStart } = setUp()
  const ask = 'use three workers to compare these two frameworks and build a prototype in shop'
  // "busy" ends the ask with the line of the refusal, unlike "invalid" at the end of this test.
  expect(await router.handle(ask)).toEqual({ kind: 'failed', line: 'Busy.' })
  // The number of workers moves within the goal: "use three workers to" leaves the front, and ",
  // with three workers" is added at the end.
  expect(crewStart).toHaveBeenCalledWith({
    projectPath: '/code/shop',
    goal: 'compare these two frameworks and build a prototype in shop, with three workers',
    source: 'phrase',
  })
  // The clock is faked before the slow ask is handled. A timer set earlier would run on the real
  // clock and not move with the 5000 ms below.
  vi.useFakeTimers()
  const planned = Promise.withResolvers<CrewStartResult>()
  crewStart.mockReturnValueOnce(planned.promise)
  const slow = router.handle(`${ask} soon`)
  await vi.advanceTimersByTimeAsync(5000)
  // The answer has to come while the crew is still being planned, so this stands before `planned`
  // is resolved. A router that waited for the crew would hang here.
  const answer = await slow
  vi.useRealTimers()
  const workers = [{ label: 'Research', browserMode: 'headless' }, { label: 'Build' }]
  // The 99 letters stand for a long reason. The written line keeps it, while the spoken one ends
  // at "a headless browser".
  const ackLine = `2 Jarns are on it: Research and Build. Research uses a headless browser because ${'x'.repeat(99)}.`
  planned.resolve({ ok: true, crew: { ackLine, workers } as CrewRun })
  expect(answer).toMatchObject({ line: expect.stringContaining('planning') })
  // `later` settles once the crew is planned. For another kind of answer the value is not an
  // object with a line, so the match fails instead of passing unseen.
  expect(answer?.kind === 'started' && (await answer.later)).toMatchObject({
    line: ackLine,
    spoken: '2 Jarns are on it: Research and Build. Research uses a headless browser.',
  })

  // After "invalid" the work goes on as one task in the same project, and the trigger `crew` tells
  // where it came from.
  crewStart.mockResolvedValue({ ok: false, reason: 'invalid', line: '' })
  expect(await router.handle(`${ask} again`)).toMatchObject({ kind: 'started' })
  expect(start).toHaveBeenCalledWith(expect.objectContaining({ projectPath: '/code/shop', trigger: 'crew' }))
})

it('starts one task for an ask that arrives twice, and says so when it joined an earlier one', async () => {
  const { router, start } = setUp(vi.fn(async () => ({ id: '7', joinedFollowUp: true }) as StartedTask))
  const ask = 'in the background, fix the tests in shop'
  // Both calls begin before either has finished, and they carry the same id. This covers an ask
  // that is delivered twice at once, not one repeated after its answer.
  const answers = await Promise.all([router.handle(ask, 'a'), router.handle(ask, 'a')])
  expect(start.mock.calls).toEqual([
    [
      {
        kind: 'agent-task',
        projectPath: '/code/shop',
        goal: 'fix the tests in shop',
        trigger: 'explicit',
        askId: 'a',
      },
    ],
  ])
  // `joinedFollowUp` in the result of the start chooses this line.
  expect(answers[0]).toMatchObject({ line: "I'm already on that in shop, and added what you just said." })
})

// `getProjects` does not list "garden", so both forms depend on the lookup by name. With "for
// garden:" the place is also taken off the goal.
it('works in a project that no agent has worked in yet', async () => {
  const { router, start } = setUp()
  await router.handle('in the background, write a report on the tests of the garden project')
  await router.handle('in the background for garden: upgrade the dependencies')
  expect(start.mock.calls).toMatchObject([
    [{ projectPath: '/code/garden' }],
    [{ projectPath: '/code/garden', goal: 'upgrade the dependencies' }],
  ])
})

it('asks for the project, and takes its label or its misspelt name', async () => {
  const { router, start } = setUp()
  const answer = await router.handle('run the tests in the background')
  // Narrows the type to the answer that has `choices` and `choose`, and stops the test with a
  // clear message for any other.
  if (answer?.kind !== 'choose-project') throw new Error('No question')
  expect(answer.choices).toEqual(['shop', 'blog'])
  // Null comes back at once, not as a promise, when the reply names no project. The question stays
  // open, so the next reply can still answer it.
  expect(answer.choose('open Notes')).toBeNull()
  await answer.choose('the blog')
  expect(start).toHaveBeenCalledWith(
    expect.objectContaining({ projectPath: '/code/blog', goal: 'run the tests' }),
  )
})

// The last column counts how often the router had to find out whether the goal needs a project.
// Naming shop, or running "the tests", settles that without asking, so the false in those rows has
// no effect. Where it does ask, false leaves the ask to the planner and true leads to the question
// of which project.
it.each([
  ['write a script that renames my photos in the background', false, null, 1],
  ['write a test for the cart in the background', true, 'choose-project', 1],
  ['write a script that checks the links in shop in the background', false, 'started', 0],
  ['run the tests in the background', false, 'choose-project', 0],
])('takes %j, whose work needs a project: %s, as %s', async (ask, needsProject, kind, questions) => {
  const { router, goalNeedsProject } = setUp(undefined, { needsProject })
  expect((await router.handle(ask))?.kind ?? null).toBe(kind)
  expect(goalNeedsProject).toHaveBeenCalledTimes(questions)
})

it('tells the reason of a refusal without the names of the bridge', async () => {
  // Electron puts the name of the channel before an error that a handler in the main process
  // throws. Only the inner message may reach the user.
  const refusal = "Error invoking remote method 'jarn:backgroundTasks:start': Error: The disk is full."
  const { router } = setUp(vi.fn(() => Promise.reject(new Error(refusal))))
  expect(await router.handle('in the background, fix the tests in shop')).toEqual({
    kind: 'failed',
    line: 'The disk is full.',
  })
})

it('reports each end and question once, but neither the tasks of an earlier run nor what the user did', () => {
  const reports = new TaskReports()
  // One `reports` serves the whole test and remembers earlier calls, so the order of the
  // expectations below matters.
  const news = (...tasks: BackgroundTask[]) =>
    reports.newsIn(tasks).map(({ id, status }) => `${id} ${status}`)
  // Keeps the id of FIX, so the lists read as one task that changes its state.
  const as = (status: BackgroundTask['status'], fields = {}) => ({ ...FIX, status, ...fields })
  // The first list only sets the starting point: LOGIN is completed in it, and that is not news.
  expect(news(FIX, LOGIN)).toEqual([])
  expect(news(as('waiting_for_input'), LOGIN)).toEqual(['fix waiting_for_input'])
  expect(news(as('waiting_for_input'))).toEqual([])
  // The status is the same as before, but the question is new, so the task is reported again.
  expect(news(as('waiting_for_input', { question: 'Which port?' }))).toEqual(['fix waiting_for_input'])
  expect(news(as('running'))).toEqual([])
  expect(news(as('paused'))).toEqual([])
  expect(news(as('running'))).toEqual([])
  // A pause with a `budgetStop` is news, while the plain pause two steps earlier is not.
  expect(news(as('paused', { budgetStop: { kind: 'paused' } }))).toEqual(['fix paused'])
  // HOTELS turns up for the first time as canceled and stays silent, while the end of FIX is told
  // in the same call.
  expect(news(as('completed'), { ...HOTELS, status: 'canceled' })).toEqual(['fix completed'])
})

// "on the build machine" starts a task only when another machine is known, while "ssh into
// build-box" is enough without one. A question about how to use ssh starts nothing, even with a
// machine.
it.each([
  ['Read the log on the build machine and tell me why it failed', true, true],
  ['Read the log on the build machine and tell me why it failed', false, false],
  ['ssh into build-box and tail the log', false, true],
  ['how do I ssh into my server?', true, false],
])('with "%s" and another machine: %s, a task looks there: %s', async (ask, hasOtherMachine, isStarted) => {
  const { router, start } = setUp(undefined, { hasOtherMachine })
  expect((await router.handle(ask))?.kind).toBe(isStarted ? 'started' : undefined)
  if (isStarted)
    expect(start).toHaveBeenCalledWith(expect.objectContaining({ projectPath: '', surface: 'web' }))
})

it('says that one worker does what belongs to no project, though several were asked for', async () => {
  const { router, crewStart } = setUp()
  // The default crew mock would answer "Busy.", so this line also shows that the ask took the way
  // of a single task.
  expect(await router.handle('compare hotels in Lisbon and Porto with three workers')).toMatchObject({
    line: expect.stringMatching(/^Several Jarns can only share work in a project, so one does this\. On it/),
  })
  expect(crewStart).not.toHaveBeenCalled()
})
