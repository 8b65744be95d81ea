/*
 * Times a page's call to Jarn's main process and sets it beside a plain WebSocket echo from a page
 * of the same practice world. Both use the same timing function, whose source is inserted into the
 * scripts that the pages run. The result is the median over many rounds, so a few slow ones hardly
 * count. The world is started in a temporary folder, which is removed once its process has exited.
 */
import { once } from 'node:events'
import { mkdtempSync, openSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocketServer } from 'ws'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import type { Figure } from '../scripts/figure.ts'
import { jarnCommand } from '../scripts/practice.ts'
import { build } from '../scripts/prepare.ts'

/** The page's clock is coarse, so calls are timed in batches. */
const CALLS = 20
/**
 * If the clock moves in steps of 0.1 ms, a batch of 20 calls brings that down to 0.005 ms a call.
 */
const ROUNDS = 100

/**
 * Sorts the given array in place. For 100 times it takes index 50, the upper of the two middle
 * ones, and it needs at least one.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!

/**
 * This function is also sent to pages as text, so it may use nothing from this module beyond its
 * own parameters.
 */
async function timeRounds(call: () => Promise<unknown>, calls: number, rounds: number): Promise<number[]> {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) {
    const began = performance.now()
    // The calls run one after another, so the result is the time of a round trip.
    for (let done = 0; done < calls; done++) await call()
    times.push((performance.now() - began) / calls)
  }
  return times
}

/** A message and its echo over a plain socket, from a page too: most of the time passes within Chromium. */
async function measureEcho(person: Person): Promise<number> {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  // The data arrives as a buffer, and String makes the echo a text message like the one that was
  // sent.
  server.on('connection', (socket) => socket.on('message', (data) => socket.send(String(data))))
  await once(server, 'listening')
  const script = `(async () => {
    const socket = new WebSocket('ws://127.0.0.1:${(server.address() as AddressInfo).port}')
    await new Promise((open, fail) => Object.assign(socket, { onopen: open, onerror: fail }))
    const echo = () => new Promise((heard) => {
      socket.onmessage = heard
      socket.send('{"id":1,"channel":"jarn:domain:auth"}')
    })
    return (${timeRounds})(echo, ${CALLS}, ${ROUNDS}).finally(() => socket.close())
  })()`
  try {
    return median((await person.call('run', { script })) as number[])
  } finally {
    server.close()
  }
}

export default async function measureCalls(): Promise<Figure[]> {
  build()
  const folder = mkdtempSync(join(tmpdir(), 'jarn-calls-'))
  const output = openSync(join(folder, 'printed.txt'), 'w')
  const world = startPractice({ folder, jarn: jarnCommand, headless: true, servicePort: 0, output })
  // Listening starts before the kill, so the exit cannot be missed.
  const ended = once(world, 'exit')
  try {
    const person = await sitDownWhenReady(folder, world)
    await untilPainted(person, 'index.html')
    const script = `(${timeRounds})(() => jarn.getConfig(), ${CALLS}, ${ROUNDS})`
    const times = (await person.call('runInPage', { page: 'index.html', script })) as number[]
    const against = { name: 'a page’s plain WebSocket echo', value: await measureEcho(person) }
    return [
      { name: 'A page’s call to the main process', value: median(times), unit: 'ms', against, limit: 0.5 },
    ]
  } finally {
    world.kill()
    // Removing the folder must wait until the process that uses it is gone.
    await ended
    rmSync(folder, { recursive: true })
  }
}
