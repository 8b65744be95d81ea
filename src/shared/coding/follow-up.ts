/** What stands before the user's request in a follow-up that Jarn sends to a running Codex session. */
export const JARN_FOLLOW_UP_PREFIX = [
  'The user sent this follow-up through Jarn for this existing task.',
  'Continue in this task with its current project and context. Address the request directly; preserve any outstanding work unless the user changes it.',
  '',
  'User request (verbatim):',
].join('\n')
