/*
 * Handles asks about saved notes and the user's goals: it saves, corrects, forgets and lists, and
 * answers from the user model. The public tests and `handleMemoryCommand` use the same private
 * readers, so they agree on what an ask means. Forgetting takes two turns: the first finds the
 * notes and asks, the second reads the reply and deletes. Between asks the class remembers that
 * open question and the goals it has guessed. `handleMemoryCommand` clears both, so the tests have
 * to run before it.
 */
import { withDates } from '../../../../shared/memory/dated-text.ts'
import {
  isCurrent,
  isStatement,
  MEMORY_FACT_MAX,
  type MemoryItem,
  TASK_KINDS,
} from '../../../../shared/memory/item.ts'
import { keywordsOf } from '../../../../shared/memory/keywords.ts'
import { learnedFact, RULE_CLAIM_PREFIX } from '../../../../shared/memory/learned.ts'
import { looksSecret, SECRET_LINE } from '../../../../shared/memory/looks-secret.ts'
import { type ProjectNames, scopeOf } from '../../../../shared/memory/project.ts'
import { differsInValue, NAME_OR_NUMBER_RE } from '../../../../shared/memory/same-claim.ts'
import { deniedBy } from '../../../../shared/memory/slots.ts'
import {
  forgetCandidates,
  forgetTerms,
  statementKindOf,
  statementsToForget,
  topicOf,
  tracesOf,
} from '../../../../shared/memory/statements.ts'
import { type AskedQuestion, yesOrNo } from '../../../../shared/replies/plain-reply.ts'
import { sentencesOf } from '../../../../shared/speech/sentences.ts'
import { openUserGoals } from '../../../../shared/user-model/views.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { PageMemory } from '../../../shared/memory/page-memory.ts'
import { askedForm } from '../../../shared/memory/recall/lanes.ts'
import type { PageUserModel } from '../../../shared/user-model/page-user-model.ts'
import { GUESSES_SAID, type UserModelTopic, userModelAnswer } from '../../../shared/user-model/wording.ts'
import { matchHome } from '../../local-asks/places/home-asks.ts'
import { savedHomeIn } from '../../local-asks/places/home-city.ts'
import { whichProjectLine } from '../questions/answer.ts'
import { type AskContext, memoryProjectForAsk } from '../questions/project-of-ask.ts'
import { amendedNote } from './amend.ts'
import { type MemoryCommand, parseMemoryCommand } from './parse.ts'

/**
 * How long a forget question or a guessed goal can still be answered: two minutes. A "yes" that
 * comes later deletes nothing.
 */
const CONFIRM_FRESH_MS = 120_000
const LEARNED_LISTED = 6
const ERASE_LINE =
  'I forget single notes when you name them. To erase everything, choose “Erase memory” in your profile, in Jarn’s panel.'

const IN_HISTORY_LINE =
  'I don’t have a saved note of that, but an earlier ask tells it. You can delete it under History, in Jarn’s panel.'

type ForgetCommand = Pick<Extract<MemoryCommand, { text: string }>, 'text' | 'tentative'>

/**
 * `memories` holds the notes that were saved, asked about or told. It is empty after a refusal and
 * after forgetting. A saved or corrected note comes back without `text`.
 */
export interface CommandResult {
  status: 'saved' | 'corrected' | 'forgotten' | 'answered' | 'confirm' | 'refused'
  text?: string
  notice?: string | null
  memories: MemoryItem[]
}

export interface CommandContext extends AskContext {
  threadId?: string
}

const refused = (text: string): CommandResult => ({ status: 'refused', text, memories: [] })
const quote = ({ text }: MemoryItem) => `“${ellipsize(text, 120)}”`

/** Whether the note may say more than one thing, of which the user wants to keep some. */
const hasParts = ({ text }: MemoryItem) => /\band\b/i.test(text) || sentencesOf(text).length > 1

/**
 * Quotes at most two notes and counts the rest: five notes give two quotes and "and 3 more". A
 * single note with parts also gets the offer to name one part, which `#namesPart` recognises in
 * the reply.
 */
function confirmLine(items: readonly MemoryItem[]): string {
  const quoted = items.slice(0, 2).map(quote).join(' and ')
  if (items.length === 1) {
    const answer = hasParts(items[0]!) ? 'forget all of it, or say which part' : 'forget it'
    return `Forget this saved note: ${quoted}? Say yes to ${answer}.`
  }
  const others = items.length > 2 ? `, and ${items.length - 2} more` : ''
  return `Forget these ${items.length} saved notes: ${quoted}${others}? Say yes to forget them.`
}

/**
 * One word may stand before "goal": "my main goal is" matches, "my two main goals are" does not.
 */
const OWN_GOAL_RE = /\b(?:my|user's) (?:\w+ )?goals? (?:is|are)\b/i

const FORGET_QUESTION: AskedQuestion = { verbs: ['forget', 'delete', 'remove'] }

/** After a note was saved, "forget it" means that note. */
const NOT_SAVED_RE = phrase`^(?:(?:no|actually|sorry|please),? ){0,2}
  (?:(?:forget|delete|remove|undo) (?:it|that|this)(?: note)?|don't (?:save|remember|keep) (?:it|that|this))(?:,? please)?[.!]*$`

/** Denies the goals that an answer has guessed. */
const WRONG_GUESS_RE = phrase`
  ^(?:no|nope|(?:no,? )?(?:(?:that's|that is|it's|you're|they're) )?(?:wrong|incorrect|not (?:right|true|correct|my goals?)))[.!]*$`

/** What `confirmLine` itself offers to say. */
const ALL_OF_IT_RE = phrase`^(?:forget )?all of it(?:,? please)?[.!]*$`

/** Reads the reply to `confirmLine`. */
const forgetConsentOf = (reply: string) =>
  ALL_OF_IT_RE.test(reply.trim()) ? 'yes' : yesOrNo(reply, FORGET_QUESTION)

/** Saves, corrects and forgets notes on the user's word. It reports success only once the write is confirmed. */
export class MemoryCommands {
  readonly #memory: PageMemory
  readonly #userModel: Pick<PageUserModel, 'currentUserModel' | 'applyUserModelOps'>
  readonly #spokenOf: RecentConversation['spokenOf']
  /**
   * The notes of the open forget question, null when none was asked.
   */
  #pendingForget: { items: MemoryItem[]; at: number } | null = null
  /**
   * The unconfirmed goals from the last answer about goals, so that "that's wrong" has something
   * to deny.
   */
  #guessedGoals: { ids: string[]; at: number } | null = null

  /** `spokenOf` returns what Jarn's last line before an ask was about. */
  constructor(
    memory: PageMemory,
    userModel: Pick<PageUserModel, 'currentUserModel' | 'applyUserModelOps'>,
    spokenOf: RecentConversation['spokenOf'],
  ) {
    this.#memory = memory
    this.#userModel = userModel
    this.#spokenOf = spokenOf
  }

  /**
   * Leaves the open question and the guessed goals in place, so `handleMemoryCommand` can still
   * read them for the same ask.
   */
  isMemoryCommand(ask: string): boolean {
    return Boolean(
      this.takesNoteBack(ask) || this.#deniedGoals(ask) || this.#amendment(ask) || this.#commandIn(ask),
    )
  }

  /**
   * An amendment such as "no, the 4th" counts too, as it stores a new note in place of the old
   * one.
   */
  savesNote(ask: string): boolean {
    const verb = this.#commandIn(ask)?.verb
    return verb === 'save' || verb === 'correct' || this.#amendment(ask) !== null
  }

  /** Whether the ask takes back the note that was just saved, or answers whether to forget notes. */
  takesNoteBack(ask: string): boolean {
    // A refusal counts as an answer just as a "yes" does, but either one needs a question that is
    // still open.
    return (
      this.#unwantedNote(ask) !== null || (this.#awaitsConsent() !== null && forgetConsentOf(ask) !== null)
    )
  }

  /** Whether the ask can only mean a note that is saved, as "forget that I like tea" does. */
  forgetsNote(ask: string): boolean {
    // Uses the parser directly, not `#commandIn`, which would hide a command that names part of
    // the note being asked about. Tentative wording such as "forget the meeting" does not count,
    // even when a note fits it.
    const command = parseMemoryCommand(ask)
    if (command?.verb !== 'forget' || command.tentative) return false
    return this.#notesMeant(command).length > 0
  }

  /** Resolves to null when the ask is no memory command. */
  async handleMemoryCommand(ask: string, context: CommandContext): Promise<CommandResult | null> {
    // All readings are taken before `dropPending`, which wipes the notes and goals they rely on.
    // `#commandIn` needs them as well, through `#namesPart`.
    const pending = this.#awaitsConsent()
    const consent = forgetConsentOf(ask)
    const denied = this.#deniedGoals(ask)
    const amendment = this.#amendment(ask)
    const unwanted = this.#unwantedNote(ask)
    const command = this.#commandIn(ask)
    // Whatever the ask turns out to be, the open question ends here. A "yes" two asks later can't
    // delete the notes.
    this.dropPending()
    // The replies come before the check that memory is on, so a pending question or a guessed goal
    // can be settled with memory off. `unwanted` and `amendment` are null in that case, because
    // `#justSaved` finds nothing then.
    if (pending && consent) return consent === 'yes' ? this.#forget(pending) : refused('Okay, I’ll keep it.')
    if (denied) return this.#dropGoals(denied)
    if (unwanted) return this.#confirmForget([unwanted])
    // The new note keeps the project of the old one, whatever project the conversation is about
    // now.
    if (amendment)
      return this.#store(amendment.text, amendment.item.entities, amendment.item, context.threadId)

    if (!command) return null
    if (!this.#memory.memoryEnabled()) return refused('Memory is off, so nothing was saved or changed.')
    if (command.verb === 'learned') return this.#listLearned()
    // Nothing is erased here. The reply only tells where to do it.
    if (command.verb === 'forget-all') return refused(ERASE_LINE)
    if (command.verb === 'model') return this.#answerFromModel(command.topic)
    if (command.verb === 'forget') return this.#askToForget(command)

    // A note is the user's own unless the ask speaks of a project.
    const isForProject = /\b(?:project|repo)\b|^\W*(?:\w+,? ){1,2}for [^:]+:/i.test(ask)
    // "Remember for Atlas: …" also counts as speaking of a project. Otherwise the scope is empty
    // and the note is saved without a project.
    const scope = isForProject ? memoryProjectForAsk(ask, this.#memory.readMemory(), context) : {}
    // Stops before saving, so the note isn't filed under a project that was merely guessed.
    if (scope.ambiguous) return refused(whichProjectLine(scope.referenceMissing))
    return this.#save(command, { project: scope.project, projectId: scope.projectId }, context.threadId)
  }

  /** The next reply answers nothing that was asked before. */
  dropPending(): void {
    this.#pendingForget = null
    this.#guessedGoals = null
  }

  /** The note that was saved directly before the ask. */
  #justSaved(ask: string): MemoryItem | null {
    // An old line, or one about something other than a note, gives null. The note is looked up by
    // its id, since it may be gone by now.
    const about = this.#spokenOf(ask)
    if (about?.kind !== 'note' || about.isOld || !this.#memory.memoryEnabled()) return null
    return this.#memory.readMemory().find(({ id }) => id === about.id) ?? null
  }

  /** "No, the 4th" changes the note that was just saved. */
  #amendment(ask: string): { item: MemoryItem; text: string } | null {
    const item = this.#justSaved(ask)
    const text = item && amendedNote(item.text, ask)
    // `amendedNote` returns the text without its dates, so `withDates` has to run on the result
    // again.
    return text ? { item, text: withDates(text) } : null
  }

  #unwantedNote(ask: string): MemoryItem | null {
    return NOT_SAVED_RE.test(ask.trim()) ? this.#justSaved(ask) : null
  }

  /**
   * Takes only a bare denial such as "no" or "that's wrong". With more words after it, the ask is
   * left to the other readings.
   */
  #deniedGoals(ask: string): string[] | null {
    const guessed = this.#guessedGoals
    const isFresh = guessed && Date.now() - guessed.at < CONFIRM_FRESH_MS
    return isFresh && WRONG_GUESS_RE.test(ask.trim()) ? guessed.ids : null
  }

  /**
   * Notes that have gone stale stay in the field, but this no longer returns them, so other
   * methods should read the question here.
   */
  #awaitsConsent(): MemoryItem[] | null {
    const pending = this.#pendingForget
    return pending && Date.now() - pending.at < CONFIRM_FRESH_MS ? pending.items : null
  }

  #statements(): MemoryItem[] {
    return this.#memory.readMemory().filter((item) => isStatement(item) && isCurrent(item))
  }

  /**
   * Checks the parsed command against what is saved. Null means that it names part of the note
   * being asked about, that it is a firm forget whose note may be worded otherwise, or that it is
   * tentative and fits no note.
   */
  #commandIn(ask: string): MemoryCommand | null {
    const command = parseMemoryCommand(ask)
    // Commands without a text, such as listing what was learned, need no note to fit.
    if (!command || !('text' in command)) return command
    if (this.#namesPart(command)) return null
    const { verb, text, tentative } = command
    if (!tentative) return verb === 'forget' && this.#mayBeWordedOtherwise(command) ? null : command
    // Tentative wording needs a note to act on. "Forget the meeting" must find a note to forget;
    // "no, my name is Ann" must find one that it denies, or one without a project that holds
    // another name or number.
    const fitting =
      verb === 'forget'
        ? this.#notesMeant(command)
        : [
            ...deniedBy(withDates(text), this.#memory.readMemory()),
            ...this.#otherValuesOf(text, {}, NAME_OR_NUMBER_RE),
          ]
    return fitting.length > 0 ? command : null
  }

  /** Whether the command names the note that Jarn has just asked about. The agent then forgets the part that is meant. */
  #namesPart(command: ForgetCommand & { verb: string }): boolean {
    const [asked, ...others] = this.#awaitsConsent() ?? []
    if (!asked || others.length > 0 || command.verb !== 'forget' || !hasParts(asked)) return false
    const meant = this.#notesMeant(command)
    return meant.length === 1 && meant[0]!.id === asked.id
  }

  /**
   * Notes of the same project, or of none. One with the very same text is left out, so a repeated
   * text is not taken for another version of itself.
   */
  #inScope(text: string, entities: ProjectNames): MemoryItem[] {
    return this.#statements().filter(
      (item) => scopeOf(item.entities) === scopeOf(entities) && item.text !== text,
    )
  }

  #otherValuesOf(text: string, entities: ProjectNames, valueRe?: RegExp): MemoryItem[] {
    return this.#inScope(text, entities).filter((item) => differsInValue(item.text, text, valueRe))
  }

  async #save(
    { verb, text: said }: { verb: string; text: string },
    entities: ProjectNames,
    threadId?: string,
  ): Promise<CommandResult> {
    // Comes before the checks, so that they see the text exactly as it will be stored, dates
    // included in its length.
    const text = withDates(said)
    if (looksSecret(text)) return refused(SECRET_LINE)
    if (text.length > MEMORY_FACT_MAX)
      return refused(
        `That is too long for one note. I can save up to ${MEMORY_FACT_MAX} characters at a time.`,
      )
    // Runs for a plain save too. If the text denies a saved note, the save replaces that note and
    // is reported as a correction.
    let replaced = deniedBy(text, this.#memory.readMemory(), entities)
    if (verb === 'correct' && replaced.length === 0) {
      const terms = keywordsOf(text)
      // One shared word does not make two notes versions of each other.
      const similar = () =>
        forgetCandidates(this.#inScope(text, entities), terms, true).filter(
          ({ keywords }) => terms.filter((term) => keywords.includes(term)).length > 1,
        )
      // The first list that isn't empty decides. Differences in a name or number go first, then
      // other differences in value. Shared keywords are searched only when both lists are empty.
      const versions = [
        this.#otherValuesOf(text, entities, NAME_OR_NUMBER_RE),
        this.#otherValuesOf(text, entities),
      ]
      replaced = versions.find(({ length }) => length > 0) ?? similar()
      // With several candidates nothing is saved, so no note is replaced by guesswork. With none,
      // the correction is stored as a new note and reported as saved.
      if (replaced.length > 1)
        return refused(
          `That could replace ${replaced.length} saved notes. Tell me to forget the wrong one first.`,
        )
    }
    return this.#store(text, entities, replaced[0], threadId)
  }

  async #store(
    text: string,
    entities: MemoryItem['entities'],
    old: MemoryItem | undefined,
    threadId?: string,
  ): Promise<CommandResult> {
    // The old note is not deleted here; the new one refers to it through `supersedesId`. Without
    // an old note that field is undefined.
    const item = await this.#memory.rememberDurably({
      kind: statementKindOf(text),
      text,
      entities,
      source: 'explicit',
      sourceLabel: old ? 'You corrected this' : 'You asked Jarn to remember this',
      staleAt: null,
      threadId,
      supersedesId: old?.id,
    })
    if (!item) return refused('I could not save that, so nothing was remembered.')
    return {
      status: old ? 'corrected' : 'saved',
      notice: this.#memory.takeMemorySyncNotice(),
      memories: [item],
    }
  }

  /** The notes that an ask to forget something names, the home city among them. */
  #notesMeant({ text, tentative }: ForgetCommand): MemoryItem[] {
    const items = this.#memory.readMemory()
    const notes = statementsToForget(items, text, !tentative)
    // When the text names the saved home, the home comes first, and of the other notes only those
    // that also read as a home remain. The set drops the home where the search found the same
    // item.
    const home = savedHomeIn(text, items)
    // "My sister lives in Paris" isn't the user's home.
    return home ? [...new Set([home, ...notes.filter((note) => matchHome(note.text))])] : notes
  }

  /** "My mother" may be saved as "my mom". The agent reads the notes, where the words alone find none. */
  #mayBeWordedOtherwise(command: ForgetCommand): boolean {
    const topic = topicOf(command.text)
    const terms = forgetTerms(topic)
    // In these cases the ask stays a command, because `#askToForget` has a reply of its own for
    // each: no usable words, a note that was found, or a match in the history.
    if (terms.length === 0 || this.#notesMeant(command).length > 0 || this.#isInHistory(terms)) return false
    const notes = this.#statements()
    // If `topicOf` left the text as it was, a note must share at least one of its words. If it
    // changed the text, having any saved statement is enough.
    return topic === command.text
      ? terms.some((term) => forgetCandidates(notes, [term], false).length > 0)
      : notes.length > 0
  }

  /**
   * Deletes nothing itself. Notes that are found lead to a question, and `#forget` runs only after
   * a "yes".
   */
  #askToForget(command: ForgetCommand): CommandResult {
    const terms = forgetTerms(topicOf(command.text))
    if (terms.length === 0) return refused('Tell me which saved note to forget.')
    const items = this.#notesMeant(command)
    if (items.length > 0) return this.#confirmForget(items)
    return refused(
      this.#isInHistory(terms) ? IN_HISTORY_LINE : 'I don’t have a saved note that matches that.',
    )
  }

  /** Whether the record of an earlier ask has all the words. One that was to forget them tells nothing. */
  #isInHistory(terms: readonly string[]): boolean {
    // Without the filter, a second try at "forget my tea order" could find the record of the first
    // try and say that the history tells it. A record in which no prompt is found stays in.
    const records = this.#memory
      .readMemory()
      .filter(
        ({ kind, text }) =>
          TASK_KINDS.includes(kind) && parseMemoryCommand(askedForm(text)?.prompt ?? '')?.verb !== 'forget',
      )
    return forgetCandidates(records, terms, false).length > 0
  }

  #confirmForget(items: MemoryItem[]): CommandResult {
    // Keeps the notes themselves, so a "yes" deletes those that were asked about and not the
    // result of a new search. An earlier question is replaced.
    this.#pendingForget = { items, at: Date.now() }
    return { status: 'confirm', text: confirmLine(items), memories: items }
  }

  async #forget(items: readonly MemoryItem[]): Promise<CommandResult> {
    // Traces go before their note, so a failure midway leaves the note to be found on the next
    // try. Memory is read again for each note, as the earlier deletions have changed it.
    for (const [done, note] of items.entries())
      for (const { id } of [...tracesOf(note, this.#memory.readMemory()), note])
        if (!(await this.#memory.forgetDurably(id)))
          return refused(`I could not forget ${countOf(items.length - done, 'note')}. Please try again.`)
    const text = `I forgot ${countOf(items.length, 'saved note')}.`
    return { status: 'forgotten', text, notice: this.#memory.takeMemorySyncNotice(), memories: [] }
  }

  async #dropGoals(ids: readonly string[]): Promise<CommandResult> {
    await this.#userModel.applyUserModelOps(ids.map((id) => ({ op: 'drop', id, ifUnconfirmed: true })))
    // Success is judged by reading the model again: one denied goal that is still open makes it a
    // failure.
    const isLeft = openUserGoals(this.#userModel.currentUserModel()).some(({ id }) => ids.includes(id))
    if (isLeft) return refused('I could not change that. Please try again.')
    return { status: 'forgotten', text: 'Okay, I dropped that.', memories: [] }
  }

  #answerFromModel(topic: UserModelTopic): CommandResult {
    const model = this.#userModel.currentUserModel()
    const guessed = openUserGoals(model).filter(({ confirmed }) => !confirmed)
    // Keeps no more guesses than `GUESSES_SAID`, so a denial doesn't drop goals beyond that
    // number.
    if (topic === 'goal' && guessed.length > 0)
      this.#guessedGoals = { ids: guessed.slice(0, GUESSES_SAID).map(({ id }) => id), at: Date.now() }
    const memories = topic === 'goal' ? this.#statements().filter(({ text }) => OWN_GOAL_RE.test(text)) : []
    const told = memories.length > 0 && `You told me: ${memories.map(({ text }) => text).join('; ')}.`
    // When saved notes tell a goal and the model has no open one, the notes stand alone. Otherwise
    // the model's answer follows them.
    const known = (!told || openUserGoals(model).length > 0) && userModelAnswer(model, topic)
    return { status: 'answered', text: [told, known].filter(Boolean).join(' '), memories }
  }

  #listLearned(): CommandResult {
    // Sorted before it is cut, so the six newest remain. A rule is recognised by the prefix of its
    // claim key.
    const memories = this.#statements()
      .filter((item) => learnedFact(item) || item.claimKey?.startsWith(RULE_CLAIM_PREFIX))
      .sort((a, b) => b.createdAt - a.createdAt)
      .slice(0, LEARNED_LISTED)
    const lines = memories.map(({ text }) => `• ${text}`)
    const text =
      lines.length > 0
        ? ['While working I learned:', ...lines].join('\n')
        : 'I haven’t learned anything on my own yet.'
    return { status: 'answered', text, memories }
  }
}
