const fitsNoAsk: (ask: string) => unknown = () => false

/** Classifies an ask by its words. */
export const askReading = {
  arithmeticAsk: fitsNoAsk,
  isClockAsk: fitsNoAsk,
  isPlayMusicAsk: fitsNoAsk,
  mediaTransportIntent: fitsNoAsk,
  wantsExplanation: fitsNoAsk,
  isCloseShapedAsk: fitsNoAsk,
  LOCAL_OPEN_RE: /(?!)/,
}
