import { isTaskLike } from '../../../shared/asks/ask-shapes.ts'
import { userLinesOf } from '../../../shared/asks/ask-turns.ts'
import { classifyMemoryEvidenceAsk, type ReadEvidence } from '../../../shared/memory/evidence.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import type { StyleCommands } from '../../shared/answer-style/style-commands.ts'
import { classifyAsk } from '../../shared/memory/recall/lanes.ts'
import { isBackgroundProjectAsk } from '../ask-kinds/background/parse.ts'
import { repositoryQuestion } from '../ask-kinds/repos/repository-question.ts'
import type { CommandContext, MemoryCommands } from './commands/memory-commands.ts'
import { answerMemoryQuestion } from './questions/answer.ts'
import type { QuestionMemory } from './questions/select.ts'
import { isMemoryQuestion, requiresSavedMemoryOnly } from './questions/wording.ts'
import { commandReply, evidenceReply, type PersonalMemoryReply, replyOf } from './replies.ts'

const NAMES_TOOL_RE = phrase`\b(?:use|using|run|running) (?:(?:the|a) )?(?:git|gh|terminal|command(?:[ -]line)?|cli)\b|
  \b(?:terminal|iterm|shell) window\b|\b(?:copy|put|save)\b.*\bclipboard\b`
const WORK_VERB_RE = /\b(?:commit|push|pull|revert|undo|change|ship|release|rebase|merge|stash|reset|tag)\b/i
const WORKING_ON_RE = /\bwhat ha(?:ve|d) (?:we|i) been working on\b/i
const NEEDS_RECORD_LINE =
  'That needs a dated audit or repository record. I haven’t checked live sources because you asked for saved memory only.'
const NO_HISTORY_LINE = 'I couldn’t read the source history. I haven’t inferred an answer from older notes.'

interface PersonalAsksDeps {
  memory: QuestionMemory
  styleCommands: StyleCommands
  memoryCommands: MemoryCommands
  /** Without it, questions about a project's history are left to the agent loop. */
  evidence?: ReadEvidence
}

/** The asks about Jarn's own memory, which the page answers without the agent loop. */
export function createPersonalAsks({ memory, styleCommands, memoryCommands, evidence }: PersonalAsksDeps) {
  function isPersonalMemoryAsk(ask: string): boolean {
    if (styleCommands.isStyleCommand(ask) || memoryCommands.isMemoryCommand(ask)) return true
    const lines = userLinesOf(ask)
    const kind = classifyMemoryEvidenceAsk(lines)
    const isQuestion = isMemoryQuestion(ask)
    // The repository itself knows more than its dated records.
    if (kind === 'git-history' && !isQuestion && repositoryQuestion(lines)) return false
    if (!kind && !isQuestion && !WORKING_ON_RE.test(ask)) return false
    if (isBackgroundProjectAsk(ask) || classifyAsk(ask) === 'recent' || NAMES_TOOL_RE.test(ask)) return false
    return isQuestion || kind !== 'git-history' || !WORK_VERB_RE.test(lines) || !isTaskLike(ask)
  }

  async function readSavedMemory(
    ask: string,
    context: CommandContext,
  ): Promise<PersonalMemoryReply | undefined> {
    const kind = classifyMemoryEvidenceAsk(ask)
    const savedOnly = requiresSavedMemoryOnly(ask)
    if (kind && !savedOnly)
      return evidence?.({ ask }).then(
        // An ask about no known project may be about something else, so it goes on.
        (result) =>
          result.status === 'unavailable' && !result.project && !result.fallbackUrl
            ? undefined
            : evidenceReply(result, ask),
        () => ({ ...replyOf('History unavailable', NO_HISTORY_LINE), noEvidence: true }),
      )
    const answer = answerMemoryQuestion(memory, ask, context)
    if (answer) return replyOf('Saved memory', answer.text, answer.memories)
    return kind && replyOf('Saved memory', NEEDS_RECORD_LINE)
  }

  /** Call it for every ask. Resolves to nothing when the ask goes on to the other routes. */
  async function resolvePersonalMemoryAsk(
    ask: string,
    context: CommandContext,
  ): Promise<PersonalMemoryReply | undefined> {
    // A yes answers only the question that came directly before it.
    const isStyle = styleCommands.isStyleCommand(ask)
    if (isStyle) memoryCommands.dropPending()
    else styleCommands.dropOffer('inline')

    const style = isStyle && (await styleCommands.handleStyleCommand(ask, context.threadId))
    if (style) return { ...replyOf(style.title, style.text, style.memories), followUps: style.followUps }
    const command = await memoryCommands.handleMemoryCommand(ask, context)
    if (command) return commandReply(command)
    return isPersonalMemoryAsk(ask) ? readSavedMemory(ask, context) : undefined
  }

  return {
    isPersonalMemoryAsk,
    resolvePersonalMemoryAsk,

    /** Whether the ask sets the answer style or saves a note, which one line confirms. */
    isSavedAtOnce: (ask: string): boolean =>
      styleCommands.isStyleCommand(ask) || memoryCommands.savesNote(ask),

    /** Whether the ask does so, or forgets a note, while another runs, and does not change that one. */
    isSavedBesideTask: (ask: string): boolean =>
      styleCommands.isStandingCommand(ask) ||
      memoryCommands.savesNote(ask) ||
      memoryCommands.forgetsNote(ask) ||
      memoryCommands.takesNoteBack(ask),

    /** For an ask that does not come here: a later yes answers none of the earlier questions. */
    dropQuestions(): void {
      styleCommands.dropOffer('inline')
      memoryCommands.dropPending()
    },
  }
}
