/*
 * Starts the real command-line programs as child processes and lets them talk to a small server on
 * a Unix socket in a temporary folder. The server answers tools with an echo of what it was given,
 * and `watchMac` plays a fixed series of pointer events. `run` gathers exit code and output, which
 * the tests compare. Passing another socket path shows what happens when nobody listens.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { connectPeer } from '../../../src/platform/chromium/peer.ts'
import type { HelperCalls, WatcherCalls } from '../../../src/platform/chromium/protocol.ts'
import { toolCommand } from './answers.ts'
import { answerOneShots, type OneShotCalls } from './one-shot.ts'

const folder = mkdtempSync(join(tmpdir(), 'jarn-tool-'))
const path = join(folder, 'mac.sock')
const mac = createServer((socket) => {
  const answers = answerOneShots({
    // The unusual code 3 shows that the exit code is passed through. Arguments come back joined by
    // commas and the input comes back as stderr.
    runTool: ({ tool, args, input }) => ({ code: 3, stdout: `${tool} ${args}`, stderr: input }),
    runCommand: () => ({ reply: {} }),
  })
  const peer = connectPeer<OneShotCalls & Pick<HelperCalls, 'watchMac'>, WatcherCalls>(socket, {
    ...answers,
    async watchMac() {
      peer.tell('screenMayChange')
      // The Mac holds a click until its watchers have answered.
      await peer.call('pointerUsed', { kind: 'click', x: -3.6, y: 20 })
      await peer.call('pointerUsed', { kind: 'scroll', x: 1, y: 2 })
      // Closing the connection is what ends `watchclicks`, with code 1.
      peer.close()
    },
  })
})
// Waits until the server listens, or the first program could find no socket.
beforeAll(() => new Promise<void>((listening) => mac.listen(path, listening)))
afterAll(() => {
  mac.close()
  rmSync(folder, { recursive: true, force: true })
})

async function run(
  [program = '', ...args]: readonly string[],
  { socket = path, input }: { socket?: string; input?: string } = {},
) {
  const child = spawn(program, args, { env: { ...process.env, JARN_PRACTICE_SOCKET: socket } })
  // Without input the pipe stays open, as many callers leave it.
  if (input !== undefined) child.stdin.end(input)
  // Both outputs are read while the program runs, since a full pipe would block it before it could
  // exit.
  const [stdout, stderr, code] = await Promise.all([
    text(child.stdout),
    text(child.stderr),
    new Promise((resolve) => child.on('exit', resolve)),
  ])
  child.stdin.destroy()
  return { code, stdout, stderr }
}

test('reports that there is no Mac', async () => {
  const socket = join(folder, 'nobody.sock')
  const helper = await run([join(import.meta.dirname, 'jarn-ax'), 'permcheck'], { socket })
  expect(helper).toMatchObject({ code: 1, stdout: expect.stringContaining('no practice Mac answers') })
  const tool = await run([...toolCommand, '/usr/bin/open', 'jarn://open'], { socket })
  expect(tool).toMatchObject({
    code: 1,
    stdout: '',
    stderr: expect.stringContaining('no practice Mac answers'),
  })
})

test('a tool passes its arguments on, and its input only where it reads any', async () => {
  // The empty argument shows as two commas in a row. Stdin is left open here, so a tool that
  // waited for its end would hang.
  const open = await run([...toolCommand, '/usr/bin/open', '-g', 'a b', '', '“é”\n'])
  expect(open).toEqual({ code: 3, stdout: '/usr/bin/open -g,a b,,“é”\n', stderr: '' })
  // The "-" makes `osascript` read its script from stdin, so "beep" arrives as input.
  const script = await run([...toolCommand, '/usr/bin/osascript', '-', 'x'], { input: 'beep' })
  expect(script).toEqual({ code: 3, stdout: '/usr/bin/osascript -,x', stderr: 'beep' })
})

test('prints each click and scroll until the Mac has gone', async () => {
  const helper = await run([join(import.meta.dirname, 'jarn-ax'), 'watchclicks'])
  // -3.6 is printed as the whole number -4, and a scroll is printed without its place.
  expect(helper).toMatchObject({ code: 1, stdout: 'click -4 20\nscroll\n' })
})
