import type { DoneBasis, LoopStatus } from '../outcome.ts'

export const LINES = {
  signed_out: 'You need to sign in again before I can do that.',
  rate: "I'm getting too many requests right now. Try again in a moment.",
  could_not_finish: "I couldn't finish that.",
  offline: "You're offline, so I can't do that right now.",
  invalid_plan: "I couldn't work out how to do that. Try asking another way.",
  declined: 'The AI model declined to help with that.',
  planner_down: "I can't reach my service right now. Try again in a moment.",
  service_silent: "I'm still waiting for Jarn's service to answer.",
  service_answers: 'It has answered, so I can go on.',
  out_of_time: 'This is taking a while. Want me to keep going?',
  done_out_of_time: 'I ran out of time, but the last change went through.',
  unverified: "I ran out of time and couldn't check the last change.",
  early_act: 'On it.',
} as const

export const KEEP_GOING = 'Keep going'

const CLOSING_LINES = new Map<string, string>([
  ['signed-out', LINES.signed_out],
  ['rate', LINES.rate],
  ['rejected', LINES.could_not_finish],
  ['offline', LINES.offline],
  ['invalid', LINES.invalid_plan],
  ['declined', LINES.declined],
])

/** The line for an ask that ended because the planner failed. Only the planner's error decides. */
export function closingLine(_status: LoopStatus, _basis: DoneBasis, error?: string): string | undefined {
  if (!error) return LINES.could_not_finish
  return error === 'aborted' ? undefined : (CLOSING_LINES.get(error) ?? LINES.planner_down)
}
