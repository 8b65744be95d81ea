const DEFAULT_OUTPUT_LATENCY_MS = 40

const positiveOrZero = (ms: number) => (Number.isFinite(ms) && ms > 0 ? ms : 0)

/** How much of the voice's audio had reached the user when it was cut off. */
export const computeSpokenTruncateMs = (playedMs: number, outputLatencyMs = DEFAULT_OUTPUT_LATENCY_MS) =>
  Math.max(0, Math.round(positiveOrZero(playedMs) - positiveOrZero(outputLatencyMs)))
