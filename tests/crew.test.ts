/*
 * Tests crews, in which several workers share out one goal, from the plan to the answer, the patch
 * and the recovery after a crash. Most tests queue the lead's plan, start the crew from the island
 * page, and poll the latest crew until it reaches the expected state. Workers that have to stay
 * busy run a script that ends when a file named "go" appears, so the test decides when they go on.
 * The app is shared, so a crew still active after a test is stopped before the next begins.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeAll, expect, it } from 'vitest'
import { openDevices } from '../practice/mac/simulator/devices.ts'
import { agentProject } from '../src/main/tasks/simulator/agent/agent-source.ts'
import { git, makeRepo, writeTranscript } from '../src/main/world/world.testing.ts'
import type { CrewAction, CrewControlReply } from '../src/shared/crews/controls.ts'
import { type CrewRun, isCrewActive } from '../src/shared/crews/crew.ts'
import type { CrewWorkerSpec } from '../src/shared/crews/plan.ts'
import type { WindowList } from '../src/shared/ipc/windows.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { jarnForTests } from './jarn.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * createShop reads both jarn and shop, so it can run only after these two lines.
 */
const jarn = jarnForTests({ prepare: createShop })
const shop = () => join(jarn.home, 'code/shop')

/** Runs until somebody writes the file "go" into its folder. */
const WAIT = `const { existsSync } = require('node:fs')
console.log('Waiting')
const timer = setInterval(() => existsSync('go') && clearInterval(timer), 50)
`

/** Jarn knows the project, because the user has run a coding agent there. */
function createShop(): void {
  // Ignoring "go" in Git keeps the signal file out of the changes that a crew hands over.
  makeRepo(shop(), join(jarn.home, 'code/shop.git'), 'Begin', { 'wait.js': WAIT, '.gitignore': 'go\n' })
  git(shop(), 'init', '--bare', join(jarn.home, 'code/shop.git'))
  writeTranscript(jarn.home, shop(), 's1', [])
}

/**
 * Sorts by the time of creation and takes the newest. With no crew at all the result is undefined,
 * despite the exclamation mark, and status and isActive allow for that.
 */
const crew = async () => {
  const crews = await jarn.run<CrewRun[]>('island.html', 'jarnIsland.crewList()')
  return crews.sort((a, b) => a.createdAt.localeCompare(b.createdAt)).at(-1)!
}
const states = async () => (await crew()).workers.map(({ id, state }) => `${id} ${state}`).join(', ')
const status = async () => (await crew())?.status
async function control(action: CrewAction, input = {}): Promise<CrewControlReply> {
  const { id } = await crew()
  // Each argument is written as JSON, so the script reads like crewControl("id", "answer",
  // {"text":"Yes."}), with quotes in the values escaped.
  const parts = [id, action, input].map((each) => JSON.stringify(each)).join(', ')
  return jarn.run('island.html', `jarnIsland.crewControl(${parts})`)
}

/** Starts a crew that the lead splits like this. */
async function start(...workers: (Pick<CrewWorkerSpec, 'id' | 'goal'> & Partial<CrewWorkerSpec>)[]) {
  // The defaults come first, so whatever a worker states itself replaces them.
  const planned = workers.map((worker) => ({
    label: worker.id,
    role: 'other',
    surfaces: [],
    doneWhen: 'It is done.',
    ...worker,
  }))
  // Has to be in the queue before the start, which asks for the plan.
  jarn.model.queue({ kind: 'crew_plan', calls: [{ name: 'crew_plan', input: { workers: planned } }] })
  const input = { projectPath: shop(), goal: 'Do it all', source: 'phrase' }
  await jarn.run('island.html', `jarnIsland.crewStart(${JSON.stringify(input)})`)
  return crew()
}

const isActive = async () => {
  const latest = await crew()
  return latest !== undefined && isCrewActive(latest)
}

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})
afterEach(async () => {
  if (await isActive()) await control('stop')
  // The stop may be answered before the workers have ended, so this waits until the crew is no
  // longer active.
  await soon(isActive).toBe(false)
})

/** Where the user's window is. */
const notesFrame = () =>
  soon.passes(async () => {
    // A missing window fails the attempt, and soon.passes tries again.
    const { windows } = await jarn.run<WindowList>('island.html', 'jarnWindows.list()')
    const { x, y, w, h } = windows.find(({ app }) => app === 'Notes') ?? expect.fail('Notes is not listed.')
    return { x, y, w, h }
  })

it('shows terminals beside the user, who keeps the focus, and lets only the writer change the project', async () => {
  const inNotes = (script: string) =>
    jarn.person.call('run', { script: `document.querySelector('.notes textarea').${script}` })
  async function workInNotes() {
    await jarn.press('Notes', '#dock')
    await inNotes('focus()')
  }
  await workInNotes()
  const before = await notesFrame()
  const goal = 'start node wait.js, then run node wait.js'
  // Only "build" is the writer. "docs" and "stray" may not change the project, which the refused
  // two.txt shows later.
  const { workspacePath, id } = await start(
    { id: 'docs', goal, surfaces: ['terminal'] },
    { id: 'build', goal: `${goal}, then write 1 to one.txt`, surfaces: ['terminal'], writer: true },
    { id: 'stray', goal: 'write 2 to two.txt' },
  )
  const tiles = async () => (await crew()).workers.map(({ tile }) => tile)
  // "stray" asked for no surface, so it gets no tile.
  await soon(tiles).toMatchObject([{ kind: 'terminal-view' }, { kind: 'terminal-view' }, undefined])
  // Notes has been moved to the left edge and ends where the first terminal begins, so nothing
  // covers it.
  expect(await notesFrame()).toMatchObject({ x: 0, w: (await tiles())[0]!.rect.x })
  const shown = () =>
    jarn.person.call('runInPage', { page: 'terminal-view.html', script: 'document.body.innerText' })
  await soon(shown).toMatch(/ · node wait.js \(read-only\)\s+Waiting\s*$/)

  // Each match runs to the end of its line, so it includes the verdict written after the name.
  const changesToChat = () =>
    readFileSync(join(jarn.userData, 'crews', id, 'focus-watch.jsonl'), 'utf8').match(/"to":"Chat",.*/g) ?? []
  // On a busy machine the guard can start late, or send Chat back so late that the record does not relate the two.
  await soon.passes(async () => {
    await workInNotes()
    const [workedAt, changes] = [Date.now(), changesToChat().length]
    // Right after the user's input, an application that comes forward counts as the user's choice.
    await soon(() => Date.now() - workedAt).toBeGreaterThan(1500)
    await jarn.person.call('openApp', { name: 'Chat' })
    // Comparing with the earlier count keeps a record from a previous attempt from passing.
    await soon(() => changesToChat().length).toBeGreaterThan(changes)
    expect(changesToChat().at(-1)).toContain('"verdict":"restored"')
  })
  await soon(() => jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Notes')
  // Typing goes to whatever has the focus, so the text lands in Notes only if the focus was given
  // back.
  await jarn.person.call('typeText', { text: 'Figs' })
  expect(await inNotes('value')).toContain('Figs')

  await soon(async () => (await crew()).workers[2]!.skipped).toEqual([
    expect.stringContaining('Write only into your own artifact folder'),
  ])
  // Each wait.js started in this folder ends on this one file.
  writeFileSync(join(workspacePath!, 'go'), '')
  await soon(status).toBe('completed')
  // With the crew done, the window is back where the user had it.
  expect(await notesFrame()).toEqual(before)
  const { diff } = await control('review')
  // The writer's file is in the patch, and the one that was refused is not.
  expect([diff?.includes('one.txt'), diff?.includes('two.txt')]).toEqual([true, false])
})

it('splits an ask among workers, and ends in one answer and one patch', async () => {
  // The ask names the project only as "shop", so Jarn has to know it first.
  await soon(() => jarn.run('index.html', 'jarn.worldProjects()')).toContainEqual({
    projectName: 'shop',
    projectPath: shop(),
  })
  // Recording starts before the ask, so text that shows only briefly is caught too.
  const shown = await jarn.recordIsland()
  await jarn.ask('use three workers to compare these frameworks and build a prototype with the best in shop')
  await soon(shown).toContain('Jarns')
  await soon(async () => (await crew()).ackLine).toBe('3 Jarns are on it: Larch, Alder and Prototype.')
  await soon(status).toBe('completed')
  expect((await crew()).outcome).toBe('I have the results for Larch, Alder and Prototype.')

  const prototype = join(shop(), 'prototype.js')
  // The result stays out of the project until the patch is applied.
  expect(existsSync(prototype)).toBe(false)
  expect((await control('review')).diff).toContain("+export const framework = 'larch'")
  expect(await control('apply')).toMatchObject({ ok: true })
  expect(readFileSync(prototype, 'utf8')).toBe("export const framework = 'larch'")
  expect(await control('undo')).toMatchObject({ ok: true })
  // The file was not there before the patch, so undoing it removes the file again.
  expect(existsSync(prototype)).toBe(false)
})

it('starts a worker when its file is there, and says what a missing file has blocked', async () => {
  const { artifactsRoot, workspacePath } = await start(
    { id: 'writer', goal: 'run node wait.js', produces: ['report.md'] },
    { id: 'reader', goal: 'read @crew/writer/report.md', needs: ['writer:report.md'] },
    { id: 'idle', goal: 'read wait.js', produces: ['data.json'] },
    { id: 'blocked', goal: 'read @crew/idle/data.json', needs: ['idle:data.json'] },
  )
  // "writer" is held by its script, so "reader" waits. "idle" has ended without its data.json, so
  // "blocked" can no longer start.
  await soon(states).toBe('writer running, reader waiting, idle completed, blocked blocked')
  const report = join(artifactsRoot!, 'writer/report.md')
  // A file under another name does not meet the need. Only the rename below lets "reader" start.
  writeFileSync(`${report}.tmp`, 'All is well.')
  expect(await states()).toContain('reader waiting')
  renameSync(`${report}.tmp`, report)
  await soon(states).toBe('writer running, reader completed, idle completed, blocked blocked')
  // With this reply refused, the crew's outcome is the plain list of how each worker ended.
  jarn.model.queue({ kind: 'text', status: 401 })
  writeFileSync(join(workspacePath!, 'go'), '')
  // Three workers are done and one never ran, which makes the crew partial and not completed.
  await soon(status).toBe('partial')
  expect((await crew()).outcome).toBe(
    'writer: done. reader: done. idle: done. blocked: did not run (idle finished without leaving data.json).',
  )
})

it('goes on with a task while memory is switched off, and begins a crew without it', async () => {
  const { openPage, tabTo, keys } = panelKeys(jarn)
  // The key flips the switch either way, so the text to wait for tells which state is meant.
  async function switchMemory(shown: string) {
    await openPage('Profile', 'Erase memory')
    await tabTo('Memory')
    await keys('space')
    await soon(jarn.island).toContain(shown)
  }
  const input = { kind: 'agent-task', projectPath: shop(), goal: 'run node wait.js' }
  const { id } = await jarn.run<BackgroundTask>(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify(input)})`,
  )
  const task = async () =>
    (await jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')).find(
      (each) => each.id === id,
    )!
  // The command has to be running first, so that memory goes off in the middle of the task.
  await soon(async () => (await task()).activity).toContain('node wait.js')
  await switchMemory('Off. Jarn uses and saves nothing')
  writeFileSync(join((await task()).workspacePath!, 'go'), '')
  await soon(async () => (await task()).status).toBe('completed')

  await start({ id: 'one', goal: 'read wait.js' }, { id: 'two', goal: 'read wait.js' })
  await soon(status).toBe('completed')
  expect(await states()).toBe('one completed, two completed')
  // Switches memory on again for the tests that follow.
  await switchMemory('Jarn remembers facts')
})

it('pauses at the safety net, goes on once, and ends at the second', async () => {
  // Each worker would spend 8 * $6 = $48, and both $96, which is more than the first limit of $20
  // and the second of $40.
  const goal = Array(8).fill('think for $6').join(', then ')
  await start({ id: 'one', goal }, { id: 'two', goal })
  await soon(states).toBe('one paused, two paused')
  expect(await crew()).toMatchObject({ budgetUsd: 20, budgetAsk: { at: expect.any(String) } })
  // Simply resuming is refused while the question about the money is open.
  expect(await control('resume')).toMatchObject({ ok: false })
  // An amount is no clear yes, so the question is put again and stays unanswered.
  await jarn.ask('ten more dollars')
  await soon(jarn.island).toContain('Should they keep going?')
  expect((await crew()).budgetAsk).not.toHaveProperty('answered')
  await jarn.ask('how is the crew going?')
  await soon(jarn.island).toContain('is waiting on you')
  await jarn.ask('please keep going')
  await soon(async () => (await crew()).budgetAsk?.answered).toBe('continue')
  // At $40 there is no second question: the workers are canceled and the crew fails.
  await soon(status).toBe('failed')
  expect(await crew()).toMatchObject({
    budgetUsd: 40,
    workers: [{ state: 'canceled' }, { state: 'canceled' }],
  })
})

it('lets a worker try an app on a simulated iPhone, which ends with it', async () => {
  const project = agentProject(join(jarn.userData, 'simulator-agent'))
  mkdirSync(project, { recursive: true })
  // The question at the end holds the worker, so the phone can be looked at while it is still in
  // use.
  const goal = 'use the iPhone to type Figs, then use the iPhone to inspect, then ask Is that right?'
  await start({ id: 'qa', goal, surfaces: ['simulator'] })
  const phones = () => openDevices(jarn.home).list()
  await soon(states).toBe('qa waiting_for_input')
  expect(phones()).toMatchObject([{ state: 'Booted', name: expect.stringMatching(/^Jarn background/) }])
  await control('answer', { workerId: 'qa', text: 'Yes.' })
  await soon(status).toBe('completed')
  // The phone goes away with its worker, so none may be left.
  await soon(phones).toEqual([])
})

it('goes on after a crash, and shows as applied what the project holds', async () => {
  const { workspacePath, id } = await start(
    { id: 'one', goal: 'run node wait.js, then write 1 to one.txt', writer: true, produces: [] },
    { id: 'two', goal: 'run node wait.js' },
  )
  // Both commands have to be running before the kill, or the crash would not hit work in progress.
  await soon(async () => (await crew()).workers.map(({ progress }) => progress)).toEqual([
    'Running node wait.js',
    'Running node wait.js',
  ])
  // SIGKILL leaves the app no chance to save anything, so it has to go on from what is already on
  // disk.
  await jarn.kill('SIGKILL')
  await jarn.start()
  writeFileSync(join(workspacePath!, 'go'), '')
  await soon(status).toBe('completed')

  const record = () => readFileSync(join(jarn.userData, 'crews', id, 'crew.json'), 'utf8')
  // The page goes away with the application.
  control('apply').catch(() => {})
  // On a busy machine the apply may end before the record is read.
  await soon(record).toMatch(/"pending":"apply"|"state":"applied"/)
  // This crash may hit the apply before, during or after its write.
  await jarn.kill('SIGKILL')
  await jarn.start()
  await soon(async () => (await crew()).changes?.pending).toBeUndefined()
  // Either result is right, as long as they agree: the record says "applied" exactly when the
  // project holds one.txt.
  expect((await crew()).changes?.state === 'applied').toBe(existsSync(join(shop(), 'one.txt')))
})
