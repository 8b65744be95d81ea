/** Nothing is spoken. */
export const speech = {
  speak() {},
  speakLoopLine() {},
  voiceSpeaking: () => false,
  stopVoice() {},
  speechContractOn: () => false,
  taskNarrationEnabled: () => false,
  setTaskNarration() {},
  retireVoiceGoalOnStop() {},
}

/** There is no live line to talk on. */
export const liveLine = {
  tryDirectRealtimeChat: () => false,
  silenceForWorkspaceAsk() {},
  noteTypedAsk() {},

  micOpen: () => false,
  beginPttCapture: () => false,
  endPttCapture() {},
  cancelPttCapture() {},
  noteHoldOver() {},
  yieldToMicCapture() {},
  runTapGreeting() {},
}

/** Asks are taken as they were heard or typed. */
export const vocabulary = {
  correctTranscript: (text: string) => text,
  fixTypedTypos: (text: string) => text,
  learnVocabFrom() {},
  primeVoiceVocabulary() {},
  lastTranscriptGrounding: () => null,
  noteHeardTranscript() {},
  refreshTranscriptContext: async () => {},
  holdVocabulary: async () => [],
  applyTranscriptGrounding: (text: string) => ({ text }),
}
