/*
 * Tests how the service translates the refusals of its model, speech and voice vendors. One local
 * server stands for them all and replies with whatever `answer` holds, so a test sets the status
 * and body, calls an endpoint and reads the service's own reply. The first table holds failures
 * that last until the user changes something, and the second those that may pass. Because `answer`
 * is shared, the cases must run one after another.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, describe, expect, it } from 'vitest'
import { serviceForTests } from '../practice/service/service.testing.ts'

const MODEL = 'own-model'
const PLACE = 'the settings'

/** Plays all three vendors. */
const answer = { status: 200, body: '' }
/**
 * The request body is drained first, because 'end' doesn't fire on an unread stream. `answer` is
 * read only then, so each request gets the values set just before it.
 */
const vendor = createServer((request, response) => {
  request.resume().once('end', () => response.writeHead(answer.status).end(answer.body))
})
// Port 0 lets the system choose a free port, which is known only once the server listens;
// `reached` below depends on that.
await new Promise<void>((resolve) => vendor.listen(0, '127.0.0.1', resolve))
afterAll(() => void vendor.close())
const reached = { key: 'the-key', url: `http://127.0.0.1:${(vendor.address() as AddressInfo).port}` }

/**
 * All three vendors get the same key and address, so the endpoint called decides which translation
 * is tested.
 */
const service = serviceForTests({
  model: { ...reached, name: MODEL, toolset: true },
  speech: reached,
  voice: { ...reached, model: MODEL },
  settingsPlace: PLACE,
})

/**
 * One call per way of reaching a vendor. `speech` and `reading` both use the speech settings but
 * fail differently: a 404 for `reading` can concern the voice. They take no token and ignore the
 * one that `refused` passes.
 */
const CALLS = {
  model: (token: string) =>
    service.call('/functions/v1/desktop-session-name', { body: { doneSummary: 'Planned the trip' }, token }),
  speech: () =>
    service.call('/functions/v1/stt', {
      body: new Uint8Array(10),
      headers: { 'x-jarn-audio-mime': 'audio/wav' },
    }),
  reading: () =>
    service.call('/functions/v1/tts', { body: { text: 'Hello.', style: 'chill', expressive: false } }),
  voice: (token: string) =>
    service.call('/functions/v1/realtime-token', {
      body: {
        distinctId: null,
        authUserId: null,
        surface: 'desktop',
        voiceStyle: 'chill',
        platform: 'darwin',
        pttMode: true,
      },
      token,
    }),
}

/**
 * Each vendor wraps its errors in its own shape, and the status alone doesn't settle the case. A
 * 429 from the voice vendor is lasting with `insufficient_quota`, but passes with
 * `rate_limit_exceeded`.
 */
const anthropic = (message: string) => ({ type: 'error', error: { type: 'invalid_request_error', message } })
const elevenLabs = (status: string) => ({ detail: { status, message: 'No.' } })
/**
 * `param` tells which model was refused: `session.model` is the one the user can set, while the
 * transcription model counts as a passing failure. When it is undefined, `JSON.stringify` leaves
 * it out.
 */
const openAi = (code: string, param?: string) => ({ error: { type: 'error', code, message: 'No.', param } })

/** What a company's proxy answers in the vendor's place. */
const BLOCKED = '<!DOCTYPE html><p>This site is blocked.</p>'

/**
 * Sets the vendor's answer before the call that triggers it. A string is sent as it is, so that a
 * web page stays one, and an object is sent as JSON.
 */
async function refused(by: keyof typeof CALLS, status: number, body: object | string) {
  Object.assign(answer, { status, body: typeof body === 'string' ? body : JSON.stringify(body) })
  return (await (await CALLS[by](await service.token())).json()) as { lasting?: true; message: string }
}

describe('a refusal that only the user can end says what is wrong, and names the setting and its place', () => {
  // biome-ignore format: one case a line
  it.each<[by: keyof typeof CALLS, status: number, body: object, problem: RegExp, setting: string]>([
    ['model', 401, anthropic('invalid x-api-key'), /refused the key/, 'JARN_MODEL_KEY'],
    ['model', 402, {}, /credit/, 'JARN_MODEL_KEY'],
    ['model', 400, anthropic('Your credit balance is too low to access the Anthropic API. Please …'), /credit/, 'JARN_MODEL_KEY'],
    ['model', 400, anthropic('You have reached your specified API usage limits. You will regain …'), /limit/, 'JARN_MODEL_KEY'],
    ['model', 404, anthropic(`model: ${MODEL}`), /isn’t available.*own-model/, 'JARN_MODEL'],
    ['speech', 401, elevenLabs('invalid_api_key'), /refused the key/, 'JARN_SPEECH_KEY'],
    ['speech', 401, elevenLabs('quota_exceeded'), /credit/, 'JARN_SPEECH_KEY'],
    ['reading', 402, elevenLabs('paid_plan_required'), /refused the voice/, 'JARN_SPEECH_VOICE'],
    ['reading', 404, elevenLabs('voice_not_found'), /refused the voice/, 'JARN_SPEECH_VOICE'],
    ['voice', 401, openAi('invalid_api_key'), /refused the key/, 'JARN_VOICE_KEY'],
    ['voice', 429, openAi('insufficient_quota'), /credit/, 'JARN_VOICE_KEY'],
    ['voice', 404, {}, /isn’t available.*own-model/, 'JARN_VOICE_MODEL'],
    ['voice', 403, openAi('model_not_found'), /isn’t available/, 'JARN_VOICE_MODEL'],
    ['voice', 400, openAi('invalid_value', 'session.model'), /isn’t available/, 'JARN_VOICE_MODEL'],
    ['voice', 403, openAi('unsupported_country_region_territory'), /country/, 'JARN_VOICE_URL'],
  ])('%s: %i %j', async (by, status, body, problem, setting) => {
    const reply = await refused(by, status, body)
    expect(reply).toMatchObject({ lasting: true, message: expect.stringMatching(problem) })
    // The setting must stand directly before the place at the end of the message, so a message
    // that names JARN_MODEL_KEY doesn't pass for JARN_MODEL.
    expect(reply.message).toMatch(new RegExp(`\\b${setting} in ${PLACE}\\.$`))
    // Searched as part of the joined log, because a log line can have more around the message,
    // such as the reason.
    expect(service.log.join('\n')).toContain(reply.message)
  })
})

// biome-ignore format: one case a line
it.each<[by: keyof typeof CALLS, status: number, body: object | string, error: string]>([
  ['model', 429, {}, 'rate_limited'],
  ['model', 529, {}, 'model_unavailable'],
  ['model', 400, anthropic('messages.0: "Your credit balance is too low" is not valid'), 'model_rejected'],
  ['model', 413, {}, 'too_large'],
  ['model', 403, BLOCKED, 'model_unavailable'],
  ['model', 403, `<!-- Web filter -->${BLOCKED}`, 'model_unavailable'],
  ['speech', 403, BLOCKED, 'speech_unavailable'],
  ['voice', 403, BLOCKED, 'voice_unavailable'],
  ['speech', 429, elevenLabs('too_many_concurrent_requests'), 'rate_limited'],
  ['speech', 500, {}, 'speech_unavailable'],
  ['voice', 429, openAi('rate_limit_exceeded'), 'rate_limited'],
  ['voice', 400, openAi('invalid_value', 'session.audio.input.transcription.model'), 'voice_unavailable'],
])('a refusal that may pass is not marked as lasting: %s, %i %j', async (by, status, body, error) => {
  const reply = await refused(by, status, body)
  // A 403 with a web page shows the difference: for voice, the page is recognised before the
  // status is read as a refused key, so the error is `voice_unavailable`.
  expect(reply).toMatchObject({ error })
  // Checked separately, because `toMatchObject` ignores additional fields.
  expect(reply.lasting).toBeUndefined()
})
