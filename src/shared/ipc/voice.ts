import './ipc.ts'

export const MIC_KINDS = ['builtin', 'wireless', 'external', 'unknown'] as const
/** The kind of microphone that a live line opened. The device's label never leaves the page. */
export type MicKind = (typeof MIC_KINDS)[number]

export interface MintOptions {
  /** True only for a push-to-talk line. Any other line takes the voice slot. */
  pttMode?: boolean
  /** Discards the spare secrets and mints a new one. */
  forceFresh?: boolean
}

export interface MintedSecret {
  value: string
  /** Milliseconds since the epoch; 0 when unknown. */
  expiresAt: number
  model: string
}

export interface MintFailure {
  /**
   * "voice_slot_busy", "network", "malformed_response", "missing_api_key", "request_failed MESSAGE" or
   * "STATUS TEXT". A backend without a voice service answers "503 no_voice".
   */
  error: string
  /** Set when only the user can end the failure. It tells them how. */
  message?: string
}

export type RealtimeClientSecret = MintedSecret | MintFailure

declare module './ipc.ts' {
  interface VoiceOps {
    'jarn:realtime:token': (options?: MintOptions) => RealtimeClientSecret
    'jarn:realtime:end': () => void
    'jarn:realtime:micKind': (kind: MicKind) => void
  }
  interface VoiceEvents {
    'realtime:end': () => void
    'realtime:reconnect': () => void
    'realtime:toggleMute': () => void
    /** The user has just picked another voice. */
    'realtime:voicePicked': () => void
    /** The user is likely to speak soon, so the voice line may connect now. */
    'realtime:prewarm': () => void
    /** The audio service process ended, which closed every open stream. */
    'audio:serviceGone': () => void
  }
}
