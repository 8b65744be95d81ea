const VERBS =
  'start|run|open|tell|report|install|build|launch|check|fix|update|write|deploy|send|create|delete|verify|test|show|list|read|boot'

const SPLIT = new RegExp(
  [
    String.raw`(?:[,;]|\.\s|\s)\s*(?:and\s+)?then\s+`,
    String.raw`;\s+`,
    String.raw`\.\s+(?=\p{L})`,
    String.raw`,\s+and\s+(?=\S+\s+\S)`,
    String.raw`\s+and\s+(?:then\s+)?(?=(?:${VERBS})\b)`,
  ].join('|'),
  'iu',
)
const LEAD = /^(?:(?:and|then|also|finally|next)\s+)+/i
const END = /[.,;:\s]+$/

export const firstParagraph = (goal: string): string => goal.trim().split(/\n\s*\n/)[0]!

const MENDS =
  /^(?:(?:please|jarn|(?:can|could|would|will) you)[, ]+)*(?:(?:fix|repair|mend|solve|resolve|build|compile|implement|refactor|migrate|upgrade)\b|(?:get|make) .*\b(?:pass|work|build|compile|run|green|working|passing|running|again)\b)/i

/** Whether the goal is reached only once the project's checks pass, unlike a question about them. */
export const wantsPassingChecks = (goal: string): boolean => goalParts(goal).some((part) => MENDS.test(part))

/** The parts of a request that asks for several things. */
export const goalParts = (goal: string): string[] =>
  firstParagraph(goal)
    .replace(/\s+/g, ' ')
    .trim()
    .split(SPLIT)
    .map((part) => part.replace(LEAD, '').replace(END, ''))
    .filter((part) => /\S\s+\S/.test(part))
