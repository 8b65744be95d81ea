/** Lengths are in screen points. */
export const POINTING = {
  /** The least spacing of a thinned path. */
  decimateDip: 4,
  /** A shorter move counts as resting. */
  pauseDip: 3,
  /** Resting this long splits a stroke. */
  pauseMs: 300,
  minPathDip: 60,
  /** A stroke whose box has no side this long is stationary. */
  stationaryDip: 20,
  loopMinBox: 18,
  loopMinPath: 60,
  /** The share of its box that a loop must enclose. An ellipse encloses 0.79. */
  loopMinFill: 0.45,
  underlineMinWidth: 40,
  underlineMaxHeight: 48,
  /** Height over width. */
  underlineMaxAspect: 0.3,
  /** The least length of a pass, as a share of the underline's width. */
  underlineMinReturn: 0.5,
  /** How long a published mark is handed out. */
  ttlMs: 30_000,
  /** How long after the release an ask may claim the hold. It covers the transcription. */
  claimMs: 15_000,
}
