import { execFileSync } from 'node:child_process'
import { expect, it } from 'vitest'
import type { WindowList } from '../src/shared/ipc/windows.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

/** The process ids of this Jarn's helper daemons. */
function daemons(): number[] {
  const own = jarn.running()
  return execFileSync('ps', ['axww', '-o', 'pid=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes('/jarn-ax daemon'))
    .map((line) => Number.parseInt(line, 10))
    .filter((pid) => own.includes(pid))
}

const listWindows = () => jarn.run<WindowList>('index.html', 'jarnWindows.list()')
const appsWithWindows = async () => (await listWindows()).windows.map(({ app }) => app)

it('keeps reading after its helper is killed', async () => {
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  await soon(daemons).toHaveLength(1)
  const [killed] = daemons()
  await jarn.person.call('openApp', { name: 'Notes' })
  await soon(appsWithWindows).toContain('Notes')

  process.kill(killed!, 'SIGKILL')
  await jarn.person.call('openApp', { name: 'Terminal' })
  // The list is cached briefly; no call may fail meanwhile.
  const lists: WindowList[] = []
  await soon(async () => {
    lists.push(await listWindows())
    return lists.at(-1)!.windows.map(({ app }) => app)
  }).toContain('Terminal')
  expect(lists.filter(({ ok }) => !ok)).toEqual([])
  await soon(async () => (await listWindows()).ok && daemons().filter((pid) => pid !== killed)).toHaveLength(
    1,
  )
})

it('answers callers while its helper hangs', async () => {
  await jarn.person.call('breakHelper', { command: 'listwindows', how: 'hang' })
  await soon(listWindows).toMatchObject({ ok: false, caps: { reason: 'helper-failed' } })
  await jarn.person.call('breakHelper', { command: 'listwindows', how: null })
  await soon(appsWithWindows).toContain('Notes')
})

it('leaves no helper behind when it quits, not even an unresponsive one', async () => {
  await soon(daemons).toHaveLength(1)
  process.kill(daemons()[0]!, 'SIGSTOP')
  await jarn.quit()
  expect(jarn.log()).toMatch(/helper-children: SIGTERM to \d+ \(.*ax-daemon-mac.*\) on before-quit/)
})
