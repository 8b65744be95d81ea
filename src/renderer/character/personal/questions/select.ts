/*
 * Picks the saved items that answer an ask and puts them in order. The ask is first read into a
 * project scope, a date, flags and subject terms, which the nested helpers of the selection share.
 * Retrieval is wide, with no limit and with conflicts included; isEligible then drops items by
 * kind, project and date, and answers judges the wording. The rest is ranked by matching words and
 * newness, narrowed to full matches where there are some, and cleared of repeats.
 */
import { latestUserLine } from '../../../../shared/asks/ask-turns.ts'
import { isFresh, isStatement, type MemoryItem } from '../../../../shared/memory/item.ts'
import { keywordsOf, namesIn, rootOf } from '../../../../shared/memory/keywords.ts'
import { namesProject } from '../../../../shared/memory/project.ts'
import { plainStatement } from '../../../../shared/memory/same-claim.ts'
import { phrase, wholeWords } from '../../../../shared/util/phrase-pattern.ts'
import type { PageMemory } from '../../../shared/memory/page-memory.ts'
import { withoutRelativeProjectReference } from '../../../shared/memory/recall/project-keys.ts'
import { type AskedTerm, createAskedTerm } from './asked-term.ts'
import { endOfDay, matchesDate, requestedDate, savedOn } from './dates.ts'
import { type AskContext, memoryProjectForAsk } from './project-of-ask.ts'
import {
  asksForSavedFacts,
  isMemoryQuestion,
  memorySearchText,
  memorySubjectTerms,
  PERSONAL_QUESTION,
  PROJECT_MEMORY_QUESTION_RE,
  projectMemoryTopic,
  requiresSavedMemoryOnly,
} from './wording.ts'

const STACK_TOOL = /expo|typescript|npm|pnpm|yarn|bun/
const PROJECT_WORD_RE = phrase`\b(?:projects?|repo(?:sitory)?|code(?:base)?|commits?|pull requests?|pr|audits?|greptile|branch|
  package manager|stack|react|${STACK_TOOL}|ship(?:ped|ping)?|release|deploy(?:ment)?)\b`
const HISTORY_RE = phrase`\b(?:history|previously|used to|last week|yesterday|shipped|did (?:i|we) (?:ship|change|work))\b`
const STACK_ASK_RE = phrase`\b(?:stack|package manager|${STACK_TOOL})\b`
/**
 * The lookahead lets the two parts come in either order, but both are needed: "The shop uses pnpm"
 * passes and "pnpm is fast" does not.
 */
const STACK_FACT_RE = phrase`^(?=.*\b(?:uses?|prefers?|switched to|stack|package manager)\b).*\b(?:react|${STACK_TOOL})\b`

export type QuestionMemory = Pick<PageMemory, 'memoryEnabled' | 'readMemory' | 'retrieveMemory'>

/** Whether the memory is about another person or thing than the ask: "my mum's birthday" is not "my birthday". */
function namesOtherThing(text: string, ask: string, shared: readonly AskedTerm[]): boolean {
  if (shared.some((term) => term.hasOtherOwner(text))) return true
  // A name that is an asked word, or extends one of at least four letters, is not foreign: "anna"
  // covers "annas". Shorter words must match exactly, or "ann" would cover "anna".
  const names = namesIn(text).filter(
    (name) => !shared.some(({ word }) => name === word || (word.length >= 4 && name.startsWith(word))),
  )
  // One remaining name that the ask also holds is enough to keep the memory, and so is having no
  // names left.
  return names.length > 0 && !names.some((name) => wholeWords(name).test(ask))
}

const ASKS_NEGATED_RE = phrase`\b(?:what|which|who|where) I (?:don't|can't|won't|never|am not|'m not)\b`
const NEGATED_RE = phrase`(?:n't|\b(?:not|never|no|hate|dislike|allergic|avoid))\b`

const STEM_CHARS = 4
/**
 * "Expiry" and "expires" share "expi" and count as akin. An asked word of four letters or fewer
 * never does.
 */
const isAkin = (one: string, other: string) =>
  one.length > STEM_CHARS && one.slice(0, STEM_CHARS) === other.slice(0, STEM_CHARS)

/** The words that only name an owner, as "Anna" does in "Anna's birthday". */
function ownersIn(ask: string): string[] {
  // "My dentist is Dr. Lee" does answer "my dentist's name".
  const owners = [...ask.matchAll(/(\S+)['’]s (?!name\b)/gi)].map(([, owner]) => owner)
  return keywordsOf(owners.join(' '))
}

/** The saved items that answer a question, the best first. */
export function selectMemoryForQuestion(
  memory: QuestionMemory,
  wrappedAsk: string,
  context: AskContext,
): MemoryItem[] {
  const ask = latestUserLine(wrappedAsk)
  const plain = withoutRelativeProjectReference(ask)
  const searchText = memorySearchText(plain)
  const broad = PERSONAL_QUESTION.test(searchText)
  const projectAsk = PROJECT_MEMORY_QUESTION_RE.test(ask) || PROJECT_WORD_RE.test(ask)
  // The current project counts only for a project ask that is not broad. Other asks get an empty
  // context, so they are tied to a project only by their own words.
  const scope = memoryProjectForAsk(ask, memory.readMemory(), projectAsk && !broad ? context : {})
  if (scope.ambiguous) return []

  const { project, projectId } = scope
  const date = projectAsk || isMemoryQuestion(ask) ? requestedDate(ask) : undefined
  // A date or a word about the past lets in items that are no longer fresh, both in the retrieval
  // and in isEligible.
  const history = date !== undefined || HISTORY_RE.test(plain)
  const stack = STACK_ASK_RE.test(ask)
  const day = savedOn(ask)
  // The words of the date are cut out first. Otherwise "May" could become a subject term, although
  // a note matched by its saving date need not contain it.
  const terms = memorySubjectTerms(searchText.replace((date ?? day)?.mention ?? '', ' '), project).map(
    (term) => createAskedTerm(term, ask),
  )
  const owners = ownersIn(ask)
  // Turns on the strict mode: only statements are eligible, and in answers a note must share every
  // term instead of some.
  const savedFacts =
    asksForSavedFacts(ask) ||
    (!history && (requiresSavedMemoryOnly(ask) || /\b(?:saved|stored) project memory\b/i.test(ask)))
  const topic = project ? projectMemoryTopic(searchText) : undefined
  const asOf = date ? endOfDay(date) : Date.now()

  const isEligible = (item: MemoryItem) =>
    (!savedFacts || isStatement(item)) &&
    !(scope.newProject && namesProject(item.entities)) &&
    // "The blog project uses bun" may have been saved as a note of the user's own.
    (!project || namesProject(item.entities) || wholeWords(project).test(item.text)) &&
    (!date || matchesDate(item, date)) &&
    (!day || day.matches(item)) &&
    (history || isFresh(item))

  /** Whether the memory shares only the owner with the ask, as "Anna likes tea" does with "Anna's birthday". */
  function sharesOnlyOwner({ keywords }: MemoryItem, shared: readonly AskedTerm[]): boolean {
    const others = terms.filter((term) => !shared.includes(term))
    // "My passport expires in May" answers "my passport's expiry date".
    const isNamedAlike = others.some(({ word }) => keywords.some((keyword) => isAkin(word, keyword)))
    // For "Anna's birthday" and "Anna likes tea", the shared term is "anna", an owner, while
    // "birthday" is left over, so this is true. An ask with no other terms is never refused here.
    return others.length > 0 && !isNamedAlike && shared.every(({ word }) => owners.includes(word))
  }

  function answers(item: MemoryItem): boolean {
    // No terms are compared for a broad question: every statement outside a project counts.
    if (broad) return !namesProject(item.entities) && isStatement(item)
    // An earlier reply may quote a value that has been corrected since.
    if (stack) return (history || isStatement(item)) && STACK_FACT_RE.test(item.text)
    // The day itself is the match here, which holds only because isEligible has checked it before
    // answers runs.
    if ((date && !savedFacts) || (day && terms.length === 0)) return true
    // "I like tea" is not what the user doesn't like.
    if (ASKS_NEGATED_RE.test(ask) && !NEGATED_RE.test(item.text)) return false
    const roots = item.keywords.map(rootOf)
    const shared = terms.filter(({ root }) => roots.includes(root))
    // Strict mode with no terms compares 0 with 0, so it accepts each item that gets this far.
    // Otherwise two shared terms suffice, while a single one needs the user's own thing in both
    // texts or no sign of another person or thing.
    const overlaps = savedFacts
      ? shared.length === terms.length
      : shared.length > 1 ||
        (shared.length === 1 &&
          (shared[0]!.isOwnInBoth(item.text) || !namesOtherThing(item.text, ask, shared)))
    // Returns at once, so a match on the project topic below cannot bring back a note about
    // somebody else.
    if (overlaps && (shared.some((term) => term.isAboutAnother(item.text)) || sharesOnlyOwner(item, shared)))
      return false
    // With a project but no terms left, any eligible statement about it will do; other kinds of
    // item need an overlap in words.
    const isAboutProject = (project !== undefined && terms.length === 0) || topic?.test(item.text) === true
    return overlaps || (isAboutProject && isStatement(item))
  }

  function holdsAll({ keywords }: MemoryItem): boolean {
    const roots = keywords.map(rootOf)
    return terms.every(({ root }) => roots.includes(root))
  }

  function hitsOf({ text }: MemoryItem): number {
    const lower = text.toLowerCase()
    // Used for ranking only. With the terms "phone" and "number" in an ask about "my phone
    // number", "My phone number is new" scores 2 plus 1 for the user's own thing, and "My wife's
    // phone number is new" scores 2.
    return (
      terms.filter(({ word }) => lower.includes(word)).length +
      Number(terms.some((term) => term.isOwnInBoth(text)))
    )
  }
  // A limit here would count items that the filters then drop, and could push out the real answer.
  // Conflicts are kept so that answerMemoryQuestion can show both values. A look at past project
  // work that names no project searches all scopes. Equal hits are ordered newest first.
  const found = memory
    .retrieveMemory(
      { ask, project, projectId },
      {
        mode: 'records',
        scope: project ? 'project-or-global' : history && projectAsk ? 'all' : 'global',
        asOf,
        includeStale: history,
        includeConflicts: true,
        limit: Number.POSITIVE_INFINITY,
      },
    )
    .map(({ item }) => item)
    .filter((item) => isEligible(item) && answers(item))
    .map((item) => ({ item, hits: hitsOf(item) }))
    .sort((a, b) => b.hits - a.hits || b.item.createdAt - a.item.createdAt)
    .map(({ item }) => item)
  // "The spare key" is not "the car key".
  const exact = terms.length > 1 && !broad && isMemoryQuestion(ask) ? found.filter(holdsAll) : []
  // Partial matches stay only if no item holds all the terms. The order set above decides which
  // copy of a repeated note survives: grouping keeps it, so the first in each group has the most
  // hits or, on a tie, is the newest.
  const best = exact.length > 0 ? exact : found
  // Two machines can have saved the same note before they synced.
  return [...Map.groupBy(best, ({ text }) => plainStatement(text)).values()].map(([item]) => item!)
}
