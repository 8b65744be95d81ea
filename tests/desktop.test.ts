/*
 * Checks what Jarn reads from the desktop and how it copes when the helper process that it reads
 * through is killed, hangs or is stopped. Tests act through jarn.person or signals to the process,
 * then ask in the page index.html until the expected answer comes. They share one jarn and build
 * on each other: accessibility and the open Notes window come from the first test. The last test
 * quits Jarn, so it has to stay last.
 */
import { execFileSync } from 'node:child_process'
import { expect, it } from 'vitest'
import type { WindowList } from '../src/shared/ipc/windows.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

/** The process ids of this Jarn's helper daemons. */
function daemons(): number[] {
  const own = jarn.running()
  // ps lists the whole machine, so the result is narrowed to processes that belong to this Jarn; a
  // daemon of another run does not count. The option ww keeps long command lines from being cut
  // before "daemon". Each line begins with the pid, and parseInt stops at the space after it.
  return execFileSync('ps', ['axww', '-o', 'pid=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes('/jarn-ax daemon'))
    .map((line) => Number.parseInt(line, 10))
    .filter((pid) => own.includes(pid))
}

const allow = (permission: 'accessibility' | 'automation', word: 'granted' | 'denied') =>
  jarn.person.call('setPermission', { permission, word })
const listWindows = () => jarn.run<WindowList>('index.html', 'jarnWindows.list()')
/**
 * expect.fail throws, so the result is never undefined, and a caller that retries simply tries
 * again while no displays are listed.
 */
const listDisplays = async () => (await listWindows()).displays ?? expect.fail('No displays are listed.')
const appsWithWindows = async () => (await listWindows()).windows.map(({ app }) => app)

it('keeps reading after its helper is killed', async () => {
  await allow('accessibility', 'granted')
  await soon(daemons).toHaveLength(1)
  const [killed] = daemons()
  await jarn.person.call('openApp', { name: 'Notes' })
  await soon(appsWithWindows).toContain('Notes')

  process.kill(killed!, 'SIGKILL')
  // Terminal opens only after the kill, so a list that was cached before cannot contain it. Its
  // appearance proves a fresh reading.
  await jarn.person.call('openApp', { name: 'Terminal' })
  // The list is cached briefly; no call may fail meanwhile.
  const lists: WindowList[] = []
  // Every attempt is kept, because a retry would otherwise hide a list that failed on the way to
  // the good one.
  await soon(async () => {
    lists.push(await listWindows())
    return lists.at(-1)!.windows.map(({ app }) => app)
  }).toContain('Terminal')
  expect(lists.filter(({ ok }) => !ok)).toEqual([])
  // While the list is not ok this yields false, which has no length, so the wait goes on. Leaving
  // out the killed pid makes sure that the one daemon left is a new one.
  await soon(async () => (await listWindows()).ok && daemons().filter((pid) => pid !== killed)).toHaveLength(
    1,
  )
})

it('answers callers while its helper hangs', async () => {
  await jarn.person.call('breakHelper', { command: 'listwindows', how: 'hang' })
  await soon(listWindows).toMatchObject({ ok: false, caps: { reason: 'helper-failed' } })
  // Null takes the fault away again. Notes is still open from the test above, so its return shows
  // that reading works.
  await jarn.person.call('breakHelper', { command: 'listwindows', how: null })
  await soon(appsWithWindows).toContain('Notes')
})

it('gives two windows of an application the left and the right half of the screen', async () => {
  await allow('accessibility', 'granted')
  await jarn.person.call('openApp', { name: 'Files' })
  await jarn.browse(`file://${jarn.home}/Desktop/To%20do.txt`)
  const files = async () => (await listWindows()).windows.filter(({ app }) => app === 'Files')
  await soon(files).toHaveLength(2)

  expect(await jarn.run('index.html', `jarnWindows.tile('files')`)).toMatchObject({ ok: true, moved: 2 })
  const { x, y, w, h } = (await soon.passes(listDisplays))[0]!.workArea
  await soon(files).toMatchObject([
    { x, y, w: w / 2, h },
    { x: x + w / 2, y, w: w / 2, h },
  ])
})

it('lists a window on a second display, and on the first once that is unplugged', async () => {
  const notes = async () => (await listWindows()).windows.find(({ app }) => app === 'Notes')
  await jarn.person.call('openApp', { name: 'Notes' })
  await jarn.person.call('setSecondDisplay', { on: true })
  // Notes may not be listed at once, and the drag needs its real position, so this fails and is
  // repeated until there is one.
  const { x, y } = await soon.passes(async () => (await notes()) ?? expect.fail('Notes is not listed.'))
  // Held 200 right of its corner and dropped at 1700, the window lands at x 1500, which is past
  // 1440, where the second display begins.
  await jarn.person.call('drag', { from: { x: x + 200, y: y + 12 }, to: { x: 1700, y: 200 } })
  await soon(notes).toMatchObject({ x: 1500, display: 2 })
  await soon(listDisplays).toMatchObject([{ id: 1 }, { id: 2, workArea: { x: 1440 } }])

  await jarn.person.call('setSecondDisplay', { on: false })
  await soon(notes).toMatchObject({ display: 1 })
})

it('reads an application’s icon from its bundle', async () => {
  await soon(() => jarn.run('index.html', `jarn.getAppIcon('Notes')`)).toMatch(
    /^data:image\/png;base64,.{500}/,
  )
  expect(await jarn.run('index.html', `jarn.getAppIcon('No such app')`)).toBeNull()
})

it('reads the browser’s page with either permission, and not without one', async () => {
  const seen = () =>
    jarn.run('index.html', 'Promise.all([jarn.frontmostBrowserUrl(), jarn.openBrowserTabs()])')
  const url = `${jarn.serviceAddress}/`
  // Accessibility is still granted here. The steps go from accessibility alone to neither
  // permission and then to automation alone, which gives the address but no tabs.
  await allow('automation', 'denied')
  await jarn.browse(url)
  await soon(seen).toEqual([url, [{ browser: 'Browser', url }]])
  await allow('accessibility', 'denied')
  await soon(seen).toEqual(['', []])
  await allow('automation', 'granted')
  await soon(seen).toEqual([url, []])
})

it('knows the app that the user is in, also while they work in the island', async () => {
  for (const name of ['Chat', 'Notes']) {
    await jarn.person.call('openApp', { name })
    await soon(() => jarn.run('index.html', 'jarn.frontmostApp()')).toBe(name)
  }
  await jarn.summon()
  // Pressing the field brings the user into Jarn's own window, yet Notes, the last app opened
  // above, must still be the answer.
  await jarn.press('Email', 'island.html')
  await soon(() => jarn.run('index.html', 'jarn.frontmostAppInfo()')).toMatchObject({
    name: 'Notes',
    bundle: 'practice.notes',
  })
})

it('leaves no helper behind when it quits, not even an unresponsive one', async () => {
  await allow('accessibility', 'granted')
  await soon(daemons).toHaveLength(1)
  // A stopped process cannot act on SIGTERM until it is continued, so quitting must not depend on
  // the helper's cooperation.
  process.kill(daemons()[0]!, 'SIGSTOP')
  await jarn.quit()
  expect(jarn.log()).toMatch(/helper-children: SIGTERM to \d+ \(.*ax-daemon-mac.*\) on before-quit/)
})
