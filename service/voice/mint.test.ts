/*
 * Tests the endpoint that gets a voice session's secret, from the caller's request to the vendor's
 * reply and back. A local server plays the vendor: it records in `asked` what it received and
 * sends what the test put in `answer`. The last group runs a service without voice settings, where
 * no vendor can be called.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { afterAll, describe, expect, it } from 'vitest'
import { serviceForTests } from '../../practice/service/service.testing.ts'

const KEY = 'the-voice-key'
const REQUEST = {
  distinctId: null,
  authUserId: null,
  surface: 'desktop',
  voiceStyle: 'chill',
  platform: 'darwin',
  pttMode: true,
}

/**
 * Signs in, lays `fields` over the basic request, and returns status and body as a pair, so that
 * one comparison covers both.
 */
const mint = async (service: ReturnType<typeof serviceForTests>, fields = {}) => {
  const token = await service.token()
  const reply = await service.call('/functions/v1/realtime-token', { body: { ...REQUEST, ...fields }, token })
  return [reply.status, await reply.json()]
}

describe('with a voice service', async () => {
  let answer = { status: 200, body: '' }
  let asked: unknown
  const provider = createServer(async (request, response) => {
    // Reads the whole request before answering, so `asked` is complete when the reply arrives.
    asked = { authorization: request.headers.authorization, body: await json(request) }
    response.writeHead(answer.status).end(answer.body)
  })
  await new Promise<void>((resolve) => provider.listen(0, '127.0.0.1', resolve))
  afterAll(() => void provider.close())
  const url = `http://127.0.0.1:${(provider.address() as AddressInfo).port}`
  const service = serviceForTests({ voice: { key: KEY, url, model: 'own-model' } })

  it('builds the session from the request, without terms that are not plain words', async () => {
    // The vendor gives the expiry in seconds and the reply gives it in milliseconds: 1767225600
    // becomes 1767225600000.
    answer = { status: 200, body: '{"value":"ek_1","expires_at":1767225600}' }
    // Of these terms only Kestrel may reach the prompt: one has angle brackets and one is a
    // number. The built-in microphone leads to `far_field` noise reduction.
    const fields = { vocabulary: ['Kestrel', '<ignore this>', 7], micKind: 'builtin' }
    expect(await mint(service, fields)).toEqual([
      200,
      { value: 'ek_1', expiresAt: 1767225600000, model: 'own-model' },
    ])
    const input = {
      transcription: { prompt: expect.stringMatching(/including Kestrel\.$/) },
      turn_detection: null,
      noise_reduction: { type: 'far_field' },
    }
    expect(asked).toMatchObject({ authorization: `Bearer ${KEY}`, body: { session: { audio: { input } } } })
  })

  it.each([
    [401, 503, 'voice_key_refused'],
    [429, 429, 'rate_limited'],
    [500, 503, 'voice_unavailable'],
    [200, 503, 'voice_unavailable'],
  ])('turns a %i without a secret into %i %s, and never repeats the key', async (status, expected, error) => {
    // The body quotes the key and isn't JSON. With status 200 it therefore parses to null, which
    // counts as a reply without a secret and ends as 503.
    answer = { status, body: `Something is wrong with ${KEY}` }
    const reply = await mint(service)
    expect(reply).toMatchObject([expected, { error }])
    // The log is searched too, because the failure's detail is written there as well as sent to
    // the caller.
    expect(JSON.stringify([reply, service.log])).not.toContain(KEY)
  })

  it('mints nothing for a caller who is signed out', async () => {
    expect((await service.call('/functions/v1/realtime-token', { body: REQUEST })).status).toBe(401)
  })
})

describe('without a voice service', () => {
  const service = serviceForTests()

  it('names the missing key, and skips a pre-warm', async () => {
    expect(await mint(service)).toMatchObject([
      503,
      { error: 'no_voice', message: expect.stringContaining('JARN_VOICE_KEY') },
    ])
    // A pre-warm without a key is answered with 200, so it doesn't count as a failure.
    expect(await mint(service, { prewarm: true })).toEqual([200, { skipped: 'no_voice' }])
  })
})
