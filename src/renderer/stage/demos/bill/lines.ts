/**
 * Maps the ids of the bill demo's lines to their text.
 */
export const BILL_LINES = {
  'ee1-ask':
    'Bills can be confusing. Hold {point}, circle this setting with your mouse, and ask me about it.',
  'ee2-done': "Done. You won't be charged on December 1.",
} as const
