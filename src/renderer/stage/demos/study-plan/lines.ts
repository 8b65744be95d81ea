/**
 * The study plan demo's script names these lines by their keys.
 */
export const STUDY_PLAN_LINES = {
  'ss1-ask': 'I can plan your studying. Hold {talk}, and say this:',
  'ss2-done': "Here's your study plan. Tick off what you have done.",
} as const
