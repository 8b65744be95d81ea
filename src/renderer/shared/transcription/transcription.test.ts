import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { SttRequest, SttResult } from '../../../shared/ipc/backend.ts'
import { createTranscriber, type TranscriptMending } from './transcriber.ts'

type Scripted = [afterMs: number, reply: number | string | 'no response' | object]

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A number is a failing status, an object is a refusal of the service, and a text is what was heard. */
function replyOf(reply: Scripted[1]): SttResult {
  if (reply === 'no response') return { ok: false, status: 0, bodyText: '', noResponse: true }
  if (typeof reply === 'number') return { ok: reply === 200, status: reply, bodyText: '' }
  if (typeof reply === 'object') return { ok: false, status: 503, bodyText: JSON.stringify(reply) }
  return { ok: true, status: 200, bodyText: JSON.stringify({ text: reply, language: 'eng' }) }
}

function setUp(script: Scripted[], mending: Partial<TranscriptMending> = {}) {
  const requests: SttRequest[] = []
  const warmStt = vi.fn(async () => true)
  function stt(request: SttRequest) {
    const [afterMs, reply] = script[requests.push(request) - 1]!
    return new Promise<SttResult>((resolve) => setTimeout(resolve, afterMs, replyOf(reply)))
  }
  const transcriber = createTranscriber(
    { stt, warmStt },
    {
      refreshTranscriptContext: async () => {},
      holdVocabulary: async () => ['Figma'],
      correctTranscript: (text) => text,
      applyTranscriptGrounding: (text) => ({ text }),
      ...mending,
    },
  )
  async function transcribe() {
    const blob = { size: 4, type: '', arrayBuffer: async () => new ArrayBuffer(4) } as Blob
    const text = transcriber.transcribe(blob).catch((error) => `failed: ${error.message}`)
    await vi.advanceTimersByTimeAsync(60_000)
    return text
  }
  return { transcriber, transcribe, requests, warmStt }
}

describe('attempts', () => {
  // biome-ignore format: one case a line
  it.each<[string, Scripted[], string]>([
    ['a quick answer is not hedged', [[100, 'one']], 'one'],
    ['a server failure is retried once', [[100, 503], [5000, 'two']], 'two'],
    ['the hedge wins over a slow attempt', [[9000, 'one'], [100, 'two']], 'two'],
    ['a failed hedge waits for the first attempt', [[9000, 'one'], [100, 503]], 'one'],
    ['two failures end the request', [[100, 503], [100, 'no response']], "failed: I can't reach the speech service. Try again in a moment."],
    ['a refusal that only the user can end is not retried', [[100, { lasting: true, message: 'Set the key.' }]], 'failed: Set the key.'],
    ['a rate limit is no failure of the service', [[100, 429]], ''],
    ['a refusal ends the request while the hedge runs', [[3000, 401], [2000, 'two']], ''],
    ['a reply without text is not retried', [[100, 200]], ''],
    ['a reply after its timeout still counts', [[16_000, 'one'], [19_000, 503]], 'one'],
  ])('%s', async (_, script, text) => {
    const { transcribe, requests } = setUp(script)
    expect(await transcribe()).toBe(text)
    expect(requests).toHaveLength(script.length)
  })

  // biome-ignore format: one case a line
  it.each<[string, Scripted[], boolean[]]>([
    ['leaves them out after no response', [[100, 'no response'], [100, 'a'], [100, 'b']], [true, false, false]],
    ['keeps them when the attempt was abandoned', [[9000, 'no response'], [100, 'a'], [100, 'b']], [true, true, true]],
  ])('optional headers: %s', async (_, script, withOptional) => {
    const { transcribe, requests } = setUp(script)
    await transcribe()
    await transcribe()
    expect(requests.map((request) => request.withOptional)).toEqual(withOptional)
  })
})

it('strips sound tags, then corrects, then grounds against the refreshed context', async () => {
  let context = 'stale'
  const { transcribe, requests } = setUp([[10, '(clears throat) open  sigma [BLANK_AUDIO]']], {
    refreshTranscriptContext: () =>
      new Promise((resolve) => setTimeout(resolve, 200)).then(() => {
        context = 'fresh'
      }),
    correctTranscript: (text) => text.replace('sigma', 'Figma'),
    applyTranscriptGrounding: (text, { language }) => ({ text: `${text}/${language}/${context}` }),
  })
  expect(await transcribe()).toBe('open Figma/eng/fresh')
  expect(requests[0]).toMatchObject({ mime: 'audio/webm', vocabulary: ['Figma'] })
})

it('returns a secret unmended, also when the vocabulary fails to load', async () => {
  const secret = `sk-ant-api03-${'a1B2'.repeat(10)}`
  const { transcribe } = setUp([[10, secret]], {
    holdVocabulary: () => Promise.reject(new Error('no vocabulary')),
    correctTranscript: () => 'mended',
  })
  expect(await transcribe()).toBe(secret)
})

it('sends no empty recording, and warms at most once in half a minute', async () => {
  const { transcriber, requests, warmStt } = setUp([])
  expect(await transcriber.transcribe(new Blob())).toBe('')
  expect(requests).toEqual([])
  expect([1000, 30_000, 31_000].map((now) => transcriber.warmSttEdge('key', now))).toEqual([
    true,
    false,
    true,
  ])
  expect(warmStt).toHaveBeenCalledTimes(2)
})
