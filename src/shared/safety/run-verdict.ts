export interface VerdictOptions {
  askId?: string
  stepId?: string
  mode?: 'shadow'
  /** The sequence that the judged screen must still have; -1 when it has changed. */
  currentObservationSeq(): number
}

/** Asks one battery of judges about the input. */
export type RunVerdict = (battery: unknown, input: unknown, options: VerdictOptions) => Promise<unknown>
