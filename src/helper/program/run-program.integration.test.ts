import { type ChildProcess, spawn } from 'node:child_process'
import { appendFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { readLines, writeLine } from './json-lines.ts'

const HELPER = join(import.meta.dirname, 'simulated-helper.testing.ts')

let folder: string
let log: string
const children: ChildProcess[] = []
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-helper-'))
  log = join(folder, 'log')
  writeFileSync(log, '')
})
afterEach(() => {
  for (const child of children.splice(0)) child.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true })
})

function start(...args: string[]): ChildProcess {
  const child = spawn(process.execPath, [HELPER, ...args], {
    env: { ...process.env, JARN_LOG: log },
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  children.push(child)
  return child
}
const done = () => readFileSync(log, 'utf8').trim().split('\n')

/** Starts a daemon, and returns functions that send it requests and wait for their answers. */
async function connectToDaemon() {
  const path = join(folder, 'daemon.sock')
  const child = start('daemon', `--socket=${path}`)
  for await (const { method } of readLines(child.stdout!)) if (method === 'daemon.ready') break
  const socket = connect(path)
  const answers = new Map<unknown, Record<string, unknown>>()
  void (async () => {
    for await (const line of readLines(socket)) answers.set(line.id, line)
  })().catch(() => {})
  const send = (id: number, lane: number, ...args: string[]) =>
    writeLine({ jsonrpc: '2.0', id, lane, method: args[0], params: { args } }, socket)
  return {
    socket,
    send,
    cancel: (id: number, targetId: number) =>
      writeLine({ jsonrpc: '2.0', id, lane: 0, method: 'cancel', params: { targetId } }, socket),
    async answer(id: number) {
      await soon(() => answers.has(id)).toBe(true)
      return answers.get(id)
    },
  }
}

test.each([
  [['frontapp'], 0, { ok: true, name: 'Notes' }],
  [['closewindow', '1', '2'], 2, { ok: false, error: 'unknown-command' }],
  [['focus-guard'], 2, { ok: false, error: 'unknown-command' }],
])('prints the answer to %j and exits with %i, without waiting for its input', async (args, code, answer) => {
  const child = start(...args)
  const exit = new Promise((resolve) => child.once('exit', resolve))
  expect(JSON.parse(await text(child.stdout!))).toMatchObject(answer)
  expect(await exit).toBe(code)
})

test('releases a held key after the helper was killed', async () => {
  const child = start('hold_key', 'cmd+space', '600000')
  await soon(done).toContain('hold cmd+space')
  child.kill('SIGKILL')
  await soon(done).toEqual(['hold cmd+space', 'release cmd+space'])
})

test('releases a held button when its caller has gone', async () => {
  const { socket, send, answer } = await connectToDaemon()
  send(1, 1, 'mouse_down', '1', '2', 'right')
  await answer(1)
  expect(done()).toEqual(['press right'])
  socket.destroy()
  await soon(done).toEqual(['press right', 'release right'])
})

test('answers quick reads while an app hangs, and reads again once that read is cancelled', async () => {
  const { send, answer, cancel } = await connectToDaemon()
  send(1, 3, 'dump', '--pid=1')
  await soon(done).toContain('dump')
  send(2, 0, 'frontapp')
  expect(await answer(2)).toMatchObject({ result: { name: 'Notes' } })
  send(3, 3, 'dump', '--pid=2')
  cancel(4, 1)
  expect(await answer(1)).toMatchObject({ error: { reason: 'aborted' } })
  expect(await answer(3)).toMatchObject({ result: { elements: [] } })
})

test('tells what the screen shows while it reads the text in a picture', async () => {
  const child = start('eyes')
  const lines: Record<string, unknown>[] = []
  void (async () => {
    for await (const line of readLines(child.stdout!)) lines.push(line)
  })().catch(() => {})
  await soon(() => lines).toContainEqual(expect.objectContaining({ kind: 'ax', partial: false }))
  writeLine({ kind: 'pixelrows', id: 'pix-1' }, child.stdin!)
  await soon(done).toContain('read 15 bytes')
  lines.length = 0
  await soon(() => lines.map(({ kind }) => kind)).toEqual(expect.arrayContaining(['alive', 'ax']))
  appendFileSync(log, 'go on\n')
  await soon(() => lines).toContainEqual(
    expect.objectContaining({ id: 'pix-1', rows: [expect.objectContaining({ label: 'Save', x: 1 })] }),
  )
})

test.each([
  { tapDeferMs: 0, passed: 'mic 1.0 0.500000 AAAA\n' },
  { tapDeferMs: 60_000, passed: '' },
])(
  'reports the release of the keys while the microphone opens: $tapDeferMs',
  async ({ tapDeferMs, passed }) => {
    const child = spawn(process.execPath, [HELPER, 'ptt-monitor', '--mic', `--tap-defer-ms=${tapDeferMs}`], {
      env: { ...process.env, JARN_LOG: log },
      stdio: ['pipe', 'pipe', 'inherit', 'pipe'],
    })
    children.push(child)
    let printed = ''
    let sound = ''
    child.stdout!.on('data', (text) => (printed += text))
    child.stdio[3]!.on('data', (text) => (sound += text))
    await soon(done).toEqual(['open', 'close'])
    await soon(() => printed).toMatch(/down\n(.*\n)*up\n/)
    expect(printed).not.toContain('mic on')
    await soon(() => sound).toBe(passed)
  },
)
