import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { toWav } from '../../../practice/speech/pcm.ts'
import { synthesise } from '../../../practice/speech/voice.ts'
import { backendMembers } from '../../preload/backend.ts'
import { createIpcClient } from '../../preload/client.ts'
import { configOf, createTestClient, PASSWORD } from '../account/client.testing.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { createEdgeAccess } from './call-frame.ts'
import { type EdgeProxyDeps, registerEdgeProxyIpc } from './page-proxy.ts'

const service = serviceForTests()

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

/** A fake of push-to-talk's voice slot. */
function createVoiceSlot() {
  const slot = { owner: 'free', slotGenId: 0 }
  return {
    currentVoiceSlot: () => ({ ...slot }),
    acquireVoiceSlot(owner: string) {
      const granted = slot.owner !== 'ptt_mic' || owner === 'ptt_mic'
      if (granted) Object.assign(slot, { owner, slotGenId: slot.slotGenId + 1 })
      return { granted, slotGenId: slot.slotGenId }
    },
    releaseVoiceSlot(slotGenId: number) {
      if (slotGenId === slot.slotGenId) slot.owner = 'free'
    },
    isVoiceSlotChunkValid: (slotGenId: number) => slot.owner !== 'free' && slotGenId === slot.slotGenId,
  }
}

/** Connects a page and returns it with the requests that it causes and the voice slot. */
async function connect({
  signedIn = true,
  ...changes
}: Partial<EdgeProxyDeps> & { signedIn?: boolean } = {}) {
  const { auth } = createTestClient(service.port)
  if (signedIn) {
    await service.signUp('ada@example.com')
    await auth.signInWithPassword('ada@example.com', PASSWORD)
    await service.control.reset()
  }
  const { messages, connectPage } = createMessageLink()
  const voiceSlot = createVoiceSlot()
  const sent = vi.fn<typeof fetch>((...request) => fetch(...request))
  registerEdgeProxyIpc(messages.handle, {
    ...createEdgeAccess(configOf(service.port), auth),
    fetchImpl: sent,
    voiceSlot,
    languages: () => ['de-CH'],
    getDeviceId: async () => 'device-1',
    ...changes,
  })
  const { edge } = backendMembers(createIpcClient(connectPage().endpoint))
  const lastSent = () => {
    const [address, init] = sent.mock.lastCall!
    return { address: String(address), headers: init!.headers as Record<string, string>, body: init!.body }
  }
  return { edge, voiceSlot, sent, lastSent }
}

const path = (name: string) => `/functions/v1/${name}`

it('speaks while it holds the voice slot, and leaves the slot to playback', async () => {
  const { edge, voiceSlot } = await connect()
  const spoken = await edge.tts({ text: 'Hello', previousText: 'Well.' })
  expect(spoken).toMatchObject({ ok: true, status: 200 })
  expect(spoken.audio!.length).toBeGreaterThan(1000)
  expect(voiceSlot.currentVoiceSlot().owner).toBe('tts_playback')
  const { slotGenId } = await edge.ttsPlayStart()
  await edge.ttsPlayEnd(slotGenId - 1)
  expect(voiceSlot.currentVoiceSlot().owner).toBe('tts_playback')
  await edge.ttsPlayEnd(slotGenId)
  expect(voiceSlot.currentVoiceSlot().owner).toBe('free')

  await service.control.begin({ path: path('tts'), answer: 500 })
  expect(await edge.tts({ text: 'Hello' })).toEqual({ ok: false, status: 500 })
  expect(voiceSlot.currentVoiceSlot().owner).toBe('free')
  await edge.ttsPlayStart()
  await edge.tts({ text: 'Hello' })
  expect(voiceSlot.currentVoiceSlot().owner).toBe('tts_playback')
})

it('refuses playback while the user is speaking', async () => {
  const { edge, voiceSlot, sent } = await connect()
  sent.mockImplementationOnce((...request) => {
    voiceSlot.acquireVoiceSlot('ptt_mic')
    return fetch(...request)
  })
  expect(await edge.tts({ text: 'Hello' })).toEqual({ ok: false, status: 409 })
  expect(await edge.tts({ text: 'Hello' })).toEqual({ ok: false, status: 409 })
  expect(await edge.tts({ text: '' })).toEqual({ ok: false, status: 400 })
  expect(sent).toHaveBeenCalledTimes(1)
  expect(voiceSlot.currentVoiceSlot().owner).toBe('ptt_mic')
})

it('transcribes a recording, with the vocabulary that fits in a header', async () => {
  const { edge, lastSent } = await connect()
  const vocabulary = [' Jarn ', 'Zürich', '', ...Array.from({ length: 60 }, (_, at) => `word ${at}`)]
  const audio = new Uint8Array(toWav(await synthesise('open notes')))
  const { bodyText, ...reply } = await edge.stt({ audio, mime: 'audio/wav', vocabulary })
  expect(reply).toEqual({ ok: true, status: 200 })
  expect(JSON.parse(bodyText).text).toBe('Open notes')
  const { headers } = lastSent()
  const terms = JSON.parse(headers['x-jarn-stt-vocab']!)
  expect([terms.length, terms[0], terms[1]]).toEqual([50, 'Jarn', 'word 0'])
  expect(headers).toMatchObject({ 'x-jarn-stt-lang': 'en', 'x-jarn-stt-locale': 'de-CH' })
  await edge.stt({ audio, withOptional: false })
  expect(Object.keys(lastSent().headers).join()).not.toContain('x-jarn-stt')
  expect(await edge.warmStt()).toBe(true)
  expect((await edge.sttToken()).token).toMatch(/^[\w-]{20,}$/)
})

it.each([
  [['en-US', 'nl-NL', 'de-DE'], 'nl-NL'],
  [['de-CH', 'en-US'], 'de-CH'],
  [['en-GB', 'en'], 'en-GB'],
])('names of the languages %j to the recogniser %s', async (languages, locale) => {
  const { edge, lastSent } = await connect({ languages: () => languages })
  await edge.stt({ audio: new Uint8Array(2000) })
  expect(lastSent().headers['x-jarn-stt-locale']).toBe(locale)
})

it('treats an empty text as missing', async () => {
  const { edge, lastSent } = await connect()
  await edge.stt({ audio: new Uint8Array(2000), mime: '' })
  expect(lastSent().headers['x-jarn-audio-mime']).toBe('audio/webm')
  await edge.tts({ text: 'Hello', style: '', previousText: '', nextText: 'Bye.' })
  expect(lastSent().body).toBe('{"text":"Hello","style":"chill","expressive":false,"next_text":"Bye."}')
  await edge.voiceClip({ text: 'Hello', voiceStyle: '', format: '' })
  expect(lastSent().body).toBe('{"text":"Hello","voiceStyle":"chill"}')
})

it('returns the status of a refusal whose body breaks off', async () => {
  const broken = () => new ReadableStream({ pull: (stream) => stream.error(new Error('terminated')) })
  const { edge } = await connect({ fetchImpl: async () => new Response(broken(), { status: 429 }) })
  expect(await edge.tts({ text: 'Hello' })).toEqual({ ok: false, status: 429 })
  expect(await edge.voiceClip({ text: 'Hello' })).toMatchObject({ ok: false, status: 429 })
})

it('fetches voice clips for signed-in users', async () => {
  const { edge } = await connect()
  expect(await edge.voiceClip({ text: 'Hello', voiceStyle: 'energetic' })).toMatchObject({
    ok: true,
    contentType: 'audio/wav',
    data: expect.any(Uint8Array),
    headers: { ttsModel: expect.stringMatching(/./), ttsStyle: 'energetic', serverTiming: '' },
  })
  expect(await edge.voiceClip({ warm: true })).toMatchObject({ ok: true, status: 204 })
  const stranger = await connect({ signedIn: false })
  expect(await stranger.edge.voiceClip({ text: 'Hello' })).toMatchObject({ ok: false, status: 401 })
  expect(stranger.sent).not.toHaveBeenCalled()
})

it('stores choices for the account, or for the device when signed out', async () => {
  const { edge, lastSent } = await connect()
  const save = {
    route: '/save_url',
    body: { label: 'Board', url: 'https://example.com/', distinctId: 'forged' },
  }
  const read = { route: '/urls' }
  expect(await edge.vibeMemory(save)).toEqual({ ok: true, status: 200, body: { ok: true } })
  expect(await edge.vibeMemory(read)).toMatchObject({ body: { urls: [{ label: 'Board' }] } })
  expect(lastSent().address).not.toContain('?')

  const stranger = await connect({ signedIn: false })
  expect(await stranger.edge.vibeMemory(read)).toMatchObject({ ok: true, body: { urls: [] } })
  expect(stranger.lastSent().address).toMatch(/\/urls\?distinctId=device-1$/)
  await stranger.edge.vibeMemory(save)
  expect(JSON.parse(String(stranger.lastSent().body))).toMatchObject({
    label: 'Board',
    distinctId: 'device-1',
  })
  expect(await edge.vibeMemory({ route: '/../tts' })).toEqual({ ok: false, status: 400, body: null })
})

it('grounds an ask among a bounded list of rows', async () => {
  const { edge, lastSent } = await connect()
  const candidates = Array.from({ length: 30 }, (_, index) => ({
    index,
    label: `Row ${index} `.padEnd(300),
    role: 'button',
  }))
  candidates[3]!.label = 'Save'
  expect(await edge.axGround({ ask: 'Please save', candidates, model: 'fast' })).toEqual({
    ok: true,
    status: 200,
    body: { index: 3 },
  })
  const request = JSON.parse(String(lastSent().body))
  expect([request.candidates.length, request.candidates[0].label.length]).toEqual([20, 200])
  expect(lastSent().headers).toMatchObject({ 'x-jarn-model': 'fast' })
})

it('requests a guide, and aborts when the page does', async () => {
  const { edge } = await connect()
  expect(await edge.guide({ body: { mode: 'tour', ask: '' } })).toMatchObject({
    ok: true,
    body: { beats: [] },
  })
  await service.control.begin({ path: path('extension-guide'), answer: 'nothing' })
  const guide = edge.guide({ requestId: 'a', body: {} })
  expect([await edge.guideAbort('a'), await edge.guideAbort('b')]).toEqual([true, false])
  expect(await guide).toEqual({ ok: false, status: 0, body: null, error: 'aborted' })
})

const NO_CLIP = { ttsModel: '', ttsVoice: '', ttsStyle: '', serverTiming: '' }

it.each([
  ['is not set', { supabaseUrl: '' }, 'not-configured'],
  ['can not be reached', { fetchImpl: () => Promise.reject(new TypeError('fetch failed')) }, 'network'],
])('answers pages when the backend %s', async (_name, changes, error) => {
  const { edge, voiceSlot } = await connect(changes)
  const answers = [
    edge.tts({ text: 'Hello' }),
    edge.stt(undefined as never),
    edge.sttToken(),
    edge.warmStt(),
    edge.voiceClip({ text: 'Hello' }),
    edge.vibeMemory({ route: '' }),
    edge.axGround(null as never),
    edge.guide({}),
  ]
  const none = { ok: false, status: 0 }
  expect(await Promise.all(answers)).toEqual([
    none,
    { ...none, bodyText: '', noResponse: true },
    { token: '' },
    false,
    { ...none, contentType: '', headers: NO_CLIP },
    { ...none, body: null },
    { ...none, body: {} },
    { ...none, body: null, error },
  ])
  expect(voiceSlot.currentVoiceSlot().owner).toBe('free')
})

it('replays a refused call with a fresh token, but not an anonymous call', async () => {
  const { edge } = await connect()
  await service.control.expireAccessTokens()
  expect(await edge.vibeMemory({ route: '', body: { op: 'get_settings' } })).toMatchObject({ ok: true })
  const stranger = await connect({ signedIn: false })
  await service.control.reset()
  expect(await stranger.edge.sttToken()).toEqual({ token: '' })
  expect(await service.control.requests()).toMatchObject([{ status: 401 }])
})

it('changes no settings while the session is unreadable', async () => {
  const getAccessToken = () => Promise.reject(new Error('the keychain is locked'))
  const { edge, sent } = await connect({ signedIn: false, getAccessToken })
  expect(await edge.vibeMemory({ route: '', body: { screenCapture: false } })).toMatchObject({ ok: false })
  expect(sent).not.toHaveBeenCalled()
})
