import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { createRepository, writeFiles } from '../src/main/desktop/toolchain/git/git.testing.ts'
import type { ClipboardItem } from '../src/shared/daily/clipboard.ts'
import type { PrioritizeResult } from '../src/shared/daily/priorities.ts'
import { wordCount } from '../src/shared/speech/word-count.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

/** A repository whose origin lacks the last commit. */
function unpushed(name: string): string {
  const { root, git } = createRepository(join(jarn.home, 'code'), name, { 'a.txt': 'a\n' })
  git('clone', '-q', '--bare', root, join(jarn.home, 'shared', name))
  git('remote', 'add', 'origin', join(jarn.home, 'shared', name))
  git('fetch', '-q')
  git('branch', '-q', '-u', 'origin/main')
  git('commit', '-q', '--allow-empty', '-m', 'Add a cart')
  return root
}

function writeAppointments(): void {
  const folder = join(jarn.home, 'Library/Calendars')
  mkdirSync(folder, { recursive: true })
  const today = new Date().toLocaleDateString('sv-SE')
  const events = [
    { id: 'a', title: 'Offsite', start: today, end: today, all_day: true },
    // It lasts all day, so that this test doesn't depend on the time.
    { id: 'b', title: 'Design review', start: `${today}T00:00`, end: `${today}T23:59` },
  ]
  writeFileSync(join(folder, 'events.json'), JSON.stringify(events))
}

const copied = async () =>
  (await jarn.run<ClipboardItem[]>('island.html', 'jarnDaily.listClipboard()')).map(({ text }) => text)

/** Copies a text, and moves the pointer as a person does meanwhile. */
async function copy(text: string, concealed = false) {
  await jarn.person.call('copy', { text, concealed })
  await jarn.person.call('movePointer', { x: 300, y: 500 })
}

/** Asks for a plan, and returns what was said. The same words may be asked again. */
async function plan(said: string): Promise<string[]> {
  const latest = () => loggedAsk(jarn.userData, said)
  const before = latest()[0]?.ask_id
  await jarn.pointAtIsland()
  await jarn.ask(said)
  return soon.passes(() => {
    const entries = latest()
    expect(entriesOf(entries, 'end').filter(({ ask_id }) => ask_id !== before)).toHaveLength(1)
    return entriesOf(entries, 'spoken').map(({ line }) => line.text)
  })
}

beforeAll(() => jarn.signIn())

it('plans the day from projects, a waiting task and appointments, and says when the calendar is closed', async () => {
  const [shop, blog] = ['shop', 'blog'].map(unpushed)
  writeFiles(blog!, { 'b.txt': 'b\n' })
  writeAppointments()
  await jarn.person.call('setPermission', { permission: 'calendar', word: 'granted' })
  for (const folder of [shop, blog])
    await jarn.run('island.html', `jarnIsland.addBackgroundProject(${JSON.stringify(folder)})`)
  const task = { kind: 'agent-task', projectPath: shop, goal: 'Ask which port the server should use' }
  await jarn.run('island.html', `jarnIsland.startBackgroundTask(${JSON.stringify(task)})`)
  const tasks = () => jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')
  await soon(async () => (await tasks())[0]?.status).toBe('waiting_for_input')

  // On a busy machine a plan may have to leave out a project that takes too long to read.
  await soon.passes(async () => {
    const spoken = (await plan('Plan my day')).at(-1)!
    expect(spoken).toMatch(/First up in shop: answer the question of the task/)
    expect(wordCount(spoken)).toBeLessThanOrEqual(24)
    await soon(jarn.island).toContain('1. shop')
    const card = await jarn.island()
    for (const text of ['2. blog', 'Push 1 commit on main', 'Offsite', 'Design review'])
      expect(card).toContain(text)
  })

  await soon(async () => {
    const { items } = await jarn.run<PrioritizeResult>('island.html', 'jarnDaily.prioritize()')
    return items[0]
  }).toMatchObject({ title: expect.stringContaining('Answer the question'), urgency: 'today' })

  await jarn.person.call('setPermission', { permission: 'calendar', word: 'denied' })
  await plan('Prioritize my tasks for today')
  await soon(jarn.island).toContain("I couldn't read your calendar")
})

it('remembers what the person copies, but no password', async () => {
  // What was copied before the first look at the clipboard stays out.
  await soon(async () => {
    await copy(`Tulips ${Date.now()}`)
    return (await copied()).length
  }).toBeGreaterThan(0)
  await copy('hunter2', true)
  // It stays on the clipboard for some looks.
  await plan("What's on my plate today?")
  // Jarn looks at the clipboard only while the person uses the computer.
  await soon(async () => {
    await copy('~/Documents/plan.md')
    return copied()
  }).toContain('~/Documents/plan.md')
  expect(await copied()).not.toContain('hunter2')
  await soon.passes(async () => {
    expect(await memoryOf(jarn).erase()).toEqual([])
    // The latest copy may be read only after that.
    expect(await copied()).toEqual([])
  })
})
