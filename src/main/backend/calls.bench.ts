/*
 * Measures what callEdgeJson adds to the time of a bare fetch, and how many kilobytes a computer
 * turn sends when a screenshot is new and when it is shown again. Both measurements run against a
 * practice service that is started for the purpose and closed even if one of them fails. They
 * share one account, which signUp creates first because both need its token. The results come back
 * as two figures, each with its own limit.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startScriptedModel } from '../../../practice/model/server.ts'
import { startPracticeService } from '../../../practice/service/service.ts'
import { DEFAULT_SETTINGS } from '../../../practice/service/settings.ts'
import type { Figure } from '../../../scripts/figure.ts'
import type { TurnMessage } from '../../shared/backend/protocol/computer-turn.ts'
import type { EdgeClientDeps } from './call-frame.ts'
import { callEdgeJson, type EdgeCallSpec } from './calls.ts'
import { createComputerTurnClient } from './computer-turns.ts'
import { createFrameStore } from './frame-store.ts'

const ROUNDS = 600
/**
 * These rounds run like the others but are left out of the medians, so that opening connections
 * and code that is not yet compiled don't count.
 */
const WARM_UP_ROUNDS = 100
const SCREENSHOT_BYTES = 3_000_000
const INTENT: EdgeCallSpec = { fn: 'desktop-intent', timeoutMs: 5000, maxReplyBytes: 1_000_000 }
const REQUEST = { body: { ask: 'What is on today?', thread: 'You: Good morning. '.repeat(50) } }

async function signUp(backend: string): Promise<EdgeClientDeps> {
  const { publicKey } = DEFAULT_SETTINGS
  const reply = await fetch(`${backend}/auth/v1/signup`, {
    method: 'POST',
    headers: { apikey: publicKey, authorization: `Bearer ${publicKey}` },
    body: JSON.stringify({ email: 'bench@example.com', password: 'a good secret' }),
  })
  const { access_token: token } = (await reply.json()) as { access_token: string }
  return { supabaseUrl: backend, supabaseAnonKey: publicKey, getAccessToken: async () => token }
}

/** Returns the medians in milliseconds. The two alternate, so that a busy machine slows both. */
async function compareCalls(access: EdgeClientDeps): Promise<{ ours: number; plain: number }> {
  const token = await access.getAccessToken()
  const ours = async () => {
    const { ok } = await callEdgeJson(REQUEST, access, {}, INTENT)
    // A refusal may come back faster than a real answer and would flatter the median, so it ends
    // the measurement.
    if (!ok) throw new Error('The service refused a call')
  }
  const plain = async () => {
    const response = await fetch(`${access.supabaseUrl}/functions/v1/desktop-intent`, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        apikey: access.supabaseAnonKey,
        authorization: `Bearer ${token}`,
      },
      body: JSON.stringify(REQUEST.body),
    })
    // The body is read because callEdgeJson reads and parses its reply too.
    await response.json()
  }
  const times = { ours: [] as number[], plain: [] as number[] }
  for (let round = 0; round < ROUNDS; round++) {
    const order = [
      ['ours', ours],
      ['plain', plain],
    ] as const
    // Round 0 runs the plain call first, round 1 ours, and so on, so neither gains from its place
    // in the order.
    for (const [name, call] of round % 2 ? order : order.toReversed()) {
      const start = performance.now()
      await call()
      times[name].push(performance.now() - start)
    }
  }
  // Drops the first 100 of the 600 samples, sorts the other 500 and takes index 250, the upper of
  // the two in the middle.
  const median = (of: number[]) =>
    of.slice(WARM_UP_ROUNDS).sort((a, b) => a - b)[(ROUNDS - WARM_UP_ROUNDS) >> 1]!
  return { ours: median(times.ours), plain: median(times.plain) }
}

/** Returns the request size, in kilobytes, of each of three turns with one screenshot. */
async function weighTurns(access: EdgeClientDeps): Promise<number[]> {
  // Adds up every request that passes through fetchImpl, so a separate upload weighs in as well as
  // the turn itself.
  let bytes = 0
  const frames = createFrameStore()
  const client = createComputerTurnClient({
    ...access,
    frames,
    fetchImpl(address, init) {
      bytes += String(init?.body).length
      return fetch(address, init)
    },
  })!
  // The reply to this turn without a picture can tell the client which capabilities the backend
  // honours before the first screenshot goes out.
  await client.turn({ messages: [{ role: 'user', content: [{ type: 'text', text: 'Look.' }] }] })
  const screenshot = Buffer.alloc(SCREENSHOT_BYTES, 'screen')
  screenshot.writeUInt32BE(0x89504e47)
  const id = frames.putFrame(screenshot, { askId: 'bench' })
  const weights: number[] = []
  for (let turn = 0; turn < 3; turn++) {
    // Starting from zero keeps the requests of earlier turns out of this weight.
    bytes = 0
    const messages: TurnMessage[] = [{ role: 'user', content: [{ type: 'frame', id }] }]
    const { success } = await client.turn({ messages })
    if (!success) throw new Error('The service refused a turn')
    weights.push(bytes / 1000)
  }
  return weights
}

export default async function measureCalls(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-calls-'))
  const model = await startScriptedModel()
  const service = await startPracticeService({
    port: 0,
    folder,
    log() {},
    confirmMail: false,
    model: model.settings,
  })
  try {
    const access = await signUp(`http://127.0.0.1:${service.port}`)
    const { ours, plain } = await compareCalls(access)
    const [first = 0, ...later] = await weighTurns(access)
    // With medians of 1.4 ms for ours and 1.1 ms for the plain call, the first figure is 0.3. The
    // second takes the heavier of the two later turns, so resending the picture in either of them
    // would exceed the limit.
    return [
      {
        name: 'A backend call over a plain fetch',
        value: ours - plain,
        unit: 'ms',
        against: { name: 'plain fetch', value: plain },
        limit: 1,
      },
      {
        name: 'A turn that shows a 3 MB screenshot again',
        value: Math.max(...later),
        unit: 'KB',
        against: { name: 'the first time', value: first },
        limit: 2,
      },
    ]
  } finally {
    // The service closes before the model whose settings it was given, and the folder is removed
    // once the service no longer needs it.
    await service.close()
    await model.close()
    rmSync(folder, { recursive: true })
  }
}
