/*
 * Starts real helper processes against one practice Mac, then checks what they print and what the
 * person's side of that Mac shows. Daemon tests write requests on a lane and wait for the reply
 * with the same id. The tests share the Mac, so the note's text and simulated faults outlast a
 * test; whichever test sets a fault therefore sets it back to null.
 */
import { statSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, test } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { macForTests } from '../../mac.testing.ts'
import { type Line, startDaemon, startHelper } from '../stream.testing.ts'

const mac = macForTests()
const windows = { JARN_SYSTEM: 'win32' }

beforeAll(async () => {
  await mac.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  await mac.person.call('openApp', { name: 'Notes' })
})

/** Where the note's text is, and how much of it is selected. */
const note = () =>
  mac.person.call('run', {
    script: `(() => {
      const field = document.querySelector('[data-app=Notes] textarea')
      const { x, y } = field.getBoundingClientRect()
      return { x: x + 20, y: y + 20, value: field.value, selected: field.selectionEnd - field.selectionStart }
    })()`,
  }) as Promise<{ x: number; y: number; value: string; selected: number }>

const pointerAt = async () => (await mac.person.call('join', { pid: process.pid })).state.pointer

test('halts the pointer and releases the button when a drag is cancelled', async () => {
  const { write, next } = await startDaemon(mac)
  const { x, y } = await note()
  // To and fro, so that it is still under way on a busy machine.
  const path = Array.from({ length: 40 }, (_, turn) => [x + (turn % 2) * 300, y + turn]).flat()
  // The points swing between x and x + 300 while y grows by 1: (x, y), (x + 300, y + 1), (x, y +
  // 2) and so on, 80 numbers for 40 points.
  const drag = write(1, 'left_click_drag', { args: ['left_click_drag', ...path.map(String), 'left'] })
  await soon.passes(async () => expect((await pointerAt()).x).toBeGreaterThan(x + 30))
  // The pointer has moved by now, so the cancel meets a running job, whose answer comes from the
  // Mac's reply and not from the daemon's queue.
  write(0, 'cancel', { targetId: drag })
  expect((await next({ id: drag })).error).toMatchObject({ reason: 'aborted' })
  const [halted, { selected }] = [await pointerAt(), await note()]
  await sleep(50)
  expect(await pointerAt()).toEqual(halted)
  // If the button were still down, this move would change the selection.
  await mac.person.call('movePointer', { x: x + 200, y: y + 90 })
  expect((await note()).selected).toBe(selected)
})

test('queues input so that it can be dropped, while quick reads overtake it', async () => {
  const { write, next, ask } = await startDaemon(mac)
  // At 30 ms a character, the 11 characters of `first words` take about 330 ms, far longer than
  // the 50 ms that `too late` is given.
  const type = (text: string, timeoutMs?: number) =>
    write(1, 'typeraw', { args: ['typeraw', '--delay-ms=30', text] }, timeoutMs)
  const { x, y } = await note()
  await ask(1, ['clickat', String(x), String(y)])
  // With everything selected, the first typed text replaces the old note, so the whole value can
  // be compared at the end.
  await ask(1, ['keys', 'cmd+a'])
  const first = type('first words')
  type('too late', 50)
  const second = type('second')
  expect((await ask(0, ['frontapp'])).result.name).toBe('Notes')
  expect((await next({ id: first })).lane).toBe(1)
  // Once this is answered the input lane is free: `third` begins at once and only `fourth` waits,
  // hence the count of 1 below.
  await next({ id: second })
  const third = type('third')
  const fourth = type('fourth')
  const { result } = await next({ id: write(0, 'cancel_queued', {}) })
  expect(result).toEqual({ cancelledCount: 1 })
  expect((await next({ id: fourth })).error.reason).toBe('aborted')
  await next({ id: third })
  expect((await note()).value).toBe('first wordssecondthird')
})

test('keeps its socket private, and gives a reason for failures', async () => {
  const daemon = await startDaemon(mac)
  // The mask removes the file type bits; 0o600 lets the owner alone read and write.
  expect(statSync(daemon.path).mode & 0o777).toBe(0o600)
  const { error } = await daemon.ask(1, ['movewindow', '1', '0', '0', '9', '9'])
  // This error has no reason code of its own, so it gets the general `failed` and keeps its name
  // as the message.
  expect(error).toMatchObject({ reason: 'failed', message: 'window-not-found' })
  expect((await daemon.ask(0, ['hittest', 'x'])).error.reason).toBe('invalid_params')
})

// Both faults kill the daemon. A one-shot run then prints nothing for `die`, and for `half` a line
// that starts as a success but stops before its closing brace.
test.each<[string, Line]>([
  ['die', { daemon: 'SIGKILL', run: { stdout: '' } }],
  ['half', { daemon: 'SIGKILL', run: { stdout: expect.stringMatching(/^\{"ok":true.*[^}\n]$/) } }],
])('simulates the fault: %s', async (how, { daemon: end, run }) => {
  const daemon = await startDaemon(mac)
  await mac.person.call('breakHelper', { command: 'frontapp', how: how as 'die' })
  daemon.write(0, 'frontapp', { args: ['frontapp'] })
  expect(await daemon.ended).toBe(end)
  expect(await mac.run(['frontapp'])).toMatchObject(run)
  await mac.person.call('breakHelper', { command: 'frontapp', how: null })
  expect(await mac.ask(['frontapp'])).toMatchObject({ ok: true })
})

test('can hang and be late, also before it is ready, while the rest continues', async () => {
  const daemon = await startDaemon(mac)
  await mac.person.call('breakHelper', { command: 'displays', how: 'hang' })
  await mac.person.call('breakHelper', { command: 'frontwindow', how: 'late', ms: 200 })
  // Not awaited, since no reply is expected: the promise is raced against a pause below.
  const hung = daemon.next({ id: daemon.write(0, 'displays', { args: ['displays'] }) })
  const started = performance.now()
  expect((await daemon.ask(0, ['frontwindow'])).result).toMatchObject({ ok: true })
  // Slightly less than the 200 ms delay, to allow for the precision of timers.
  expect(performance.now() - started).toBeGreaterThan(190)
  expect(await Promise.race([hung, sleep(50, 'nothing')])).toBe('nothing')

  // The daemon runs its own word as a command before it listens, so this fault ends it before any
  // line is printed.
  await mac.person.call('breakHelper', { command: 'daemon', how: 'die' })
  const unready = startHelper(mac, ['daemon', '--socket=/tmp/none'])
  expect(await unready.ended).toBe('SIGKILL')
  expect(unready.lines).toEqual([])
  for (const command of ['displays', 'frontwindow', 'daemon'])
    await mac.person.call('breakHelper', { command, how: null })
})

test('exits when its parent has gone, and lists its process under the helper’s path', async () => {
  // Node itself takes the helper's place here, as a parent that spawns the real helper and prints
  // its pid after the helper's first output.
  const parent = startHelper({ ...mac, helperPath: process.execPath }, [
    '-e',
    `const { spawn } = require('node:child_process')
     const child = spawn(${JSON.stringify(mac.helperPath)}, ['serve'], { stdio: ['pipe', 'pipe', 'inherit'] })
     child.stdout.once('data', () => console.log(JSON.stringify({ pid: child.pid })))
     setInterval(() => {}, 1000)`,
  ])
  const { pid } = await parent.next({})
  const { execFileSync } = await import('node:child_process')
  const command = execFileSync('ps', ['-o', 'command=', '-p', String(pid)], { encoding: 'utf8' })
  expect(command).toMatch(new RegExp(`^${mac.helperPath} serve`))
  // SIGKILL gives the parent no chance to stop its child, so the helper has to notice by itself.
  parent.child.kill('SIGKILL')
  // Signal 0 only asks whether the process exists, and throws once it does not.
  await soon.passes(() => expect(() => process.kill(pid, 0)).toThrow())
})

test('speaks the Windows protocols: a named pipe or served jobs, each answered as a one-shot run', async () => {
  const { ask } = await startDaemon(mac, windows)
  const once = (await mac.run(['frontapp'], { environment: windows })).stdout
  expect(JSON.parse(once)).toMatchObject({ name: 'Notes', exe: 'Notes.exe', hwnd: expect.any(Number) })
  expect((await ask(0, ['frontapp'])).result).toEqual({ out: once, err: '', code: 0 })
  // On Windows even an unknown command is a result with an exit code, not a JSON-RPC error.
  expect((await ask(0, ['dance'])).result).toMatchObject({ code: 2 })

  const server = startHelper(mac, ['serve'], windows)
  await server.next({ ready: true })
  server.send({ id: 1, args: ['frontapp'] })
  server.send({ id: 2, args: ['keys', 'ctrl+a'] })
  expect(await server.next({})).toEqual({ id: 1, out: once, err: '', code: 0 })
  expect(await server.next({})).toMatchObject({ id: 2, code: 0 })
  expect((await note()).selected).toBe((await note()).value.length)
})
