import './ipc.ts'

export type AudioTransport = 'builtin' | 'usb' | 'bluetooth' | 'virtual' | 'other'

/** What the system knows about the audio devices and a page cannot learn. Empty except on macOS. */
export interface AudioInputFacts {
  /** By the name of each input device. */
  transports: Record<string, AudioTransport>
  /** Null when unknown. */
  lidClosed: boolean | null
  defaultOutputTransport: AudioTransport | null
}

export interface OutputState {
  muted: boolean
  /** From 0 to 1, or -1 when it cannot be read. */
  volume: number
}

/** Whether the assistant should stay quiet because of a call or a shared screen. */
export interface QuietState {
  quiet: boolean
  reasons: string[]
}

declare module './ipc.ts' {
  interface VoiceOps {
    'jarn:audio:inputFacts': (options?: { fresh?: boolean }) => AudioInputFacts
    'jarn:audio:outputState': () => OutputState
    'jarn:voice:vocabulary': (terms: string[]) => void
    'jarn:media:pauseForVoice': () => void
    'jarn:media:holdForAnswer': () => void
    'jarn:media:resumeAfterVoice': (immediate?: boolean) => void
  }
  interface SettingsOps {
    'jarn:busy:quiet': () => QuietState
  }
}
