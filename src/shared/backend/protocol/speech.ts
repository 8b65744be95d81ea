/*
 * Holds the bodies and replies for turning text into sound and sound into text, and for opening a
 * realtime voice session. Speech requests are capped at 4000 characters, so longer text must be
 * split; `previous_text` and `next_text` have no cap. Requests are checked as schemas, while
 * replies are plain types that nothing here verifies at run time.
 */
import { z } from 'zod'
import type { MintedSecret } from '../../ipc/voice.ts'
import { text } from './common.ts'

/** "tts" */
export const TtsRequest = z.object({
  text: text.max(4000),
  style: text,
  expressive: z.boolean(),
  previous_text: z.string().optional(),
  next_text: z.string().optional(),
})
export type TtsRequest = z.input<typeof TtsRequest>
/** "desktop-voice-clip" */
export const ClipRequest = z.union([
  z.object({ warm: z.literal(true) }),
  z.object({ text: text.max(4000), voiceStyle: text, format: z.string().optional() }),
])
/**
 * The forms are tried in order, so a body with `warm: true` and a text parses as `{ warm: true }`
 * and loses the text.
 */
export type ClipRequest = z.input<typeof ClipRequest>
/** "stt": the body is the sound, its type in the header "x-jarn-audio-mime". */
export interface TranscriptReply {
  text: string
  language?: string
  languageProbability?: number
}
/** "stt-token" */
export interface SpeechTokenReply {
  token: string
}
/** "realtime-token" */
export const RealtimeRequest = z.object({
  distinctId: z.string().nullable(),
  authUserId: z.string().nullable(),
  surface: z.literal('desktop'),
  voiceStyle: z.enum(['chill', 'energetic']),
  platform: text,
  pttMode: z.boolean(),
  vocabulary: z.unknown().optional(),
  micKind: z.string().optional(),
  prewarm: z.literal(true).optional(),
})
export type RealtimeRequest = z.input<typeof RealtimeRequest>
/** Only a pre-warm can be skipped. */
export type RealtimeReply = MintedSecret | { skipped: string }
