/*
 * Checks Jarn's terminal readers and script runner against real shells in a practice Mac. Input is
 * typed as a person would, while the readers reach the Mac's tools through `run`. The tests share
 * one Mac and depend on their order: the second continues with the tab that the first leaves idle.
 * What takes effect with a delay is polled with `soon`.
 */
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { createProcessReaders } from '../../../src/main/desktop/terminals/processes.ts'
import { createTerminalShells } from '../../../src/main/desktop/terminals/tabs/terminal-shells.ts'
import {
  createShellRunner,
  createTtyIo,
  type Osa,
  selectedTerminalTty,
} from '../../../src/main/desktop/terminals/tabs/tty-io.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { macForTests } from '../mac.testing.ts'

const mac = macForTests()
const run = (tool: string, args: readonly string[]) =>
  mac.person.call('runTool', { tool, args: [...args], input: '' })
/**
 * Each line of the script becomes an `-e` of its own, followed by the arguments. A failed script
 * gives null.
 */
const osa: Osa = async (script, args) => {
  const { code, stdout } = await run('/usr/bin/osascript', [
    ...script.flatMap((line) => ['-e', line]),
    ...args,
  ])
  return code === 0 ? stdout : null
}
const processes = createProcessReaders({ name: 'darwin', run })
const { terminalShellTabs, ttyForegroundState } = createTerminalShells(processes, -1)
const runInShellTab = createShellRunner({ osa, ttyForegroundState, isRunning: async () => true })
const selectedTty = () => selectedTerminalTty(osa, 'Terminal')
const type = (text: string) => mac.person.call('typeText', { text })
const press = (keys: string) => mac.person.call('pressKeys', { keys })
const onScreen = (script: string) => mac.person.call('run', { script })

test("a tab runs a real shell, which Jarn's readers see as idle or busy in its folder", async () => {
  await mac.person.call('openApp', { name: 'Terminal' })
  // `sleep` comes last and keeps the tab busy until ctrl+c. Once the tab is seen in Documents,
  // `touch` has already run, so the file is checked without waiting.
  await type('touch ~/Desktop/a.txt; cd Documents; sleep 100\n')
  await soon(terminalShellTabs).toMatchObject([
    { app: 'Terminal', cwd: join(mac.home, 'Documents'), idle: false },
  ])
  expect(existsSync(join(mac.home, 'Desktop/a.txt'))).toBe(true)
  const [tab] = await terminalShellTabs()
  await soon(selectedTty).toBe(tab!.tty)
  // The reader takes the name without "/dev/", which is 5 characters long.
  await soon(async () => (await processes.onTty(tab!.tty.slice(5))).map(({ comm }) => comm)).toContain(
    'sleep',
  )
  await soon(() => onScreen(`document.querySelector('[data-app=Terminal]').innerText`)).toContain(
    'Documents — sleep — 80×24',
  )
  expect(await runInShellTab(tab!, 'echo no')).toBe('busy')
  // The test's own process runs on the same machine but not in the practice Mac, so it must not be
  // listed.
  expect((await processes.all()).map(({ pid }) => pid)).not.toContain(process.pid)
  expect(await processes.count('sleep')).toBe(1)

  await press('ctrl+c')
  await soon(() => ttyForegroundState(tab!.tty)).toBe('idle')

  await run('/usr/bin/open', [join(mac.home, 'Desktop')])
  await soon(() => onScreen(`document.querySelector('[data-app=Files]')?.innerText`)).toContain('a.txt')
  // Files was just opened, and the next test's cmd+t is meant for Terminal.
  await mac.person.call('openApp', { name: 'Terminal' })
})

test('a script runs a line in a tab behind another and raises it, and closing a tab ends its shell', async () => {
  const [first] = await terminalShellTabs()
  await press('cmd+t')
  await soon(terminalShellTabs).toHaveLength(2)
  // The typed line does not contain 42, so finding it on a line of its own proves that the shell
  // ran the command.
  expect(await runInShellTab(first!, 'echo $((6 * 7))', { background: true })).toBe('ok')
  const ttyIo = createTtyIo(osa)
  await soon(() => ttyIo.text(first!.tty, 'Terminal')).toContain('\n42\n')
  expect(await selectedTty()).not.toBe(first!.tty)
  expect(await ttyIo.raise(first!.tty, 'Terminal')).toEqual({ ok: true })
  expect(await selectedTty()).toBe(first!.tty)
  // The first tab was just raised, so it is the one that closes. Of the two shells one must
  // remain.
  await press('cmd+w')
  await soon(async () => (await processes.all()).filter(({ comm }) => comm === '/bin/bash')).toHaveLength(1)
})

test('starts no shell for a connection without the secret', async () => {
  // The server drops the connection before the handshake, and `once` rejects when the socket emits
  // an error.
  const socket = new WebSocket(`ws://127.0.0.1:${await onScreen('location.port')}/shell?guess`)
  await expect(once(socket, 'open')).rejects.toThrow()
})
