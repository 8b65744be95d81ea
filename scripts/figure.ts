export interface Figure {
  name: string
  value: number
  unit: string
  /** The same work done plainly, in the same run. */
  against?: { name: string; value: number }
  limit: number
}
