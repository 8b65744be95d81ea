type AskTest = (ask: string) => unknown

const fitsNoAsk: AskTest = () => false

/**
 * What the pages' areas that aren't built yet answer: one honest neutral answer an operation. Whoever builds an
 * area deletes its lines here and imports the real thing where they were used.
 */
export const notYet = {
  /** What an ask's words tell of its kind. */
  askReading: {
    arithmeticAsk: fitsNoAsk,
    isClockAsk: fitsNoAsk,
    isPlayMusicAsk: fitsNoAsk,
    mediaTransportIntent: fitsNoAsk,
    wantsExplanation: fitsNoAsk,
    isCloseShapedAsk: fitsNoAsk,
    LOCAL_OPEN_RE: /(?!)/,
  },
}
