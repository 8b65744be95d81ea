/**
 * Spoken lines of the sheet demo, keyed by line id.
 */
export const SHEET_LINES = {
  'ws1-ask': 'The total is broken. Hold {point}, circle cell D6 with your mouse, and ask me about it.',
  'ws2-done': 'Fixed. Your total sales are back.',
} as const
