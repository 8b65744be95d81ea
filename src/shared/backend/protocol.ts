// What the application and the service say to each other. A request is a schema, by which the service checks it,
// and a type of the same name, by which the compiler checks its sender. The application imports only types from
// here, and trusts no reply to be what its type says.
//
// Unless said otherwise a request is a JSON body, and its headers are "apikey" (the public key) and
// "authorization" ("Bearer " and the user's access token or, when nobody is signed in, the public key).
import { z } from 'zod'
import { USE_CASE_IDS } from './use-cases.ts'

const text = z.string().min(1)
const email = z.email('Unable to validate email address: invalid format')

// ---- Accounts: /auth/v1/…

/** "/token?grant_type=password" and "/signup" */
export const Credentials = z.object({ email, password: text })
export type Credentials = z.input<typeof Credentials>

/** "/token?grant_type=refresh_token": each token is accepted once. */
export const RefreshGrant = z.object({ refresh_token: text })
export type RefreshGrant = z.input<typeof RefreshGrant>

/** "/token?grant_type=pkce": the end of a sign-in with an outside provider. */
export const ProviderGrant = z.object({ auth_code: text, code_verifier: text })
export type ProviderGrant = z.input<typeof ProviderGrant>

/** "/oauth/token", as a form. A client that has no secret to prove names itself in `client_id`. */
export const OAuthGrant = z.discriminatedUnion('grant_type', [
  z.object({
    grant_type: z.literal('authorization_code'),
    code: z.string(),
    redirect_uri: z.string(),
    code_verifier: z.string(),
    client_id: z.string().optional(),
  }),
  z.object({
    grant_type: z.literal('refresh_token'),
    refresh_token: z.string(),
    client_id: z.string().optional(),
  }),
])
export type OAuthGrant = z.input<typeof OAuthGrant>

/** "/recover" */
export const RecoverRequest = z.object({ email })
export type RecoverRequest = z.input<typeof RecoverRequest>

/** "/resend" */
export const ResendRequest = z.object({ type: z.literal('signup'), email })
export type ResendRequest = z.input<typeof ResendRequest>

/** "/user" */
export interface AccountUser {
  id: string
  aud: 'authenticated'
  email: string
  created_at: string
  /** Absent while the address waits for its link. */
  email_confirmed_at?: string
  app_metadata: { provider: string }
  user_metadata: { full_name?: string; name?: string; given_name?: string }
}

/** "/token", "/oauth/token" and, when no confirmation is asked for, "/signup"; otherwise that gives the user. */
export interface TokenReply {
  access_token: string
  token_type: 'bearer'
  expires_in: number
  /** Seconds since the epoch. */
  expires_at: number
  refresh_token: string
  user: AccountUser
}

/** How the paths of "/auth/v1" refuse, but for "/oauth/…", which gives "error" and "error_description". */
export interface AuthRefusal {
  code: number
  error_code: string
  msg: string
}

/** How every other path refuses. */
export interface ServiceRefusal {
  success: false
  error: string
  /** The same word as `error`. */
  kind: string
  message: string
  retryAfterMs?: number
}

// ---- Tables: /rest/v1/…

/** "/jarn_user_skills" */
export const NewSkill = z.object({
  user_id: text,
  name: text.max(120),
  description: z.string().max(300),
  content: text.max(20_000),
  category: text.max(40).default('custom'),
  tags: z.array(z.string()).default([]),
  status: z.enum(['active', 'paused']).default('active'),
})
export const SkillChange = z.object({
  name: text.max(120).optional(),
  description: z.string().max(300).optional(),
  content: text.max(20_000).optional(),
  status: z.enum(['active', 'paused']).optional(),
})

export interface SkillRow extends z.output<typeof NewSkill> {
  id: string
  updated_at: string
}

/** "/users" */
export interface UserRow {
  auth_user_id: string
  email: string
  created_at: string
  desktop_first_used_at: string | null
}

// ---- Functions: /functions/v1/…

/**
 * A streamed answer. A caller that sends "accept: application/x-ndjson" gets the answer as lines of JSON:
 * pieces of its text while it is written, then the whole.
 */
export type StreamLine = { d: string } | { final: object; status: number }

const attribution = z.record(z.string(), z.string())
const consent = z.enum(['granted', 'denied'])
export type MarketingConsent = z.input<typeof consent>

/** "desktop-session-claim": the application takes over a sign-in that was made on the web site. */
export const ClaimRequest = z.object({ token: text, attribution: attribution.optional() })
export type ClaimRequest = z.input<typeof ClaimRequest>
export interface ClaimReply {
  access_token: string
  refresh_token: string
  /** Seconds since the epoch. */
  expires_at: number
  user: { id: string; email: string }
  marketing_consent: MarketingConsent
}

/** "desktop-install-attribution": which visit of the web site this install came from. */
export const InstallLookup = z.object({ action: z.literal('lookup') })
export type InstallLookup = z.input<typeof InstallLookup>
export interface InstallReply {
  ok: true
  /** The visit's id; absent when no visit fits. */
  aid?: string
  attribution?: Record<string, string>
  /** The visitor's id in the web site's analytics. */
  ph_did?: string
}

/** "desktop-signup-attribution": what led the signed-in account here. */
export const SignupAttribution = z.object({ attribution, source: text, aid: text.optional() })
export type SignupAttribution = z.input<typeof SignupAttribution>

/** "desktop-lifecycle" */
export const LifecycleRequest = z.object({
  event_name: z.enum(['desktop_first_launch', 'desktop_signup_completed']),
  event_id: text,
  client_id: text,
  occurred_at: z.iso.datetime(),
  app_version: text,
  user_id: text.optional(),
  flow_started_at: z.iso.datetime().optional(),
  flow_finished_at: z.iso.datetime().optional(),
  marketing_consent: consent,
  attribution_id: text.optional(),
})
export type LifecycleRequest = z.input<typeof LifecycleRequest>
/** What happened, without what is added when it is sent. */
export type LifecycleEvent = Omit<LifecycleRequest, 'marketing_consent' | 'attribution_id'>
export interface LifecycleReply {
  status: 'recorded'
  event_id: string
}

/** "extension-track-event" */
export const BackendEvent = z.object({
  eventName: text,
  authUserId: text.nullable(),
  distinct_id: text,
  properties: z.record(z.string(), z.unknown()),
})
export type BackendEvent = z.input<typeof BackendEvent>

/** "desktop-vibe-memory": kept for the account or, when nobody is signed in, for the device in `distinctId`. */
export const DeviceOwner = z.object({ distinctId: text })
export type DeviceOwner = z.input<typeof DeviceOwner>
export const SettingsPatch = z.object({
  character: text.nullable().optional(),
  use_case: z.enum(USE_CASE_IDS).nullable().optional(),
  voice_style: z.enum(['chill', 'energetic']).optional(),
  model_tier: text.optional(),
  autopilot: z.boolean().optional(),
  proactive_enabled: z.boolean().optional(),
  quiet_hours: z.boolean().optional(),
  screen_capture_enabled: z.boolean().optional(),
  ax_control_enabled: z.boolean().optional(),
})
export type SettingsPatch = z.input<typeof SettingsPatch>
export const ChoiceOperation = z.discriminatedUnion('op', [
  z.object({ op: z.literal('get_settings') }),
  z.object({ op: z.literal('set_settings'), patch: SettingsPatch }),
  z.object({ op: z.literal('prefs') }),
  z.object({
    op: z.literal('record'),
    intent: z.string().optional(),
    category: z.string().optional(),
    tool_key: z.string().optional(),
    url: z.string().optional(),
    ok: z.boolean().optional(),
  }),
])
export type ChoiceOperation = z.input<typeof ChoiceOperation>
/** "…/save_url" */
export const NewAddress = z.object({ label: text, url: text, project: z.string().optional() })
export type NewAddress = z.input<typeof NewAddress>
/** "…/set_goal" */
export const NewGoal = z.object({
  objective: text,
  steps: z.array(z.object({ text, done: z.boolean() })).optional(),
})
export type NewGoal = z.input<typeof NewGoal>
export interface SettingsReply {
  settings: SettingsPatch
}
export interface ToolsReply {
  tools: Record<string, { tool_key: string; url?: string }>
}
/** "…/urls" */
export interface SavedUrls {
  /** `project` is empty when there is none. */
  urls: (SavedUrl & { project: string })[]
  projects: { name: string; urls: SavedUrl[] }[]
}
interface SavedUrl {
  label: string
  url: string
}
/** "…/goal" */
export interface GoalReply {
  goal: UserGoal | null
}
export interface UserGoal {
  objective: string
  status: string
  steps: { text: string; done: boolean }[]
  /** From 0 to `total`. */
  done: number
  total: number
}

/** "desktop-intent", "desktop-answer" and "desktop-loop/loop"; what goes along with the ask is open. */
export const AskRequest = z.looseObject({ ask: text })
export type AskRequest = z.input<typeof AskRequest>
export interface IntentReply {
  success: true
  means: { service: string; surface: string; goal: string }
  read: { kind: string }
}
export interface AnswerReply {
  success: true
  title: string
  answer: string
  say: string
  sections: object[]
}
export interface LoopReply {
  plan: object
  model: string
  usage: { input: number; cache_read: number; cache_write: number; output: number }
}
/** "desktop-loop/learn" */
export interface LearnReply {
  facts: string[]
  rules: string[]
}

/** "desktop-computer-turn": features that a turn announces in `caps` and that the function can honour. */
export type HonouredCapability = 'frameRefs1' | 'stageTimings1'

export const ConfigRequest = z.object({ config: z.literal(true), caps: z.array(z.string()).default([]) })
export type ConfigRequest = z.input<typeof ConfigRequest>
const frameMediaType = z.enum(['image/jpeg', 'image/png', 'image/webp'])
export type FrameMediaType = z.input<typeof frameMediaType>
export const FrameRequest = z.object({
  frames: z.discriminatedUnion('op', [
    z.object({ op: z.literal('upload'), mediaType: frameMediaType, data: text }),
    z.object({ op: z.literal('release'), refs: z.array(text).max(64) }),
  ]),
  caps: z.array(z.string()).default([]),
})
export type FrameRequest = z.input<typeof FrameRequest>
export const ModeRequest = z.looseObject({ mode: z.enum(['plan', 'verify', 'generate']) })
export type ModeRequest = z.input<typeof ModeRequest>
export const TurnRequest = z.looseObject({
  messages: z.array(
    z.object({ role: z.enum(['user', 'assistant']), content: z.array(z.looseObject({ type: text })) }),
  ),
  caps: z.array(z.string()).default([]),
})
export type TurnRequest = z.input<typeof TurnRequest>

/** Its content is blocks in the model's format. */
export type TurnMessage = TurnRequest['messages'][number]

export interface FunctionCaps {
  serverClears: boolean
  axV2: boolean
  frameRefs: boolean
  stageTimings: boolean
  honoured: HonouredCapability[]
  limits: { maxBodyBytes: number }
}
/** Milliseconds spent in each stage of a turn. */
export interface StageTimings {
  frames: number
  model: number
}
/** In the body of a whole answer, and in the event "jarn_meta" of a streamed one. */
export interface TurnEnvelope {
  edgeCaps: FunctionCaps
  /** For a turn that announced "stageTimings1". */
  timings?: StageTimings
  appliedEdits: { type: string; cleared_tool_uses?: number; cleared_input_tokens?: number }[]
}
export interface TurnReply extends TurnEnvelope {
  success: true
  content: { type: string; [field: string]: unknown }[]
  stopReason: string
  model: string
  usage: { input_tokens: number; output_tokens: number }
}
/** How the backend wants computer use to run. */
export interface ServerComputerConfig {
  executor: 'claude' | null
  claude: { maxTurns?: number; maxCostUsd?: number; fallback?: 'off' }
}
export interface ConfigReply {
  computer: ServerComputerConfig
  edgeCaps: FunctionCaps
}
/** An uploaded copy that the backend keeps for a while. */
export interface FrameReference {
  ref: string
  /** Milliseconds since the epoch. */
  expiresAt: number
}
export interface FrameReply extends FrameReference {
  success: true
}
/** The `kind` of a turn refused because of a frame reference; sent again with the pictures inside, it works. */
export type FrameRefusal = 'frame_not_found'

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
export interface RealtimeReply {
  value: string
  /** Milliseconds since the epoch. */
  expiresAt: number
  model: string
}

/** "desktop-ax-ground": each `index` comes as the page gave it. */
export const GroundRequest = z.object({
  ask: text.max(500),
  candidates: z
    .array(z.object({ index: z.unknown(), label: z.string().max(200), role: z.string().max(40) }))
    .max(20),
})
export type GroundRequest = z.input<typeof GroundRequest>
export interface GroundReply {
  /** The candidate that the ask means, or null. */
  index: number | null
}
/** "extension-guide" */
export const GuideRequest = z.looseObject({ mode: text, ask: z.string() })

// ---- Telemetry

/** "/batch/", with the project key in its body and no other key. */
export const AnalyticsBatch = z.object({
  api_key: text,
  batch: z.array(
    z.looseObject({
      event: text,
      uuid: text,
      timestamp: z.iso.datetime(),
      properties: z.looseObject({ distinct_id: text }),
    }),
  ),
})
export type AnalyticsBatch = z.input<typeof AnalyticsBatch>

/** One that comes twice under the same `uuid` is counted once. */
export type AnalyticsEvent = AnalyticsBatch['batch'][number]

const logAttribute = z.object({ key: text, value: z.object({ stringValue: z.string() }) })
export type LogAttribute = z.input<typeof logAttribute>
const logRecord = z.object({
  timeUnixNano: text,
  observedTimeUnixNano: text,
  severityNumber: z.number(),
  severityText: text,
  body: z.object({ stringValue: z.string() }),
  attributes: z.array(logAttribute),
})
export type LogRecord = z.input<typeof logRecord>

/** "/i/v1/logs", with the project key as the bearer. */
export const LogBatch = z.object({
  resourceLogs: z.array(
    z.object({
      resource: z.object({ attributes: z.array(logAttribute) }),
      scopeLogs: z.array(z.object({ scope: z.object({ name: text }), logRecords: z.array(logRecord) })),
    }),
  ),
})
export type LogBatch = z.input<typeof LogBatch>

/** "/functions/v1/desktop-problem-report" */
export const ProblemReport = z.object({
  kind: z.literal('jarn-diag-bundle'),
  version: z.union([z.number(), text]),
  generatedAt: text,
  windowMinutes: z.number(),
  tier: z.union([z.literal(0), z.literal(1)]),
  app: z.object({
    version: z.string(),
    build: z.string(),
    os: z.string().optional(),
    displays: z.number().optional(),
    hasNotch: z.boolean().optional(),
  }),
  summary: z.unknown(),
  note: text.optional(),
  userSaidInstead: text.optional(),
  events: z.array(
    z.looseObject({
      e: text.refine((kind) => !['ask.outcome', 'ia.end', 'run.ledger'].includes(kind), 'event_kind'),
    }),
  ),
  authUserId: text.optional(),
  distinctId: text.optional(),
  deviceId: text.optional(),
})
export type ProblemReport = z.input<typeof ProblemReport>
export type AppFacts = ProblemReport['app']
export interface ReportReply {
  id: string
  expiresAt: string
}
/** With status 400, for a report that the service cannot read. */
export interface ReportRefusal {
  reason: string
  at: string
}
