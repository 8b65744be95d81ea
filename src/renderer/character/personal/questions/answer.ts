/*
 * Turns an ask about saved notes into a finished reply, or returns undefined when it has none to
 * give. The kind of ask is tested first, then whether memory is on, then which project is meant;
 * only after these are notes selected. The reply is a question about a conflict, a not-found line,
 * one sentence or a bulleted list, and the notes it rests on are returned beside the text.
 */
import { isCurrent, isStatement, type MemoryItem } from '../../../../shared/memory/item.ts'
import { keywordsOf } from '../../../../shared/memory/keywords.ts'
import { conflictingMemoryIds } from '../../../../shared/memory/slots.ts'
import { splitSentences } from '../../../../shared/speech/sentences.ts'
import { countOf } from '../../../../shared/util/words.ts'
import { type AskContext, memoryProjectForAsk } from './project-of-ask.ts'
import { type QuestionMemory, selectMemoryForQuestion } from './select.ts'
import {
  isMemoryQuestion,
  mayAskOfWorld,
  memorySearchText,
  memorySubjectTerms,
  PERSONAL_QUESTION,
  requiresSavedMemoryOnly,
} from './wording.ts'

const NEEDS_EVIDENCE_RE = /\b(?:audit|pull request|pr|greptile)\b/i
const MEMORIES_LISTED = 4
const ONE_SENTENCE_RE = /\bin (?:one|1) (?:short )?sentence\b/i

export const whichProjectLine = (referenceMissing = false): string =>
  referenceMissing
    ? 'Which project do you mean? I don’t have a dated project record that identifies it.'
    : 'Which project folder do you mean? I have more than one matching project.'

function bestSentence(text: string, terms: readonly string[]): string {
  // Counts a sentence's keywords that are among the asked terms. The sort is stable, so on a tie,
  // or with no terms at all, the earliest sentence wins.
  const score = (sentence: string) => keywordsOf(sentence).filter((word) => terms.includes(word)).length
  return splitSentences(text).sort((a, b) => score(b) - score(a))[0] ?? text
}

/** Answers from the saved items alone. Returns nothing for an ask that is no such question. */
export function answerMemoryQuestion(
  memory: QuestionMemory,
  ask: string,
  context: AskContext,
): { text: string; memories: MemoryItem[] } | undefined {
  if (!isMemoryQuestion(ask) || NEEDS_EVIDENCE_RE.test(ask)) return undefined
  if (!memory.memoryEnabled())
    return { text: 'Memory is off or unavailable, so I can’t retrieve saved facts.', memories: [] }
  const searchText = memorySearchText(ask)
  // A broad personal question gets an empty context, so the current project can neither label the
  // reply nor make it ambiguous.
  const scope = memoryProjectForAsk(
    ask,
    memory.readMemory(),
    PERSONAL_QUESTION.test(searchText) ? {} : context,
  )
  if (scope.ambiguous) return { text: whichProjectLine(scope.referenceMissing), memories: [] }

  const found = selectMemoryForQuestion(memory, ask, context)
  const memories = found.slice(0, MEMORIES_LISTED)
  const texts = memories.map(({ text }) => text)
  const forProject = scope.project ? ` for ${scope.project}` : ''
  // Checked before the one-sentence form, so even an ask for one sentence is shown each of the
  // clashing values. Conflicts are sought only among the notes that would be listed.
  if (conflictingMemoryIds(memories).size > 0)
    return {
      text: `I have conflicting saved facts${forProject}: ${texts.join(' / ')} Which value should I keep?`,
      memories,
    }
  const oneSentence = ONE_SENTENCE_RE.test(ask)
  const [first] = memories
  // "My kids" may be saved as "two children". The agent reads the notes, where the words alone find none.
  const mayBeWordedOtherwise =
    !scope.project &&
    !requiresSavedMemoryOnly(ask) &&
    memory.readMemory().some((item) => isStatement(item) && isCurrent(item))
  // With a project in scope, finding nothing gives the not-found line, unless the ask may be about
  // the world.
  if (!first && (mayBeWordedOtherwise || mayAskOfWorld(ask))) return undefined
  if (!first) {
    const caveat = oneSentence ? '' : ' I haven’t checked live sources.'
    return { text: `I don’t have a saved fact matching that question${forProject}.${caveat}`, memories }
  }
  if (oneSentence) {
    const sentence = bestSentence(first.text, memorySubjectTerms(searchText, scope.project))
    return { text: `From saved memory: ${sentence}`, memories: [first] }
  }
  const lines = [`From saved memory${forProject}:`, ...texts.map((text) => `• ${text}`)]
  // With six notes found, four are listed and this is 2.
  const others = found.length - memories.length
  if (others > 0) lines.push(`And ${countOf(others, 'more note')}.`)
  return { text: lines.join('\n'), memories }
}
