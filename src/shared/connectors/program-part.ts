import { phrase } from '../util/phrase-pattern.ts'

/** After the name of a service, these speak of the user's own program: "the bug in our Slack integration". */
export const PROGRAM_PART = phrase`
  (?:integration|api|sdk|connector|adapter|plugin|webhook|handler|module|component|button|toggle|bot)s?`
