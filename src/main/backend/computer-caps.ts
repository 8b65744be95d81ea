/*
 * Lists the capabilities that a client can request from the computer-turn function and reads what
 * a reply says about them, about timings and about removed parts of the conversation. The lists
 * are split by when a turn requests the names, and CLIENT_CAPS joins them. The parsers take any
 * JSON object and leave out values of a wrong type or range, so a malformed reply costs only the
 * fields concerned.
 */
import type { StageTimings } from '../../shared/backend/protocol/computer-turn.ts'
import {
  CAP_AX_CHAIN,
  CAP_AX_ROW_STATE,
  CAP_AX_V2,
  CAP_BROWSER_BRIDGE,
  CAP_CONFIRM_DESTRUCTIVE,
  CAP_FIND_COMMAND,
  CAP_FINISH_CHECK,
  CAP_FRAME_REFS,
  CAP_LAUNCH_ANY,
  CAP_SERVER_CLEARS,
  CAP_STAGE_TIMINGS,
  CAP_V1_TOOLS,
} from '../../shared/ipc/backend.ts'
import { asObject, type JsonObject } from '../../shared/util/json.ts'

/** Capabilities that only some turns request. */
export const LOOP_CAPS: readonly string[] = [
  CAP_SERVER_CLEARS,
  CAP_AX_V2,
  CAP_FINISH_CHECK,
  CAP_AX_CHAIN,
  CAP_FIND_COMMAND,
]
/** Capabilities for tools that the caller supplies. */
export const PASSED_CAPS: readonly string[] = [CAP_V1_TOOLS, CAP_BROWSER_BRIDGE]
/** Capabilities that every turn requests. */
export const TURN_CAPS: readonly string[] = [
  CAP_FRAME_REFS,
  CAP_STAGE_TIMINGS,
  CAP_LAUNCH_ANY,
  CAP_CONFIRM_DESTRUCTIVE,
  CAP_AX_ROW_STATE,
]
/**
 * The request for the config sends the whole list, so its answer can cover features that a single
 * turn may leave out.
 */
export const CLIENT_CAPS = [...LOOP_CAPS, ...TURN_CAPS, ...PASSED_CAPS]

/** The requested capabilities that the computer-turn function honours. */
export interface EdgeCaps {
  honoured: string[]
  serverClears: boolean
  axV2: boolean
  frameRefs: boolean
  stageTimings: boolean
  /** The largest request that it accepts. */
  maxBodyBytes?: number
}

/** The features that the function confirms by a flag too, in the order in which they are listed. */
const FLAGS = [
  ['serverClears', CAP_SERVER_CLEARS],
  ['axV2', CAP_AX_V2],
  ['frameRefs', CAP_FRAME_REFS],
  ['stageTimings', CAP_STAGE_TIMINGS],
] as const
const BODY_LIMIT_RANGE = [100_000, 100_000_000] as const

/**
 * NaN fails both comparisons, and infinity fails too as long as the bounds are finite.
 */
export const isWithin = (value: unknown, [least, most]: readonly [number, number]): value is number =>
  typeof value === 'number' && value >= least && value <= most

/**
 * Builds a new object each time, because parseEdgeCaps writes to it and extends its list.
 */
export const noEdgeCaps = (): EdgeCaps => ({
  honoured: [],
  serverClears: false,
  axV2: false,
  frameRefs: false,
  stageTimings: false,
})

/**
 * Tells a reply that is silent about capabilities from one that honours none. parseEdgeCaps
 * returns the same for both.
 */
export const hasEdgeCaps = (reply: JsonObject) => asObject(reply.edgeCaps) !== null

export function parseEdgeCaps(reply: JsonObject): EdgeCaps {
  const caps = noEdgeCaps()
  const given = asObject(reply.edgeCaps)
  if (!given) return caps
  const listed: unknown[] = Array.isArray(given.honoured) ? given.honoured : []
  const names = listed.filter((name) => typeof name === 'string')
  for (const [flag, name] of FLAGS) {
    // If no names are listed, the flag decides alone. Otherwise frameRefs counts only when its
    // value is true and its name is listed as well.
    caps[flag] = given[flag] === true && (names.length === 0 || names.includes(name))
    if (caps[flag]) caps.honoured.push(name)
  }
  // This capability has no flag, so its name in the list is enough.
  if (names.includes(CAP_AX_ROW_STATE)) caps.honoured.push(CAP_AX_ROW_STATE)
  const maxBodyBytes = asObject(given.limits)?.maxBodyBytes
  // A limit out of range is ignored, not clamped: 99,999 leaves the field unset, while 150,000.7
  // becomes 150,000.
  if (isWithin(maxBodyBytes, BODY_LIMIT_RANGE)) caps.maxBodyBytes = Math.floor(maxBodyBytes)
  return caps
}

const FROM_ZERO = [0, Number.MAX_VALUE] as const

export function parseStageTimings(reply: JsonObject): StageTimings | null {
  const { frames, model } = asObject(reply.timings) ?? {}
  // One valid time alone is not enough, but zero is a valid time.
  if (!isWithin(frames, FROM_ZERO) || !isWithin(model, FROM_ZERO)) return null
  return { frames: Math.round(frames), model: Math.round(model) }
}

/** A part of the conversation that the function removed itself. */
export interface AppliedEdit {
  type: string
  clearedToolUses?: number
  clearedInputTokens?: number
}

const MAX_APPLIED_EDITS = 8
const MAX_EDIT_TYPE = 60

export function parseAppliedEdits({ appliedEdits }: JsonObject): AppliedEdit[] {
  if (!Array.isArray(appliedEdits)) return []
  // The cut comes before the checks, so a malformed entry uses up one of the eight places.
  return appliedEdits.slice(0, MAX_APPLIED_EDITS).flatMap((item) => {
    const { type, cleared_tool_uses: uses, cleared_input_tokens: tokens } = asObject(item) ?? {}
    if (typeof type !== 'string') return []
    const edit: AppliedEdit = { type: type.slice(0, MAX_EDIT_TYPE) }
    if (isWithin(uses, FROM_ZERO)) edit.clearedToolUses = Math.floor(uses)
    if (isWithin(tokens, FROM_ZERO)) edit.clearedInputTokens = Math.floor(tokens)
    return [edit]
  })
}
