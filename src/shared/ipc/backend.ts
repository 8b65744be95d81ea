/** Calls of the backend's router and answer functions: plain channels, one call each. */
export const ROUTE_CALL_CHANNEL = 'jarn:route:call'
export const ROUTE_WARM_CHANNEL = 'jarn:route:warm'
export const ROUTE_ABORT_CHANNEL = 'jarn:route:abort'
export const ANSWER_CALL_CHANNEL = 'jarn:answer:call'
export const ANSWER_ABORT_CHANNEL = 'jarn:answer:abort'

/** The other backend functions that pages use; plain channels too. */
export const EDGE_PROXY_IPC = {
  tts: 'jarn:edge:tts',
  ttsPlayStart: 'jarn:edge:ttsPlayStart',
  ttsPlayEnd: 'jarn:edge:ttsPlayEnd',
  stt: 'jarn:edge:stt',
  sttToken: 'jarn:edge:sttToken',
  warmStt: 'jarn:edge:warmStt',
  voiceClip: 'jarn:edge:voiceClip',
  vibeMemory: 'jarn:edge:vibeMemory',
  axGround: 'jarn:edge:axGround',
  guide: 'jarn:edge:guide',
  guideAbort: 'jarn:edge:guideAbort',
} as const

/** The tiers of models among which the user chooses. */
export const VALID_TIERS = ['fast', 'balanced', 'best'] as const
export type ModelTier = (typeof VALID_TIERS)[number]
export const asModelTier = (value: unknown) => VALID_TIERS.find((known) => known === value)

// Capabilities that a computer turn can request. The function may honour or ignore each.
/** The function may clear older tool results itself. */
export const CAP_SERVER_CLEARS = 'serverClears1'
/** The second format of the list of accessibility elements. */
export const CAP_AX_V2 = 'ax2'
export const CAP_FINISH_CHECK = 'finishCheck1'
export const CAP_AX_CHAIN = 'axChain1'
export const CAP_FIND_COMMAND = 'findCommand1'
/** Screenshots are uploaded once and then sent by reference. */
export const CAP_FRAME_REFS = 'frameRefs1'
export const CAP_STAGE_TIMINGS = 'stageTimings1'
/** An application that isn't running is launched. */
export const CAP_LAUNCH_ANY = 'launchAny1'
/** The application asks once for confirmation of a deletion that the ask requests. */
export const CAP_CONFIRM_DESTRUCTIVE = 'confirmDestructive1'
/** The list of accessibility elements includes each row's state. */
export const CAP_AX_ROW_STATE = 'axRowState1'
/** The newer schemas of the tools. */
export const CAP_V1_TOOLS = 'v1Tools1'
/** Actions in the pages of a browser. */
export const CAP_BROWSER_BRIDGE = 'browserBridge1'

export interface EdgeCallRequest {
  body: Record<string, unknown>
  /** Identifies the call for an abort; at most 64 characters. */
  requestId?: string
  /** The user's model tier; empty when none. */
  model?: string
}

export interface EdgeBridgeResult {
  ok: boolean
  /** 0 when no answer came. */
  status: number
  body: Record<string, unknown> | null
  /** Why no usable answer came: "timeout", "aborted" or another word. */
  error?: string
  /** A captive portal's login page answered in the backend's place. */
  captivePortal?: boolean
  /** How long the backend asks to wait before the next call. */
  retryAfterMs?: number
}

export interface SpeechRequest {
  text: string
  style?: string
  expressive?: boolean
  /** The lines around this one. */
  previousText?: string
  nextText?: string
}

export interface SttRequest {
  audio: Uint8Array
  mime?: string
  vocabulary?: string[]
  /** False leaves out the language and locale headers. */
  withOptional?: boolean
}

export interface SttResult {
  ok: boolean
  status: number
  bodyText: string
  /** No answer came at all. */
  noResponse?: boolean
}

export type VoiceClipRequest = { warm: true } | { text: string; voiceStyle?: string; format?: string }

export interface VoiceClipResult {
  ok: boolean
  status: number
  contentType: string
  data?: Uint8Array
  headers: { ttsModel: string; ttsVoice: string; ttsStyle: string; serverTiming: string }
}

export interface AxGroundRequest {
  ask: string
  candidates: { index: number; label: string; role: string }[]
  model?: string
}

/** A backend function's answer, whatever its status; 0 when none came. */
export interface EdgeProxyResult {
  ok: boolean
  status: number
  body: unknown
}

interface GuideResult extends EdgeProxyResult {
  error?: 'not-configured' | 'aborted' | 'network'
}

declare module './ipc.ts' {
  interface PlainChannels {
    [ROUTE_CALL_CHANNEL]: (request: EdgeCallRequest) => EdgeBridgeResult
    [ROUTE_WARM_CHANNEL]: () => boolean
    [ROUTE_ABORT_CHANNEL]: (requestId: string) => boolean
    [ANSWER_CALL_CHANNEL]: (request: EdgeCallRequest) => EdgeBridgeResult
    [ANSWER_ABORT_CHANNEL]: (requestId: string) => boolean
    [EDGE_PROXY_IPC.tts]: (request: SpeechRequest) => { ok: boolean; status: number; audio?: Uint8Array }
    [EDGE_PROXY_IPC.ttsPlayStart]: () => { granted: boolean; slotGenId: number }
    [EDGE_PROXY_IPC.ttsPlayEnd]: (slotGenId: number) => void
    [EDGE_PROXY_IPC.stt]: (request: SttRequest) => SttResult
    [EDGE_PROXY_IPC.sttToken]: () => { token: string }
    [EDGE_PROXY_IPC.warmStt]: () => boolean
    [EDGE_PROXY_IPC.voiceClip]: (request: VoiceClipRequest) => VoiceClipResult
    [EDGE_PROXY_IPC.vibeMemory]: (request: { route: string; body?: unknown }) => EdgeProxyResult
    [EDGE_PROXY_IPC.axGround]: (request: AxGroundRequest) => EdgeProxyResult
    [EDGE_PROXY_IPC.guide]: (request: { requestId?: string; body?: unknown }) => GuideResult
    [EDGE_PROXY_IPC.guideAbort]: (requestId: string) => boolean
  }
}
