/*
 * Registers the speech channels for pages: synthesis, playback marks, transcription, its token and
 * warm-up, and voice clips. Synthesis and playback go through the shared voice slot, whose number
 * shows after each wait whether the sound is still wanted. The other channels do not touch the
 * slot. Most calls go out through the page proxy, and the replies are plain objects that hold the
 * status and any bytes or text.
 */
import type { ClipRequest, TtsRequest } from '../../shared/backend/protocol/speech.ts'
import { EDGE_PROXY_IPC, type VoiceClipResult } from '../../shared/ipc/backend.ts'
import { asObject, textOr } from '../../shared/util/json.ts'
import { discard, type EdgeClientDeps } from './call-frame.ts'
import type { HandleChannel, PageProxy } from './page-channel.ts'

/** The one voice slot, which push-to-talk, the live voice line and playback share. Each grant has a new number. */
export interface VoiceSlot {
  currentVoiceSlot(): { owner: string; slotGenId: number }
  acquireVoiceSlot(owner: 'tts_playback', askId: null): { granted: boolean; slotGenId: number }
  releaseVoiceSlot(slotGenId: number): void
  /**
   * False once the slot has moved on from this number, which is how a caller finds out after a
   * wait that it lost the slot.
   */
  isVoiceSlotChunkValid(slotGenId: number): boolean
}

export interface SpeechProxyDeps extends EdgeClientDeps {
  voiceSlot: VoiceSlot
  /** The languages of the user's system, the most preferred first, such as "de-CH". */
  languages(): string[]
}

const TTS_TIMEOUT_MS = 30_000
const STT_TIMEOUT_MS = 20_000
const STT_TOKEN_TIMEOUT_MS = 10_000
const WARM_TIMEOUT_MS = 5000
const VOICE_CLIP_TIMEOUT_MS = 20_000
const DEFAULT_STYLE = 'chill'
const STT_LANG = 'en'
const MAX_VOCABULARY = 50
/** Other characters are not allowed in a header. */
const PRINTABLE_ASCII = /^[ -~]+$/

/**
 * The lookahead rejects longer language codes: "en" and "en-GB" match, "enm" does not.
 */
const isEnglish = (language: string) => /^en(?![a-z])/i.test(language)

/**
 * Builds the headers of a transcription call. With the languages ["en-US", "de-CH"] the locale is
 * "de-CH", with ["en-GB"] it is "en-GB", and an empty list leaves the locale header out.
 */
function sttHeaders({ mime, vocabulary, withOptional }: Record<string, unknown>, languages: string[]) {
  // Many people have an English system and speak their own language. The service fixes English only for the others.
  const locale = languages.find((language) => !isEnglish(language)) ?? languages[0]
  const words: unknown[] = Array.isArray(vocabulary) ? vocabulary : []
  // A word that is not text becomes empty and fails the pattern, which needs at least one
  // character. The cut comes after the filter, so dropped words do not use up the 50 places.
  const terms = words
    .map((word) => (typeof word === 'string' ? word.trim() : ''))
    .filter((word) => PRINTABLE_ASCII.test(word))
    .slice(0, MAX_VOCABULARY)
  // Only an explicit `withOptional: false` leaves out the language and locale headers. The
  // vocabulary header does not depend on it.
  return {
    'Content-Type': 'application/octet-stream',
    'x-jarn-audio-mime': textOr(mime, '') || 'audio/webm',
    ...(terms.length > 0 && { 'x-jarn-stt-vocab': JSON.stringify(terms) }),
    ...(withOptional !== false && {
      'x-jarn-stt-lang': STT_LANG,
      ...(locale && { 'x-jarn-stt-locale': locale }),
    }),
  }
}

/**
 * Without an argument every field is empty, which gives `noClip` the same shape as a real reply.
 */
const clipHeaders = (headers = new Headers()): VoiceClipResult['headers'] => ({
  ttsModel: headers.get('x-jarn-tts-model') ?? '',
  ttsVoice: headers.get('x-jarn-tts-voice') ?? '',
  ttsStyle: headers.get('x-jarn-tts-style') ?? '',
  serverTiming: headers.get('server-timing') ?? '',
})

/** Speech for pages: synthesised, recorded and played. */
export function registerSpeechProxy(
  handle: HandleChannel,
  { serve, send, sendJson, addressOf }: PageProxy,
  { voiceSlot, languages, getAccessToken, fetchImpl }: SpeechProxyDeps,
): void {
  const slotTaken = { ok: false, status: 409 }

  // The slot is taken or borrowed before the request and checked again after the response and
  // after its body, because another owner can take it during either wait. A lost slot is reported
  // as 409.
  serve(EDGE_PROXY_IPC.tts, { ok: false, status: 0 }, async (request) => {
    const { text, style, expressive, previousText, nextText } = request
    if (typeof text !== 'string' || !text) return { ok: false, status: 400 }
    const slot = voiceSlot.currentVoiceSlot()
    // Checked before any attempt to acquire, so that a page's sound does not compete with a user
    // who is speaking.
    if (slot.owner === 'ptt_mic') return slotTaken
    // The page may have taken the slot before it asked for the sound.
    const own = slot.owner !== 'tts_playback'
    // A slot already held for playback is used under its present number. Acquiring it again would
    // issue a new number and make the one that its holder has stale.
    const { granted, slotGenId } = own
      ? voiceSlot.acquireVoiceSlot('tts_playback', null)
      : { granted: true, slotGenId: slot.slotGenId }
    if (!granted) return slotTaken
    // Stays false on every early return and on a throw, so the `finally` below covers all these
    // endings.
    let playable = false
    try {
      const response = await sendJson('tts', TTS_TIMEOUT_MS, {
        text,
        style: textOr(style, '') || DEFAULT_STYLE,
        expressive: expressive === true,
        previous_text: textOr(previousText, '') || undefined,
        next_text: textOr(nextText, '') || undefined,
      } satisfies TtsRequest)
      const { ok, status } = response
      // The user may start speaking during either wait.
      const held = voiceSlot.isVoiceSlotChunkValid(slotGenId)
      // A lost slot outranks the service's own status: a 500 is reported as 500 while the slot is
      // held, and as 409 after it is lost. The unread body is discarded in both cases.
      if (!held || !ok) {
        discard(response)
        return held ? { ok, status } : slotTaken
      }
      const audio = new Uint8Array(await response.arrayBuffer())
      playable = voiceSlot.isVoiceSlotChunkValid(slotGenId)
      return playable ? { ok, status, audio } : slotTaken
    } finally {
      // After playable audio the slot stays taken for the playback. A borrowed slot is not
      // released here either, since this call did not acquire it.
      if (own && !playable) voiceSlot.releaseVoiceSlot(slotGenId)
    }
  })
  // Returns the grant, whose `slotGenId` is the number that the end channel below takes.
  handle(EDGE_PROXY_IPC.ttsPlayStart, () => voiceSlot.acquireVoiceSlot('tts_playback', null))
  handle(EDGE_PROXY_IPC.ttsPlayEnd, (_event, slotGenId) => {
    if (typeof slotGenId === 'number') voiceSlot.releaseVoiceSlot(slotGenId)
  })

  // `noResponse` is set only here. A reply built from a real response lacks it, whatever its
  // status.
  const noTranscript = { ok: false, status: 0, bodyText: '', noResponse: true }
  serve(EDGE_PROXY_IPC.stt, noTranscript, async (request) => {
    const { audio } = request
    // The recording goes out as raw bytes, hence `send` and not `sendJson`. Audio that is not a
    // Uint8Array becomes an empty body.
    const response = await send('stt', STT_TIMEOUT_MS, {
      headers: sttHeaders(request, languages()),
      body: audio instanceof Uint8Array ? (audio as Uint8Array<ArrayBuffer>) : new Uint8Array(),
    })
    // If the body cannot be read, the status is still reported, with an empty text.
    const bodyText = await response.text().catch(() => '')
    return { ok: response.ok, status: response.status, bodyText }
  })
  serve(EDGE_PROXY_IPC.sttToken, { token: '' }, async () => {
    const response = await sendJson('stt-token', STT_TOKEN_TIMEOUT_MS, {})
    const { token } = asObject(await response.json()) ?? {}
    // A token beside a failing status is dropped, so the page gets either a usable string or an
    // empty one.
    return { token: response.ok && typeof token === 'string' ? token : '' }
  })
  serve(EDGE_PROXY_IPC.warmStt, false, async () => {
    const signal = AbortSignal.timeout(WARM_TIMEOUT_MS)
    // Any response counts as warmed, even an error status, because only a rejected fetch keeps the
    // next line from running. No headers are added here.
    await (fetchImpl ?? fetch)(addressOf('stt'), { method: 'HEAD', signal })
    return true
  })

  const noClip: VoiceClipResult = { ok: false, status: 0, contentType: '', headers: clipHeaders() }
  serve(EDGE_PROXY_IPC.voiceClip, noClip, async ({ warm, text, voiceStyle, format }) => {
    // A session that cannot be read counts as signed out here, and the page gets 401 without a
    // request being made.
    if (!(await getAccessToken().catch(() => null))) return { ...noClip, status: 401 }
    const clip: ClipRequest = warm
      ? { warm: true }
      : {
          text: textOr(text, ''),
          voiceStyle: textOr(voiceStyle, '') || DEFAULT_STYLE,
          format: textOr(format, '') || undefined,
        }
    const response = await sendJson('desktop-voice-clip', VOICE_CLIP_TIMEOUT_MS, clip)
    const { ok, status } = response
    const headers = clipHeaders(response.headers)
    const contentType = response.headers.get('content-type') ?? ''
    // A warm call carries no sound, so its body is discarded even on success. The content type is
    // kept only when the status is ok.
    if (!ok || warm) {
      discard(response)
      return { ok, status, contentType: ok ? contentType : '', headers }
    }
    const data = new Uint8Array(await response.arrayBuffer())
    return { ok, status, contentType: contentType || 'audio/mpeg', data, headers }
  })
}
