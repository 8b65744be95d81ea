/** The processes, by the number under which a trace viewer shows them. */
export const TRACE_LANES = { renderer: 1, main: 2, native: 3 } as const
export type TraceLane = keyof typeof TRACE_LANES
export const TRACE_LANE_ORDER = Object.keys(TRACE_LANES) as TraceLane[]

/** The kinds of work within a lane, by their thread numbers. */
export const TRACE_LOOPS = {
  ask: 1,
  reflex: 2,
  perception: 3,
  decision: 4,
  deliberation: 5,
  action: 6,
  voice: 7,
} as const
export type TraceLoop = keyof typeof TRACE_LOOPS
export const TRACE_LOOP_ORDER = Object.keys(TRACE_LOOPS) as TraceLoop[]
