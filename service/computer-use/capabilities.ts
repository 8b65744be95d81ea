/*
 * Tells a caller which of its announced capabilities are honoured, and how large a request body
 * may be.
 */
import type { FunctionCaps, HonouredCapability } from '../../src/shared/backend/protocol/computer-turn.ts'
import { MEGABYTE } from '../http/endpoint.ts'

export const MAX_BODY_BYTES = 25 * MEGABYTE
const HONOURED: HonouredCapability[] = ['frameRefs1', 'stageTimings1']

/** Only what the caller announced is honoured. */
export function capsFor(announced: string[]): FunctionCaps {
  // Filtering the own list keeps its order and drops unknown or repeated names: "other",
  // "stageTimings1", "stageTimings1" gives just "stageTimings1".
  const honoured = HONOURED.filter((name) => announced.includes(name))
  return {
    serverClears: false,
    axV2: false,
    frameRefs: honoured.includes('frameRefs1'),
    stageTimings: honoured.includes('stageTimings1'),
    honoured,
    limits: { maxBodyBytes: MAX_BODY_BYTES },
  }
}
