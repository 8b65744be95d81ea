/** How setup ends: with the task of a chip, with the user's own words, or without a first ask. */
export interface SetupEndOptions {
  /** The id of a chip. */
  starter?: string
  /** What the user answered to the chip's question. */
  detail?: string
  said?: string
}
