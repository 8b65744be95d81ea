/*
 * Assembles the request body for a short-lived client secret of a realtime voice session. It
 * brings together the spoken persona, the callable tools and the transcription hints, and turns
 * the user's settings into audio options. It only builds the object; sending it is left to the
 * caller.
 */
import type { VoiceStyle } from '../../ipc/settings.ts'
import { realtimeInstructionsFor } from './persona.ts'
import { LINE_TOOLS } from './tools.ts'
import { realtimeTranscriptionKeywords, realtimeTranscriptionPrompt } from './transcription.ts'

export const CLIENT_SECRETS_PATH = '/v1/realtime/client_secrets'
export const DEFAULT_REALTIME_MODEL = 'gpt-realtime-1.5'
const TRANSCRIPTION_MODEL = 'gpt-transcribe'
const DEFAULT_VOICE = 'cedar'

/**
 * An absent or empty `voice` falls back to the default one. Only a `micKind` of "builtin" selects
 * far-field noise reduction; any other value, or none, counts as a microphone close to the mouth.
 */
export interface LineSettings {
  model: string
  voice?: string
  platform: string
  voiceStyle: VoiceStyle
  pttMode: boolean
  vocabulary: readonly string[]
  micKind?: string
}

/** Returns the body with which the voice service is asked for a client secret. It fixes the whole session. */
export function clientSecretRequest(settings: LineSettings) {
  const { model, voice, platform, voiceStyle, pttMode, vocabulary, micKind } = settings
  // The secret expires 600 seconds, or ten minutes, after it was created.
  return {
    expires_after: { anchor: 'created_at', seconds: 600 },
    session: {
      type: 'realtime',
      model,
      instructions: realtimeInstructionsFor(platform, voiceStyle),
      tools: LINE_TOOLS,
      max_output_tokens: 1200,
      truncation: {
        type: 'retention_ratio',
        retention_ratio: 0.8,
        token_limits: { post_instructions: 8000 },
      },
      audio: {
        input: {
          transcription: {
            model: TRANSCRIPTION_MODEL,
            keywords: realtimeTranscriptionKeywords(vocabulary),
            prompt: realtimeTranscriptionPrompt(vocabulary, platform),
          },
          // A push-to-talk line commits each turn itself.
          turn_detection: pttMode ? null : { type: 'semantic_vad' },
          noise_reduction: { type: micKind === 'builtin' ? 'far_field' : 'near_field' },
        },
        output: { voice: voice || DEFAULT_VOICE },
      },
    },
  }
}
