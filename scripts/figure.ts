export interface Figure {
  name: string
  value: number
  unit: string
  /** A baseline for the same work, measured in the same run. */
  against?: { name: string; value: number }
  limit: number
}
