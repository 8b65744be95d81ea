/**
 * Spoken lines of the slides demo, keyed by line id.
 */
export const SLIDE_LINES = {
  'se1-ask': 'Stuck on a slide? Hold {point}, circle the diagram with your mouse, and ask me about it.',
  'se2-done': "That's the whole slide. You can ask me about anything that you see.",
} as const
