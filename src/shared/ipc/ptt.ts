import type { PttHealth } from '../voice/ptt-notice.ts'
import type { PttTrigger } from '../voice/ptt-trigger.ts'

/** A press that ends sooner is a tap. The helper records from the press, so a hold loses no sound by the wait. */
export const TAP_DEFER_MS = 180

export type PttMode = 'act' | 'guide'
export type PttSource = 'hotkey' | 'pill'

export interface PillToggleResult {
  holding: boolean
  holdGenId: number
  source: PttSource | null
}

/** Audio that the native helper captured during a hold. */
export interface HelperMicChunk {
  /** The time of the last sample, in epoch ms like the time of "ptt:keydown". */
  endAt: number
  /** Full scale is 1. */
  rms: number
  /** Mono 16-bit little-endian PCM at 24000 Hz. */
  b64: string
}

export interface HelperMicControl {
  /** "on" or "off". Any other state, such as "failed", means that the page must open its own device. */
  state: string
  reason?: string
}

/** The trigger's keys that are down. `key` is reported only for a Windows trigger other than Ctrl. */
export interface PttMods {
  fn: boolean
  ctrl: boolean
  key?: boolean
}

/** What a scout saw of a candidate trigger: that it is down or up, or that it was held and released. */
export type PttScoutEvent = { trigger: PttTrigger; lit: boolean } | { trigger: PttTrigger; held: true }

export interface KnockState {
  enabled: boolean
  /** Whether the machine has a motion sensor that the helper can read. */
  available: boolean
}

export const KNOCK_IPC = {
  state: 'jarn:knock:state',
  setEnabled: 'jarn:knock:setEnabled',
  talk: 'jarn:knock:talk',
} as const

declare module './ipc.ts' {
  interface PttOps {
    'jarn:ptt:pillToggle': (mode?: PttMode) => PillToggleResult
    'jarn:ptt:health': () => PttHealth
    /** `trigger` is the one in force afterwards. */
    'jarn:shortcut:set': (trigger: string) => { ok: boolean; trigger: PttTrigger }
  }
  interface PttEvents {
    /** The time of the physical press in epoch ms. Always sent just before "ptt:down". */
    'ptt:keydown': (at: number) => void
    'ptt:down': (mode: PttMode) => void
    'ptt:up': () => void
    'ptt:cancel': () => void
    /** The pointer started or stopped drawing a mark during the hold. */
    'ptt:drawing': (on: boolean) => void
    /** "on" and the first chunks can arrive before "ptt:down", and for a tap that never becomes a hold. */
    'ptt:mic': (control: HelperMicControl) => void
    'ptt:mic-chunk': (chunk: HelperMicChunk) => void
    /** A key of the trigger went down, so a hold may follow. */
    'ptt:modwarm': () => void
    'ptt:health': (health: PttHealth) => void
  }
  interface OnboardingOps {
    /** While on, presses go to the calling page and open no turn. */
    'jarn:onboarding:pttCapture': (on: boolean) => void
    'jarn:onboarding:pttScouts': (on: boolean) => void
  }
  interface OnboardingEvents {
    'onboarding:pttMods': (mods: PttMods) => void
    'onboarding:pttTap': () => void
    'onboarding:pttScout': (event: PttScoutEvent) => void
  }
  interface IslandEvents {
    'island:pttSound': (mode: PttMode) => void
  }
  interface VoiceOps {
    [KNOCK_IPC.state]: () => KnockState
    [KNOCK_IPC.setEnabled]: (on: boolean) => KnockState
  }
  interface VoiceEvents {
    [KNOCK_IPC.talk]: (peakMg: number) => void
  }
}
