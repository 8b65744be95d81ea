/*
 * Measures how much time the service adds before the first byte of a model's reply. A scripted
 * model and a service run in this process, and addedMs times a call through the service against
 * the same model request sent directly. The sign-up and the ten uploads come first, because the
 * measured requests need their token and picture references.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type ScriptedModel, startScriptedModel } from '../practice/model/server.ts'
import type { Figure } from '../scripts/figure.ts'
import { LOOP_TOOL_NAMES } from '../src/shared/loop/plan/vocabulary.ts'
import { SERVICE_DEFAULTS } from './settings.ts'
import { startService } from './start.ts'

const ROUNDS = 80
/**
 * Leaves 60 of the 80 rounds for each median.
 */
const WARM_UP_ROUNDS = 20
/** A screenshot of 1024 pixels as WebP. */
const PICTURE_BYTES = 100_000

type Send = () => Promise<Response>

const poster = (address: string, body: object, headers: Record<string, string> = {}): Send => {
  // Serialized once, so that this work stays out of the measured times.
  const init = { method: 'POST', headers, body: JSON.stringify(body) }
  return () => fetch(address, init)
}

async function firstByteMs(send: Send): Promise<number> {
  const began = performance.now()
  const reply = await send()
  if (!reply.ok) throw new Error(await reply.text())
  let elapsed: number | undefined
  // Takes the time at the first piece but reads to the end, so that the next round doesn't overlap
  // with this reply.
  for await (const _piece of reply.body!) elapsed ??= performance.now() - began
  return elapsed!
}

/** Compares a call through the service with the model request that it causes, sent directly. */
async function addedMs(
  name: string,
  limit: number,
  throughService: Send,
  model: ScriptedModel,
): Promise<Figure> {
  // This untimed call makes the service send its request to the model, whose recorded body is then
  // replayed directly.
  await firstByteMs(throughService)
  const direct = poster(`${model.settings.url}/v1/messages`, model.requests().at(-1)!.body)
  const times: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round++) {
    // Both ways take turns, so that a change in the machine's load affects them alike.
    times[0].push(await firstByteMs(throughService))
    times[1].push(await firstByteMs(direct))
    model.reset()
  }
  // Cuts off the warm-up before sorting, while position still means round. Of the 60 values left
  // it takes index 30, the upper of the two middle ones.
  const median = (of: number[]) =>
    of.slice(WARM_UP_ROUNDS).sort((a, b) => a - b)[(ROUNDS - WARM_UP_ROUNDS) >> 1]!
  const against = { name: 'the model directly', value: median(times[1]) }
  return { name, value: median(times[0]) - against.value, unit: 'ms', against, limit }
}

export default async function measureRelay(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-relay-'))
  const model = await startScriptedModel()
  // Port 0 lets the system pick a free port.
  const service = await startService({ port: 0, folder, log() {}, model: model.settings })
  try {
    let token = SERVICE_DEFAULTS.publicKey
    // Reads token when it is called, so the sign-up carries the public key and later calls the
    // access token.
    const call = (path: string, body: object, accept = 'application/json') =>
      poster(`http://127.0.0.1:${service.port}${path}`, body, {
        apikey: SERVICE_DEFAULTS.publicKey,
        authorization: `Bearer ${token}`,
        accept,
      })
    const read = async (send: Send) => (await (await send()).json()) as Record<string, string>
    token = (await read(call('/auth/v1/signup', { email: 'bench@example.com', password: 'a good secret' })))
      .access_token!

    const turnPath = '/functions/v1/desktop-computer-turn'
    const content: object[] = []
    for (let count = 0; count < 10; count++) {
      // The first 12 bytes form a WebP signature, and the rest is random.
      const data = randomBytes(PICTURE_BYTES).fill('RIFF0000WEBP', 0, 12).toString('base64')
      const { ref } = await read(call(turnPath, { frames: { op: 'upload', mediaType: 'image/webp', data } }))
      content.push({ type: 'image', source: { type: 'frame_ref', ref } })
    }
    const situation = { tools: LOOP_TOOL_NAMES, screen_text: 'A line of the front window.\n'.repeat(300) }
    const plan = call(
      '/functions/v1/desktop-loop/loop',
      { ask: 'open Notes', situation },
      'application/x-ndjson',
    )
    const turn = call(
      turnPath,
      { ask: 'press return', messages: [{ role: 'user', content }] },
      'text/event-stream',
    )
    return [
      await addedMs("What the service adds to a plan's first byte", 5, plan, model),
      await addedMs('What the service adds to a turn with ten stored pictures', 30, turn, model),
    ]
  } finally {
    // The service closes before the model that it calls, and its folder goes last.
    await service.close()
    await model.close()
    rmSync(folder, { recursive: true })
  }
}
