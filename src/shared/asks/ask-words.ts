// The vocabulary for an ask's source, route and outcome, shared by analytics, diagnostic events and traces.

export const ASK_SOURCES = ['voice', 'typed', 'realtime-tool', 'notch', 'chip', 'example', 'debug'] as const

export const ASK_ROUTES = [
  'answer',
  'do',
  'show_how',
  'clarify',
  'chat',
  'teach',
  'coach',
  'tour',
  'explain',
  'workspace',
  'background',
  'connector',
  'recipe',
  'local',
] as const
export type AskRoute = (typeof ASK_ROUTES)[number]

export const OUTCOMES = [
  'done',
  'unverified',
  'needs_input',
  'abandoned',
  'gave_up',
  'error',
  'aborted',
  'superseded',
] as const

/** Why an ask that was not done was given up. */
export const GIVE_UP_CLASSES = [
  'needs_user',
  'budget',
  'guard_blocked',
  'permission',
  'planner_failed',
  'offline',
  'signed_out',
  'stalled',
  'step_failed',
  'zero_turn',
  'unclassified',
] as const

/** The evidence that an ask was done. */
export const DONE_BASES = ['effect_verified', 'effect_missing', 'self_reported'] as const

/** What stopped an ask before its end. */
export const ABORT_CAUSES = ['user_stop', 'user_new_ask', 'user_declined', 'wall_cap', 'model_error'] as const

/** Maps the character window's route name ("loop:answer", "background-project") to its `AskRoute`. */
export function askRouteOf(route: string): AskRoute | undefined {
  const word = route.replace(/^loop:/, '').split(/[:-]/, 1)[0]
  return ASK_ROUTES.find((known) => known === word)
}
