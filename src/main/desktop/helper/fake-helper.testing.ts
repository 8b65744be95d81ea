// A fake native helper, run as a process. A command's last word selects its behaviour.
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'

const [word = '', ...args] = process.argv.slice(2)
/** The simulated fault: "daemon crash", "daemon mute", "serve crash". */
const fault = process.env.FAKE_HELPER_FAULT ?? ''
const heard: unknown[] = []

/** Undefined for a command that is never answered. */
async function run(line: string[]) {
  const fate = line.at(-1)
  if (fate === 'hang') return undefined
  if (fate === 'die') process.exit(7)
  if (fate === 'slow') await sleep(150)
  if (fate === 'endless') return { ok: true, text: 'x'.repeat(34 * 1024 * 1024) }
  if (fate === 'long') return { ok: true, text: 'x'.repeat(1000) }
  return { ok: true, line, ...(line[0] === 'frontapp' ? { heard } : {}) }
}

const socketOption = args.find((arg) => arg.startsWith('--socket='))
const isWindows = !socketOption

async function answer(socket: Socket, request: { id: number; params: { args?: string[] } }) {
  const started = performance.now()
  heard.push(request)
  const { id, params } = request
  const error = { refuse: {}, grumble: 'no' }[params.args?.at(-1) ?? '']
  if (error) {
    socket.write(`nonsense\n[]\n${JSON.stringify({ id, error })}\n`)
    return
  }
  const result = await run(params.args ?? [])
  if (!result) return
  const printed = { out: JSON.stringify(result), err: '', code: params.args?.at(-1) === 'fail' ? 3 : 0 }
  const ms = performance.now() - started
  socket.write(`${JSON.stringify({ id, ms, result: isWindows ? printed : result })}\n`)
}

if (fault === `${word} crash`) process.exit(1)
if (word === 'daemon') {
  const path = socketOption?.split('=')[1] ?? join(tmpdir(), `fake-${process.pid}.sock`)
  const params = isWindows ? { pipe: path } : { socket: path }
  const ready = `${JSON.stringify({ method: 'daemon.ready', params })}\n`
  createServer((socket) => {
    if (fault !== 'daemon mute') socket.write(ready)
    createInterface(socket)
      .on('line', (line) => void answer(socket, JSON.parse(line)))
      .on('error', () => {})
    socket.on('error', () => {})
  }).listen(path, () => process.stdout.write(`starting\n${ready}`))
} else if (word === 'serve') {
  process.stdout.write('{"ready":true}\n')
  createInterface(process.stdin).on('line', async (line) => {
    const { id, args } = JSON.parse(line)
    const result = await run(args)
    if (result)
      process.stdout.write(`${JSON.stringify({ id, out: JSON.stringify(result), err: '', code: 0 })}\n`)
  })
} else {
  const result = await run([word, ...args])
  if (result) process.stdout.write(JSON.stringify(result))
  else setInterval(() => {}, 1000)
}
