/** There is no live line to talk on. */
export const liveLine = {
  tryDirectRealtimeChat: () => false,
  silenceForWorkspaceAsk() {},
  noteTypedAsk() {},

  isLive: () => false,
  micOpen: () => false,
  beginPttCapture: () => false,
  endPttCapture() {},
  cancelPttCapture() {},
  noteHoldOver() {},
  yieldToMicCapture() {},
  runTapGreeting() {},
}
