/**
 * Text of the chat demo's lines, by the ids that ChatGPTDemo passes on.
 */
export const CHAT_LINES = {
  'd1-ask': 'I can work in your other apps. Hold {talk}, and say this:',
  'd1-gmail': 'First I connect your mail.',
  'd1-write': "Now I write down what you want, so you don't have to.",
  'd1-done': "Done. You'll get a briefing every weekday morning.",
} as const
