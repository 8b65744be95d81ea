import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

const PAGES = [
  ...['larkspur-goods.com', 'tideline-journal.org', 'tideline-journal.org/weather', 'harbour-ferries.com'],
  ...['harbour-ferries.com/timetable', 'field-library.org', 'dune-house.net', 'dune-house.net/rules'],
  ...['dune-house.net/stay', 'quayside-market.com'],
]

const start = (goal: string) =>
  jarn.run<BackgroundTask>(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify({ kind: 'agent-task', projectPath: '', goal })})`,
  )
const taskOf = async ({ id }: BackgroundTask) =>
  (await jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')).find(
    (task) => task.id === id,
  )!
const outputs = async (task: BackgroundTask) =>
  (await taskOf(task)).steps.map(({ output }) => output).join('\n')

beforeAll(() => jarn.signIn())

it('looks something up and reads ten pages in a browser that nobody sees, while the user types', async () => {
  await jarn.press('Notes', '#dock')
  const goal = ['look up ferry timetable', ...PAGES.map((page) => `look at https://${page}`)].join(', then ')
  const task = await start(goal)
  const note = `document.querySelector('.window[data-app=Notes] textarea')`
  await soon(() => jarn.onScreen(`${note} !== null`)).toBe(true)
  await jarn.onScreen(`${note}.focus()`)
  await jarn.person.call('typeText', { text: 'Tulips and two stamps' })
  // The window with the live picture of the page opens by itself.
  await soon(() =>
    jarn.person.call('runInPage', { page: 'task-view.html', script: 'document.images.length' }),
  ).toBe(1)
  await soon(async () => (await taskOf(task)).status).toBe('completed')
  expect(await jarn.onScreen(`${note}.value`)).toContain('Tulips and two stamps')
  expect((await taskOf(task)).searches).toMatchObject([
    { engine: 'Google', query: 'ferry timetable', status: 'completed' },
  ])
  expect(await outputs(task)).toContain('Eight pages were open')
  expect((await taskOf(task)).resources ?? []).toEqual([])

  const other = await start(`look at file://${join(jarn.userData, 'jarn-desktop.json')}`)
  await soon(async () => (await taskOf(other)).status).toBe('completed')
  expect(await outputs(other)).toContain('opens only from your own folder')
})
