import { phrase } from '../../util/phrase-pattern.ts'

/** A path from the root, the home folder, the current folder or a drive. "and/or" and "24/7" are not paths. */
export const STRICT_PATH_RE = /(?:^|[\s("'])(?:(?:~|\.{1,2})\/\S|\/[\w.-]+\/\S|[a-z]:\\\S)/i

export const OPENER_TINY_CONFIRM_RE = phrase`
  ^(?:(?:yes|yeah|yep|yup|no|nope|ok(?:ay)?|sure|please|thanks|thank you|go ahead|do it|do that|sounds good|got it|
  that's (?:right|fine|it)|never ?mind|cancel|stop)\b[\s,.!]*){1,6}$`

export const OPENER_SNOW_RE = phrase`
  \b(?:(?:let|make) it snow|(?:start|stop|end|turn (?:on|off)) (?:the )?snow(?:ing|fall)?)\b`
