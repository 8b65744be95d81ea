import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import type { TaskPipFrame } from '../../../shared/tasks/task-view.ts'
import { fakeDesktop, laptop } from '../desktop.testing.ts'
import type { TaskPipSource } from './deps.ts'
import { createFinalPages } from './final-pages.ts'
import { taskPipLooksOutside, taskPipOpenableUrl } from './openable-url.ts'
import { pipBoundsStore } from './placement.ts'
import { taskPipState } from './task-state.ts'
import { createTaskView } from './task-view.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const task = (fields: Partial<BackgroundTask> = {}): BackgroundTask => ({
  id: 'one',
  kind: 'agent-task',
  provider: 'jarn',
  projectPath: '/tasks/one',
  projectName: '',
  title: 'Book a table',
  goal: 'Book a table',
  status: 'running',
  summary: '',
  steps: [],
  createdAt: new Date().toISOString(),
  updatedAt: '',
  ...fields,
})
const pageOf = (url: string): Partial<BackgroundTask> => ({
  resources: [{ id: 'tab', kind: 'browser', title: '', status: 'running', url }],
})
const signIn = (host: string): Partial<BackgroundTask> => ({
  status: 'waiting_for_input',
  question: `Sign in to ${host}`,
  signIn: { state: 'offered', host },
})
const frame: TaskPipFrame = { dataUrl: 'data:image/jpeg;base64,', width: 1, height: 1, capturedAt: 0 }

function setUp() {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-task-view-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const desktop = fakeDesktop([laptop, { ...laptop, id: 2, bounds: { ...laptop.bounds, x: 1440 } }])
  const tasks = new Map<string, BackgroundTask>()
  const sources = new Map<string, TaskPipSource>()
  const answer = vi.fn().mockResolvedValue({})
  const onChange = vi.fn()
  const view = createTaskView({
    screen: desktop.platform.screen,
    boundsStore: pipBoundsStore(join(folder, 'bounds.json')),
    task: (id) => tasks.get(id),
    source: (id) => sources.get(id),
    captureWindow: async () => frame,
    answer,
    onChange,
    createWindow(bounds, onLoaded) {
      const window = desktop.platform.windows.create({
        ...bounds,
        show: false,
        page: { name: 'task-view', bootArguments: [] },
      })
      queueMicrotask(onLoaded)
      return window
    },
  })
  return {
    desktop,
    view,
    sources,
    answer,
    onChange,
    /** Replaces the list of tasks. */
    push(...list: BackgroundTask[]) {
      tasks.clear()
      for (const each of list) tasks.set(each.id, each)
      view.onTasks(list)
    },
    /** Adds a source that streams pictures and counts its stops. */
    stream(id: string, pageKey = 'a') {
      const stop = vi.fn()
      const startScreencast = vi.fn(async ({ onFrame }: { onFrame(frame: TaskPipFrame): void }) => {
        onFrame(frame)
        return stop
      })
      sources.set(id, { kind: 'screencast', pageKey, browser: { startScreencast } })
      return { startScreencast, stop }
    },
  }
}
const settle = () => vi.advanceTimersByTimeAsync(0)
const aWhile = () => vi.advanceTimersByTimeAsync(60_000)

it('opens once for a page on the web, and not again after the user has closed it', async () => {
  const { view, push, stream, desktop, onChange } = setUp()
  const { startScreencast, stop } = stream('one')
  push(task(pageOf('http://localhost:3000/')))
  expect(view.current()).toBeNull()
  push(task(pageOf('https://tables.example/')), task({ id: 'two', ...pageOf('https://other.example/') }))
  await settle()
  expect(view.current()).toBe('one')
  expect(startScreencast).toHaveBeenCalledOnce()
  expect(view.hello().frame).toEqual(frame)
  expect(desktop.windows[0]!.facts.focused).toBe(false)

  view.close()
  await settle()
  expect(stop).toHaveBeenCalledOnce()
  expect(onChange.mock.calls).toEqual([['one'], [null]])
  push(task(pageOf('https://tables.example/now')))
  expect(view.current()).toBeNull()
})

it('opens for each new sign-in, and takes only the answers that it offers now', async () => {
  const { view, push, answer } = setUp()
  push(task(signIn('a.example')))
  const [choice] = view.hello().state!.ask!.choices
  expect(await view.answer('rm -rf /')).toEqual({ ok: false, reason: 'not-a-choice' })
  expect(await view.answer(choice)).toEqual({ ok: true })
  expect(answer).toHaveBeenCalledExactlyOnceWith('one', choice)
  view.close()
  push(task(signIn('a.example')))
  expect(view.current()).toBeNull()
  push(task(signIn('b.example')))
  expect(view.current()).toBe('one')
  push(task(pageOf('https://b.example')))
  expect(await view.answer(choice)).toEqual({ ok: false, reason: 'not-a-choice' })
})

it('keeps the last picture for a while after the end, but not in the way of another task', async () => {
  const { view, push, stream } = setUp()
  const { stop } = stream('one')
  const [one, two] = [task(pageOf('https://a.example')), task({ id: 'two', ...pageOf('https://b.example') })]
  push(one, two)
  await settle()
  push({ ...one, status: 'completed' }, two)
  await settle()
  expect(stop).toHaveBeenCalledOnce()
  expect(view.hello().frame).toEqual(frame)
  expect(view.open('two')).toEqual({ ok: true })
  expect(view.hello().frame).toBeNull()
  await aWhile()
  expect(view.current()).toBe('two')
  push({ ...two, status: 'failed' })
  await aWhile()
  expect(view.current()).toBeNull()
})

it('stays open when a question is answered in time', async () => {
  const { view, push } = setUp()
  const one = task(pageOf('https://a.example'))
  push(one)
  push({ ...one, status: 'waiting_for_input', question: 'When?' })
  push(one)
  await aWhile()
  expect(view.current()).toBe('one')
  push({ ...one, status: 'waiting_for_input', question: 'When?' })
  await aWhile()
  expect(view.current()).toBeNull()
})

it('streams the page that the task turns to', async () => {
  const { push, stream } = setUp()
  const first = stream('one')
  push(task(pageOf('https://a.example')))
  await settle()
  const second = stream('one', 'b')
  push(task(pageOf('https://b.example')))
  await settle()
  expect(first.stop).toHaveBeenCalledOnce()
  expect(second.startScreencast).toHaveBeenCalledOnce()
})

it('opens where the user left it on each display', async () => {
  const { view, push, desktop } = setUp()
  push(task(pageOf('https://a.example')))
  await settle()
  const usual = desktop.windows[0]!.window.bounds()
  expect(usual).toMatchObject({ x: 1060, y: 528 })
  desktop.windows[0]!.window.setBounds({ x: 40, y: 90 })
  view.close()
  view.open('one')
  expect(desktop.windows[1]!.window.bounds()).toMatchObject({ x: 40, y: 90 })
})

it.each([
  [task(), false],
  [task({ ...pageOf('https://a.example'), provider: 'claude' }), false],
  [task({ ...pageOf('https://a.example'), dismissedAt: 'now' }), false],
  [task(pageOf('https://a.example')), true],
])('watches only tasks of its own that have a page: %#', (each, ok) => {
  const { view, push } = setUp()
  push(each)
  view.close()
  expect(view.open('one').ok).toBe(ok)
})

it.each([
  ['https://a.example/x', 'https://a.example/x'],
  [' http://a.example ', 'http://a.example/'],
  ['https://ada:secret@a.example/', null],
  ['file:///etc/passwd', null],
  [`https://a.example/${'x'.repeat(5000)}`, null],
])('reads the address %j as %j', (raw, url) => {
  expect(taskPipOpenableUrl(raw)).toBe(url)
})

it('leaves alone the pages of this computer and of tasks that run without the user', () => {
  const looksOutside = (url: string, trigger?: string) =>
    taskPipLooksOutside(task({ ...pageOf(url), trigger }))
  expect(looksOutside('http://shop.localhost:80/')).toBe(false)
  expect(looksOutside('http://127.0.0.1/')).toBe(false)
  expect(looksOutside('https://a.example', 'job')).toBe(false)
  expect(looksOutside('https://a.example', 'explicit')).toBe(true)
})

it.each<[Partial<BackgroundTask>, string]>([
  [{ activity: 'Reading the menu' }, 'Reading the menu.'],
  [{ status: 'completed', spokenSummary: 'booked for\ntwo.' }, 'Booked for two.'],
  [
    { status: 'completed', workspaceChanges: true, summary: 'Fixed it.' },
    'Its changes are not in your project yet. Fixed it.',
  ],
  [{ status: 'failed', error: 'the page is gone' }, 'The page is gone'],
])('words the state of %j as %j', (fields, line) => {
  expect(taskPipState(task(fields), 'none', Date.now()).line).toBe(line)
})

it('opens the last page of a hand-off when the user is free, and gives up after a while', async () => {
  const openInBrowser = vi.fn().mockResolvedValue(undefined)
  let isBusy = true
  const pages = createFinalPages({
    finalPageUrl: async (id) => (id === 'unsafe' ? 'https://a:b@c.example' : `https://${id}.example/`),
    openInBrowser,
    userBusy: async () => isBusy,
  })
  const done = (id: string) => task({ id, status: 'completed', handoff: { app: 'Safari', busy: true } })
  pages.seed([done('old')])
  pages.onTasks([done('old'), done('one'), done('unsafe')])
  await vi.advanceTimersByTimeAsync(20_000)
  expect(openInBrowser).not.toHaveBeenCalled()
  isBusy = false
  await vi.advanceTimersByTimeAsync(20_000)
  expect(openInBrowser.mock.calls).toEqual([['https://one.example/']])

  isBusy = true
  pages.onTasks([done('two')])
  await vi.advanceTimersByTimeAsync(30 * 60_000)
  isBusy = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect(openInBrowser).toHaveBeenCalledOnce()
})
