import './ipc.ts'

declare module './ipc.ts' {
  interface VoiceEvents {
    'realtime:end': () => void
    /** The user is likely to speak soon, so the voice line may connect now. */
    'realtime:prewarm': () => void
    /** The audio service process ended, which closed every open stream. */
    'audio:serviceGone': () => void
  }
}
