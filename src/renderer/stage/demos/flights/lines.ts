/**
 * Text of the flights demo's lines, by script id.
 */
export const FLIGHT_LINES = {
  'es1-ask': 'I can compare things for you. Hold {talk}, and say this:',
  'es2-done': "Here's how they compare. I book only when you say so.",
} as const
