/*
 * Has crews and single asks work in the browser and the notes of a user who goes on with something
 * else, and checks what they did and what they left open. Scripts in `island.html` drive the app,
 * `jarn.onScreen` reads the practice screen, `jarn.person` acts as the user, and replies of the
 * model are queued before the step that needs them. The tests share one app and one screen, so
 * what one leaves open is still there for the next.
 */
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import type { BrowserCalls } from '../practice/mac/apps/browser/calls.ts'
import { git, makeRepo, writeTranscript } from '../src/main/world/world.testing.ts'
import type { Point } from '../src/platform/screen.ts'
import { type CrewRun, isCrewActive } from '../src/shared/crews/crew.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ prepare: createProject, environment: { JARN_BACKGROUND_ACTING: '1' } })
const project = () => join(jarn.home, 'code/presents')

/** Jarn knows the project, because the user has run a coding agent there. */
function createProject(): void {
  makeRepo(project(), join(jarn.home, 'code/presents.git'), 'Begin', { 'list.md': 'A mug' })
  git(project(), 'init', '--bare', join(jarn.home, 'code/presents.git'))
  writeTranscript(jarn.home, project(), 's1', [])
}

/**
 * Picks the newest crew by comparing `createdAt` as text, because crews of earlier tests may still
 * be in the list. It needs at least one crew: with none, the result is undefined in spite of the
 * type.
 */
const crew = async () => {
  const crews = await jarn.run<CrewRun[]>('island.html', 'jarnIsland.crewList()')
  return crews.sort((a, b) => a.createdAt.localeCompare(b.createdAt)).at(-1)!
}

/** Starts a crew of one worker for each goal. */
async function start(...goals: string[]): Promise<void> {
  const workers = goals.map((goal, at) => {
    const id = `w${at}`
    return { id, label: id, role: 'other', surfaces: ['browser'], goal, doneWhen: 'It is done.' }
  })
  // The plan has to be queued before `crewStart`, which leads to the request for it. Two goals
  // give the workers `w0` and `w1`, in the order of the goals.
  jarn.model.queue({ kind: 'crew_plan', calls: [{ name: 'crew_plan', input: { workers } }] })
  const input = { projectPath: project(), goal: 'Find presents', source: 'phrase' }
  await jarn.run('island.html', `jarnIsland.crewStart(${JSON.stringify(input)})`)
}

type Windows = ReturnType<BrowserCalls['browserState']>['windows']
const windows = () => jarn.onScreen<Windows>('practiceScreen.browserState().windows')
/** The sites that each window shows, in the order of their names. */
const pages = async () => {
  const siteOf = (url: string) => URL.parse(url)?.hostname.replace('.localhost', '')
  // Tabs keep their order within a window, as in `shop and library`. The windows are sorted, so
  // the checks don't depend on which one opened first.
  return (await windows()).map(({ tabs }) => tabs.map(({ url }) => siteOf(url)).join(' and ')).sort()
}

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'input'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  // The browser's first window is the `start` in the lists of pages below. Notes comes second,
  // because the first test types there.
  await jarn.press('Browser', '#dock')
  await jarn.press('Notes', '#dock')
})

it('shops in a window of the user’s browser while the user types, and stops before it pays', async () => {
  const note = `document.querySelector('.window[data-app=Notes] textarea')`
  await soon(() => jarn.onScreen(`${note} !== null`)).toBe(true)
  await start(
    'look at http://shop.localhost/, then press "Add Enamel mug to the basket" on the page, then look at http://shop.localhost/basket, then press "Place order" on the page',
    'look at http://journal.localhost/',
  )
  const { x, y } = await jarn.onScreen<Point>(`${note}.getBoundingClientRect().toJSON()`)
  await jarn.person.call('click', { x: x + 20, y: y + 20 })
  let typed = ''
  // Each round types once more and then looks at the crew, so the typing overlaps with the work
  // until the crew has ended. After three rounds `typed` is `figs figs figs `.
  await soon(async () => {
    await jarn.person.call('typeText', { text: 'figs ' })
    typed += 'figs '
    return isCrewActive(await crew())
  }).toBe(false)
  // One key that got lost or landed elsewhere would break this unbroken text.
  expect(await jarn.onScreen(`${note}.value`)).toContain(typed)
  const [shopper, reader] = (await crew()).workers
  expect(shopper).toMatchObject({
    browserMode: 'user',
    progress: expect.stringContaining('"Place order" may pay'),
  })
  expect(reader!.progress).toContain('The village that keeps its own time')
  // The windows of both workers are gone, and the user's own is still there.
  await soon(pages).toEqual(['start'])
})

it('closes after a crash only what the workers had open', async () => {
  // Both goals end with a question, which keeps the workers waiting and their windows open until
  // the crash.
  await start(
    'look at http://shop.localhost/, then ask which colour',
    'look at http://journal.localhost/, then ask which one',
  )
  await soon(pages).toEqual(['journal', 'shop', 'start'])
  await soon(async () => (await crew()).workers.map(({ state }) => state)).toEqual(
    Array(2).fill('waiting_for_input'),
  )
  // This tab is opened on the screen and not by a worker, but in a worker's window. It is what the
  // tidying up must spare.
  const shop = (await windows()).find(({ tabs }) => tabs[0]!.url.includes('shop'))!
  await jarn.onScreen(
    `practiceScreen.openBrowserTab({ window: ${shop.id}, address: 'http://library.localhost/' })`,
  )
  // SIGKILL leaves the app no moment to close anything, so the windows are unchanged until the
  // next start. That start closes `journal` and takes `shop` out of `shop and library`, which
  // leaves `library`.
  await jarn.kill('SIGKILL')
  await soon(pages).toEqual(['journal', 'shop and library', 'start'])
  await jarn.start()
  await soon(pages).toEqual(['library', 'start'])
})

it('goes on in a window of its own with the ask that runs in the browser, when the user wants to do something else', async () => {
  const tasks = () => jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')
  const handedOver = async () => (await tasks()).find(({ handoff }) => handoff)
  await jarn.press('Browser', '#dock')
  await soon(() => jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Browser')
  // This promise never resolves, so the ask stays in the middle of planning and can still be
  // handed over.
  jarn.model.queue({ holdUntil: new Promise(() => {}) })
  await jarn.ask('look at http://ferry.localhost/')
  // The ask must have reached the planner before the user leaves, or there would be nothing under
  // way to hand over.
  await soon(() => jarn.model.requests('plan')).not.toEqual([])
  // While the user is still in that browser, Jarn would go on in one of its own.
  await jarn.press('Notes', '#dock')
  await soon(() => jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Notes')
  await jarn.run('island.html', `jarnIsland.submitAsk('finish that in the background')`)
  await soon(async () => (await handedOver())?.status).toBe('completed')
  expect(await handedOver()).toMatchObject({
    handoffBrowser: { mode: 'user', app: 'Browser' },
    summary: expect.stringContaining('Harbour'),
  })
  // The page at which it ended waits for the user.
  await soon(pages).toContain('ferry')
  // The work in the background must not have brought the browser to the front.
  await soon(() => jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Notes')
})

it('goes on in a note while the user works in Files, but not while they are in Notes, and in no terminal', async () => {
  // Waits until the app really is in front, because what happens to the ask depends on where the
  // user is at that moment.
  const show = async (app: string) => {
    await jarn.press(app, '#dock')
    await soon(() => jarn.run('island.html', 'jarn.frontmostApp()')).toBe(app)
  }
  const finishLater = () => jarn.ask('finish that in the background', { steered: true })
  const tasks = () => jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')
  // Only a task with a `window` counts as handed over, so the list stays empty as long as Jarn
  // merely waits.
  const handedOver = async () => (await tasks()).filter(({ window }) => window)
  const text = () => jarn.onScreen(`document.querySelector('.window[data-app=Notes] textarea').value`)

  await show('Notes')
  // Holds the reply for good, so the typing is still unfinished when the user asks for it to be
  // finished later.
  jarn.model.queue({ kind: 'hands', holdUntil: new Promise(() => {}) })
  await jarn.ask('Type plums into Notes')
  await soon(() => jarn.model.requests('hands')).not.toEqual([])
  await finishLater()
  await soon(jarn.island).toContain("You're in Notes right now, so I'll wait for you there.")
  expect(await handedOver()).toEqual([])
  await show('Files')
  // The same sentence as before now succeeds, because the user has gone from Notes to Files. The
  // ask itself is not said again.
  await finishLater()
  await soon(async () => (await handedOver()).map(({ status }) => status)).toEqual(['completed'])
  expect(await text()).toContain('plums')
  expect(await jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Files')

  await show('Terminal')
  jarn.model.queue({ kind: 'hands', holdUntil: new Promise(() => {}) })
  await jarn.ask('Type plums into Terminal')
  // Leaving helped with Notes. Here the refusal has to be the same in front of Terminal and away
  // from it.
  for (const app of ['Terminal', 'Files']) {
    await show(app)
    // The recording starts before the sentence is said, so a line that shows only briefly isn't
    // missed.
    const shown = await jarn.recordIsland()
    await finishLater()
    await soon(shown).toContain("Terminal is a terminal, so I won't type into it in the background.")
  }
  // The one task is still that of the note, so the terminal has added none.
  expect(await handedOver()).toHaveLength(1)
  // The ask for the terminal is still held by its reply and would otherwise run on into the next
  // test.
  await jarn.run('island.html', `jarnIsland.submitAsk('stop')`)
})

it('leaves a form that it has filled in open for the user', async () => {
  await jarn.press('Notes', '#dock')
  await soon(() => jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Notes')
  const browser = (input: object) => ({ kind: 'worker' as const, calls: [{ name: 'browser', input }] })
  // One reply for each turn of the worker: open the page, type the name, then say that it is done.
  // Nothing presses Send.
  jarn.model.queue(
    browser({ action: 'open', url: 'http://inn.localhost/contact' }),
    browser({ action: 'type', selector: '[name=name]', text: 'Ada' }),
    { kind: 'worker', text: 'The form is filled in. Press Send yourself.' },
  )
  const start = { kind: 'agent-task', projectPath: '', surface: 'web', goal: 'Fill in the form of the inn' }
  const { id } = await jarn.run<BackgroundTask>(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify(start)})`,
  )
  const tasks = () => jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')
  await soon(async () => (await tasks()).find((task) => task.id === id)?.status).toBe('completed')
  // The tab has to outlast the app that opened it, so the form is read only after a quit and a new
  // start.
  await jarn.quit()
  await jarn.start()
  const tab = (await windows()).flatMap(({ tabs }) => tabs).find(({ url }) => url.includes('/contact'))!
  expect(
    await jarn.person.call('runInTab', {
      tab: tab.id,
      script: 'document.querySelector("[name=name]").value',
    }),
  ).toBe('Ada')
})
