/** What the practice recogniser expects to hear. Tests add their own with `addPhrases`. */
export const PRACTICE_PHRASES = [
  'open the calculator',
  'open notes',
  'open chat',
  'open the browser',
  'open the terminal',
  'send hello in chat',
  'what time is it',
  'what is on my screen',
  'what is two plus two',
  'what is the capital of France',
  'set a timer for two seconds',
  'pause the music',
  'yes',
  'no',
  'stop',
  'thank you',
]
