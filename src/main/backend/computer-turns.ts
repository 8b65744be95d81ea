import type {
  FrameReference,
  FrameRefusal,
  FrameRequest,
  ModeRequest,
  StageTimings,
  TurnMessage,
  TurnRequest,
} from '../../shared/backend/protocol/computer-turn.ts'
import { CAP_FRAME_REFS } from '../../shared/ipc/backend.ts'
import { validTraceId } from '../../shared/trace-catalog/span.ts'
import { clamp } from '../../shared/util/clamp.ts'
import { type JsonObject, numberOr } from '../../shared/util/json.ts'
import { untilAborted } from '../../shared/util/until-aborted.ts'
import { edgeEndpoint } from '../config/function-address.ts'
import { type EdgeClientDeps, fetchAuthed } from './call-frame.ts'
import { limitCall } from './call-limit.ts'
import {
  type AppliedEdit,
  type EdgeCaps,
  hasEdgeCaps,
  LOOP_CAPS,
  noEdgeCaps,
  PASSED_CAPS,
  parseAppliedEdits,
  parseEdgeCaps,
  parseStageTimings,
  TURN_CAPS,
} from './computer-caps.ts'
import { createFrameStore, type FrameStore, type StoredFrame } from './frame-store.ts'
import { modelTierHeaders } from './model-tier.ts'
import { ReplyTooLarge, readJsonObject } from './reply-text.ts'
import { type FrameSendCounts, inflateFrames } from './turn-frames.ts'
import { readTurnStream, type TurnObservers } from './turn-stream.ts'

export interface ComputerTurnRequest {
  messages: TurnMessage[]
  /** The requested capabilities, by their `CAP_…` names. */
  caps?: string[]
  askId?: string
  /** False for the older tools. */
  v1Tools?: boolean
  [field: string]: unknown
}

interface ComputerTurnOptions {
  signal?: AbortSignal
  timeoutMs?: number
  headers?: { model?: string; claudeModel?: string; askId?: string }
}

/** The function's answer and the outcome of the call. */
interface ComputerTurnReply {
  success: boolean
  /** The status of a refusal; 0 when there was no response. */
  status?: number
  /** The function's refusal code, "reply_too_large" or "network". */
  kind?: string
  message?: string
  /** Only the user can end the refusal, and the message tells them how. */
  lasting?: boolean
  retryAfterMs?: number
  content?: unknown
  /** In characters. */
  requestBytes?: number
  edgeCaps: EdgeCaps
  timings: StageTimings | null
  appliedEdits: AppliedEdit[]
  frames: FrameSendCounts
  timedOut?: boolean
  aborted?: boolean
  /** The stream broke off; `content` holds what arrived. */
  streamFailed?: boolean
  [field: string]: unknown
}

interface ComputerModeReply {
  /** 0 when no answer came. */
  status: number
  body: JsonObject
  error?: 'reply_too_large' | 'timeout' | 'aborted' | 'network'
}

const TURN_TIMEOUT_MS = 90_000
const PLAN_TIMEOUT_MS = 60_000
const MAX_TIMEOUT_MS = 5 * 60_000
const UPLOAD_TIMEOUT_MS = 30_000
/** Sending the picture itself would take as long as its upload, and again in every later turn. */
const FRAME_UPLOAD_WAIT_MS = 5000
const FRAME_REFS_COOLDOWN_MS = 10 * 60_000
const DEFAULT_MAX_BODY_BYTES = 8_000_000
const BODY_HEADROOM_BYTES = 500_000
const MIN_PICTURE_BUDGET = 1_000_000
const MAX_REPLY_BYTES = 8_000_000
const MAX_FRAME_REPLY_BYTES = 20_000
const MAX_RELEASED_REFS = 64
/** Refusals of turns with references that the function doesn't have. */
const FRAME_ERROR_KINDS: string[] = ['frame_not_found' satisfies FrameRefusal]

const ASK_ID_HEADER = 'x-jarn-ask'
const MODEL_ID = /^[a-z0-9][a-z0-9.-]{0,79}$/

/** The function identifies its caller by the token, so these are removed. */
const IDENTITY_FIELDS = ['authUserId', 'auth_user_id', 'userId', 'user_id', 'distinct_id']
const LOCAL_FIELDS = ['config', 'fetchFn', 'onText', 'onBlock']

const omit = (body: JsonObject, names: string[]): JsonObject =>
  Object.fromEntries(Object.entries(body).filter(([name]) => !names.includes(name)))

function callHeaders({ model, claudeModel, askId }: ComputerTurnOptions['headers'] = {}, body: JsonObject) {
  const ask = askId || body.askId || body.ask_id
  return {
    'Content-Type': 'application/json',
    ...modelTierHeaders(model),
    ...(claudeModel && MODEL_ID.test(claudeModel) && { 'x-jarn-claude-model': claudeModel }),
    ...(validTraceId(ask) && { [ASK_ID_HEADER]: ask }),
  }
}

const limitTurn = ({ timeoutMs, signal }: ComputerTurnOptions, fallbackMs: number) =>
  limitCall(clamp(Math.round(numberOr(timeoutMs, fallbackMs)), 1, MAX_TIMEOUT_MS), signal)

/** Reads the function's answer, whole or streamed, or the relevant fields of a refusal. */
async function readAnswer(response: Response, observers: TurnObservers): Promise<JsonObject> {
  const { status, headers } = response
  if (status === 200 && headers.get('content-type')?.includes('text/event-stream'))
    return readTurnStream(response, MAX_REPLY_BYTES, observers)
  const body = (await readJsonObject(response, MAX_REPLY_BYTES)) ?? {}
  if (status === 200) return body
  const { kind, message, lasting, retryAfterMs } = body
  return {
    status,
    ...(typeof kind === 'string' && { kind }),
    ...(typeof message === 'string' && { message }),
    ...(lasting === true && { lasting }),
    ...(typeof retryAfterMs === 'number' && retryAfterMs > 0 && { retryAfterMs }),
  }
}

export interface ComputerTurnDeps extends EdgeClientDeps {
  /** Without one, every frame is sent as a stub. */
  frames?: FrameStore
  /** What to assume of the function before its first answer. */
  initialEdgeCaps?(): EdgeCaps | undefined
  frameUploadWaitMs?: number
}

export type ComputerTurnClient = NonNullable<ReturnType<typeof createComputerTurnClient>>

/** Creates the client of the computer-turn function, or returns null without a backend. Its calls never reject. */
export function createComputerTurnClient(deps: ComputerTurnDeps) {
  const { frames = createFrameStore(), frameUploadWaitMs = FRAME_UPLOAD_WAIT_MS, now = Date.now } = deps
  const endpoint = edgeEndpoint(deps.supabaseUrl, 'desktop-computer-turn')
  if (!endpoint || !deps.supabaseAnonKey) return null
  let learnedCaps: EdgeCaps | undefined
  let refsOffUntil = 0

  const edgeCaps = (): EdgeCaps => learnedCaps ?? deps.initialEdgeCaps?.() ?? noEdgeCaps()
  const refsOn = () => edgeCaps().frameRefs && now() >= refsOffUntil
  const pauseRefs = () => {
    refsOffUntil = now() + FRAME_REFS_COOLDOWN_MS
  }

  const post = (body: string, signal: AbortSignal, headers: Record<string, string>) =>
    fetchAuthed(deps, endpoint, { body, headers, signal })

  async function withoutIdentity(body: JsonObject): Promise<JsonObject> {
    const token = await deps.getAccessToken().catch(() => null)
    return omit(body, token ? [...IDENTITY_FIELDS, 'distinctId'] : IDENTITY_FIELDS)
  }

  async function postFrames(operation: FrameRequest['frames'], caller?: AbortSignal) {
    const { signal } = limitCall(UPLOAD_TIMEOUT_MS, caller)
    const body = JSON.stringify({ frames: operation, caps: [CAP_FRAME_REFS] } satisfies FrameRequest)
    const response = await post(body, signal, { 'Content-Type': 'application/json' })
    const reply = await readJsonObject(response, MAX_FRAME_REPLY_BYTES).catch(() => null)
    return { status: response.status, reply: reply ?? {} }
  }

  async function uploadFrame(
    { mediaType, base64 }: StoredFrame,
    caller?: AbortSignal,
  ): Promise<FrameReference | undefined> {
    const { status, reply } = await postFrames({ op: 'upload', mediaType, data: base64 }, caller)
    if (status === 403) pauseRefs()
    const { success, ref, expiresAt } = reply
    if (status !== 200 || success !== true || typeof ref !== 'string' || typeof expiresAt !== 'number')
      return undefined
    return { ref, expiresAt }
  }

  async function runTurn(
    request: ComputerTurnRequest,
    options: ComputerTurnOptions & TurnObservers,
    accept?: string,
  ): Promise<ComputerTurnReply> {
    const limit = limitTurn(options, TURN_TIMEOUT_MS)
    const ending = () => {
      const by = limit.endedBy()
      return by && { [by === 'timeout' ? 'timedOut' : 'aborted']: true }
    }
    const headers = { ...callHeaders(options.headers, request), ...(accept && { Accept: accept }) }
    let sent: FrameSendCounts = { inline: 0, refs: 0, stubs: 0 }

    async function attempt(fields: JsonObject): Promise<ComputerTurnReply> {
      const maxBodyBytes = edgeCaps().maxBodyBytes ?? DEFAULT_MAX_BODY_BYTES
      const { messages, counts } = await inflateFrames(request.messages, {
        frames,
        refsOn,
        upload: (frame) => uploadFrame(frame, limit.signal),
        uploadWaitMs: frameUploadWaitMs,
        budget: Math.max(MIN_PICTURE_BUDGET, maxBodyBytes - BODY_HEADROOM_BYTES),
        signal: limit.signal,
      })
      sent = counts
      const isAsked = (name: string) => request.caps?.includes(name)
      const caps = [...LOOP_CAPS.filter(isAsked), ...TURN_CAPS, ...PASSED_CAPS.filter(isAsked)]
      const turn: TurnRequest = { ...fields, messages, v1Tools: request.v1Tools !== false, caps }
      const body = JSON.stringify(turn)
      const answer = await readAnswer(await post(body, limit.signal, headers), options)
      const success = answer.success === true
      if (hasEdgeCaps(answer)) learnedCaps = parseEdgeCaps(answer)
      else if (success) learnedCaps = noEdgeCaps()
      return {
        ...answer,
        success,
        requestBytes: body.length,
        edgeCaps: edgeCaps(),
        timings: parseStageTimings(answer),
        appliedEdits: parseAppliedEdits(answer),
        frames: counts,
        ...(!success && ending()),
      }
    }

    try {
      const fields = await untilAborted(withoutIdentity(omit(request, LOCAL_FIELDS)), limit.signal)
      const reply = await attempt(fields)
      if (reply.success || !reply.frames.refs || !FRAME_ERROR_KINDS.includes(reply.kind ?? '')) return reply
      frames.forgetReferences()
      pauseRefs()
      return await attempt(fields)
    } catch (error) {
      const cause =
        error instanceof ReplyTooLarge
          ? { kind: 'reply_too_large' }
          : { status: 0, ...(ending() ?? { kind: 'network' }) }
      return {
        success: false,
        edgeCaps: edgeCaps(),
        timings: null,
        appliedEdits: [],
        frames: sent,
        ...cause,
      }
    } finally {
      limit.release()
    }
  }

  async function runMode(
    mode: ModeRequest['mode'],
    body: JsonObject,
    options: ComputerTurnOptions = {},
  ): Promise<ComputerModeReply> {
    const limit = limitTurn(options, PLAN_TIMEOUT_MS)
    try {
      const fields = await untilAborted(withoutIdentity(body), limit.signal)
      const text = JSON.stringify({ ...fields, mode, stream: false } satisfies ModeRequest)
      const headers = { ...callHeaders(options.headers, body), Accept: 'application/json' }
      const response = await post(text, limit.signal, headers)
      return { status: response.status, body: (await readJsonObject(response, MAX_REPLY_BYTES)) ?? {} }
    } catch (error) {
      const cause = error instanceof ReplyTooLarge ? 'reply_too_large' : (limit.endedBy() ?? 'network')
      return { status: 0, body: {}, error: cause }
    } finally {
      limit.release()
    }
  }

  return {
    /** Sends one turn. Frame blocks in its messages are sent in the best form that the function accepts. */
    turn: (request: ComputerTurnRequest, options: ComputerTurnOptions = {}) => runTurn(request, options),
    /** Sends one turn and streams the answer. */
    stream: (request: ComputerTurnRequest, options: ComputerTurnOptions & TurnObservers = {}) =>
      runTurn(request, options, 'text/event-stream'),
    plan: (body: JsonObject, options?: ComputerTurnOptions) => runMode('plan', body, options),
    verify: (body: JsonObject, options?: ComputerTurnOptions) => runMode('verify', body, options),
    generate: (body: JsonObject, options?: ComputerTurnOptions) => runMode('generate', body, options),
    edgeCaps,
    /** Uploads a new frame ahead of the turn that will name it. */
    prepareFrame(frameId: string): void {
      if (refsOn() && !frames.sentAs(frameId)) void frames.ensureReference(frameId, (f) => uploadFrame(f))
    },
    /** Releases uploaded frames at the backend. Returns how many it had. */
    async releaseFrames(refs: string[]): Promise<number> {
      const distinct = [...new Set(refs)].filter(Boolean).slice(0, MAX_RELEASED_REFS)
      if (distinct.length === 0) return 0
      const answer = await postFrames({ op: 'release', refs: distinct }).catch(() => null)
      const released = answer?.status === 200 ? answer.reply.released : 0
      return typeof released === 'number' ? released : 0
    },
  }
}
