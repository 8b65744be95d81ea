/*
 * Recognises asks about stored memory by their wording and reduces such an ask to what can be
 * searched for. The predicates only answer yes or no. The other functions produce a search text
 * without answer instructions, a list of subject terms, or a pattern to hold against facts. No
 * function here reads the memory store or calls another of these exports, so the caller chooses
 * the order.
 */
import { keywordsOf } from '../../../../shared/memory/keywords.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { escapeRegExp, phrase } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

/**
 * The group repeats, so "could you please show" loses both lead-ins. The patterns anchored with
 * `^` would miss the ask otherwise.
 */
const POLITE_RE = phrase`^\s*(?:(?:please|(?:can|could|would) you) )+`
const NOT_A_QUESTION_RE = phrase`^(?:build|make|create|write|implement|design|fix|update|edit|refactor|deploy|add|generate|
  configure|develop|explain|teach|help|run|open|merge|install|remember|save)\b`

/** "What do you know about" counts only for the user's own things: it is also a way to ask about the world. */
const SAVED_FACTS_RE = phrase`\bwhat (?:else )?(?:do you remember|have you (?:saved|stored|remembered))\b|
  \bwhat (?:did|have) i (?:(?:tell|told) you about|ask(?:ed)? you to remember)\b|\bwhat do you know about (?:me|myself)\W*$|
  ^(?:what|which|show|list|tell)\b.{0,40}\b(?:saved|stored) (?:project )?(?:facts|memor(?:y|ies)|preferences)\b`
/**
 * Shared by `asksForSavedFacts` and `SAVED_ONLY_RE`. It puts no condition on what follows the
 * verb, whereas `MEMORY_QUESTION` wants "about", "for", "on", a day or the end of the ask there.
 */
const WHAT_WAS_SAVED_RE = phrase`\bwhat did (?:we|i) (?:save|store|remember)\b`
/** As in "Anna's birthday". */
const OWNED = /\S+['’]s \w/
/** "Do you remember what I said?" is about the conversation. */
const CONVERSATION = phrase`
  (?:what (?:I|we|you) (?:just )?(?:said|told you|asked(?: you)?|talked about|discussed)|(?:my|our) (?:last|first|previous) (?:conversation|chat|question|message))
  (?: (?:yesterday|today|earlier|before|last (?:time|week|night)))?\W*$`
const MEMORY_QUESTION = phrase`^do you remember (?!${CONVERSATION})(?:(?:my|our|what|which|where|when|who)\b|${OWNED})|
  \b(?:from|using|use) (?:only )?(?:saved|stored) (?:project )?(?:memory|facts|notes)\b|
  \b(?:saved|stored) (?:project )?(?:memory|facts|notes) only\b|
  \bwhat did (?:we|i) (?:save|store|remember)(?: (?:about|for|on|yesterday|today)\b|\W*$)`
export const PROJECT_MEMORY_QUESTION_RE = phrase`\bwhat (?:did|have) we (?:decided?|agreed?|cho[o]?sen?)\b|
  \bwhat (?:are|were) we (?:building|trying to achieve)\b|
  \b(?:what|which) (?:stack|package manager) (?:do|did) (?:we|i) (?:use|prefer|choose)\b|
  \bwhat (?:is|are|was|were) (?:the|our) (?:goals?|objectives?|aims?) (?:for|of) .{1,60} project\b`
/**
 * These alternatives leave no room for punctuation before `$`, so "about me?" matches only once
 * its question mark is gone.
 */
export const PERSONAL_QUESTION = phrase`\babout (?:me|myself)$|\bwhat (?:else )?(?:do you remember|have you saved)$|
  \bmy (?:saved )?preferences$`

const SAVED_ONLY_RE = phrase`${WHAT_WAS_SAVED_RE}|\b(?:saved (?:facts|notes) only|memory only|
  only (?:saved (?:facts|notes)|(?:saved|stored) (?:project )?memory)|
  (?:don.?t|do not) (?:check|access|use|query) (?:github|git|live|the network)|offline|no live lookup|
  only (?:from|using) (?:saved )?(?:project )?memory)\b`

const SENTENCE_COUNT = /in (?:one|two|three|\d+) (?:short )?sentences?/
/**
 * Rebuilt with the global flag so that `replace` removes each such phrase. A bare "in two
 * sentences" goes only at the start or after punctuation, since elsewhere it may belong to the
 * question.
 */
const ANSWER_WORDING_RE = new RegExp(
  phrase`\b(?:use|using|from) (?:only )?(?:saved|stored) (?:project )?(?:memory|facts|notes)(?: only)?\b|
    \b(?:answer|reply|respond) (?:briefly|concisely|${SENTENCE_COUNT})\b|(?<=^|[?.!,;]) ?${SENTENCE_COUNT}\b|
    \bkeep (?:it|(?:the|your) answer) (?:short|brief|concise)\b`,
  'gi',
)

/**
 * Passed through `keywordsOf` so that the set holds the same word forms as the terms it is
 * compared with.
 */
const QUESTION_NOISE = new Set(
  keywordsOf(
    'remember remembered memory memories save saved store stored know tell told ask asked fact note show list else only one sentence short',
  ),
)
const SUBJECT_FRAMING = new Set(
  keywordsOf('project repo use using prefer decide decided agree agreed choose building trying achieve goal'),
)

/** "What do you remember about the French Revolution?" can be about the world when no saved fact fits. */
export const mayAskOfWorld = (ask: string): boolean =>
  /^\W*(?:do you remember (?:what|which|where|when|who)|what do you remember about)\b/i.test(ask) &&
  !/\b(?:i|my|me|mine|we|our|us)\b|['’]s \w/i.test(ask)

export const asksForSavedFacts = (ask: string): boolean =>
  SAVED_FACTS_RE.test(ask) || WHAT_WAS_SAVED_RE.test(ask)

export const requiresSavedMemoryOnly = (ask: string): boolean => SAVED_ONLY_RE.test(ask)

/**
 * A leading command verb vetoes the match: "can you explain what are we building" becomes "explain
 * what are we building" and is refused, although a project pattern fits it.
 */
export function isMemoryQuestion(ask: string): boolean {
  const text = ask.replace(POLITE_RE, '').trim()
  const forms = [MEMORY_QUESTION, PROJECT_MEMORY_QUESTION_RE, SAVED_FACTS_RE]
  return !NOT_A_QUESTION_RE.test(text) && forms.some((form) => form.test(text))
}

/** The ask without what it says about the form and the source of the answer. */
export const memorySearchText = (ask: string): string =>
  trimEndChars(oneLine(oneLine(ask).replace(ANSWER_WORDING_RE, ' ')), ' ;,.!?')

const DECIDING_RE = /\b(?:decide[sd]?|decisions?|agreed?|chose[ns]?)\b/i
const GOAL_RE = /\b(?:goals?|objectives?|aims?|trying to achieve)\b/i
const DESCRIBES_PROJECT_RE =
  /\b(?:project|app|product)\b.{0,60}\b(?:is|helps?|manages?|does)\b|\b(?:building|developing)\b/i

/** The pattern that a fact must match to answer a general question about a project. */
export function projectMemoryTopic(ask: string): RegExp | undefined {
  if (/\bwhat (?:are|were) (?:we|i) building\b/i.test(ask)) return DESCRIBES_PROJECT_RE
  // The first match wins, so "what did we decide about our goals" yields the deciding pattern. An
  // ask that fits neither gives undefined.
  return [DECIDING_RE, GOAL_RE].find((topic) => topic.test(ask))
}

export function memorySubjectTerms(searchText: string, project = ''): string[] {
  // Lookarounds replace `\b` because a name may end in a symbol: after "c++" a `\b` would need a
  // word character next. An empty name skips the step, as its pattern would match between
  // characters.
  const rest = project
    ? searchText.replace(new RegExp(`(?<!\\w)${escapeRegExp(project)}(?!\\w)`, 'gi'), ' ')
    : searchText
  const projectTerms = keywordsOf(project)
  // Else "don't" would be a word that notes share.
  const terms = keywordsOf(rest.replace(/\b(?:do|ca|wo)n['’]t\b/gi, ' ')).filter(
    (term) => !projectTerms.includes(term) && !QUESTION_NOISE.has(term),
  )
  const subject = terms.filter((term) => !SUBJECT_FRAMING.has(term))
  // Framing words are dropped only while something else remains. From "decide" and "database" only
  // "database" is kept, but "goal" alone is returned as it is. The list can still be empty.
  return subject.length > 0 ? subject : terms
}
