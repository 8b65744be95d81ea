/*
 * Collects what a prompt should know about the user: style, preferences, facts, skills and the
 * state of developer tools. `load` picks memory items first and publishes their chips at once,
 * then waits for skills, checks that the memory is still the one it read, and publishes the final
 * chips. `beginPersonalContext` keeps the running load as the current turn, which
 * `personalContextForAsk` reuses for the same ask. `withPersonalContext` then writes the result
 * into the prompt.
 */
import {
  DEV_TOOL_APP_RE,
  type DevToolsRequest,
  type DevToolsStateReply,
} from '../../../shared/coding/dev-tools.ts'
import type { ContextChip } from '../../../shared/island/records.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { isStatement, type MemoryItem } from '../../../shared/memory/item.ts'
import { isStyleItem } from '../../../shared/memory/style-item.ts'
import { relevantSkills, type SavedSkill } from '../../../shared/ranking/relevant-skills.ts'
import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import {
  isUserMemoryBlock,
  userMemoryBlock,
  userMemoryOverhead,
} from '../../shared/answer-style/prompt-block.ts'
import type { StyleInForce } from '../../shared/answer-style/style-in-force.ts'
import type { PageMemory } from '../../shared/memory/page-memory.ts'
import { memoryBlock } from '../../shared/memory/recall/blocks.ts'
import type { AskContext } from './questions/project-of-ask.ts'
import { selectMemoryForQuestion } from './questions/select.ts'
import { memoryChip } from './replies.ts'

/**
 * In characters, shared by the style block and the facts.
 */
const MEMORY_BUDGET = 1600
/**
 * Far above the budget, so that a trial block is measured at its own length and not at one already
 * cut to fit.
 */
const TRIAL_BLOCK_CAP = 10_000
const SKILLS_WAIT_MS = 1500
const UNLIMITED = Number.POSITIVE_INFINITY

const ABOUT_ANSWERS_RE =
  /\b(?:concise|brief|verbosity|explanations?|answer style|short answers|tone|step.by.step)\b/i
const ASK_RECORD_RE = phrase`^(?:(?:(?:you|i|we) )?asked\b|(?:a )?previous request\b|task:|outcome:)`
/**
 * Applied to facts that a task saved. "An invoice was sent" is dropped from such a source, but
 * stays if the user said it.
 */
const EVENT_RE =
  /\b(?:was|were) (?:added|created|sent|deleted|closed|opened|updated|removed|submitted|cancell?ed)\b/i

/** Asks whose answer may lie in what the developer tools do now. */
const CODE_WORK_RE = phrase`
  \b(?:xcode|simulators?|dev(?:elopment)? servers?|localhost|fastlane|gradle|metro|compil(?:e|es|ed|ing|ers?)|
  (?:my|the|this|last|latest|ios|app|release) builds?|builds? (?:fail(?:s|ed)?|errors?|logs?|broke|running)|stack traces?|
  (?:my|the) app (?:crash(?:es|ed)?|logs?))\b`

export interface PersonalContext {
  /** The prompt block of preferences and facts. Empty while memory is off. */
  memory: string
  skills: SavedSkill[]
  chips: ContextChip[]
  memoryIds: string[]
  /** What the developer tools do. Absent for an ask that doesn't concern them. */
  devTools?: string
  /** The block of the style that holds for this run only. */
  sessionStyle?: string
}

interface PersonalContextDeps {
  memory: PageMemory
  style: StyleInForce
  currentProject(): AskContext
  isPersonalMemoryAsk(ask: string): boolean
  getSkills?(): Promise<SavedSkill[]>
  getDevToolsState?(ask: string, request: DevToolsRequest): Promise<DevToolsStateReply>
}

/** Whether the item is a standing fact and not the report of an event. */
const contextFact = (item: MemoryItem) =>
  isStatement(item) &&
  !ASK_RECORD_RE.test(item.text) &&
  !(item.kind === 'fact' && item.source === 'task' && EVENT_RE.test(item.text))

const skillChip = ({ id, name, description, content }: SavedSkill): ContextChip => ({
  id: `skill-${id}`,
  kind: 'skill',
  text: name,
  detail: description || content,
  source: 'Your skills',
})

const blockOf = (items: readonly MemoryItem[], cap: number) =>
  memoryBlock(
    items.map((item) => ({ item, score: 1 })),
    cap,
  )

/** Gathers the preferences, facts and skills that fit an ask. */
export function createPersonalContext({ memory, style, getSkills, ...deps }: PersonalContextDeps) {
  // The promise is stored, not its result, so a caller that comes while the load is running shares
  // it.
  let turn: { ask: string; context: Promise<PersonalContext> } | null = null
  let turnCount = 0

  async function devToolsOf(ask: string): Promise<string | undefined> {
    // An ask that just names a developer app, such as "what is VS Code doing?", is sent on with
    // `code` false. A failed read counts as no state.
    const code = CODE_WORK_RE.test(ask)
    if (!code && !DEV_TOOL_APP_RE.test(ask)) return undefined
    const reply = await deps.getDevToolsState?.(ask, { code }).catch(() => undefined)
    if (reply?.kind !== 'state') return undefined
    // The first line is Jarn's own. The others quote logs.
    const [heading, ...lines] = reply.fact.split('\n')
    return `${heading}\n${wrapUntrusted('developer tools', lines.join('\n'))}`
  }

  function selectItems(ask: string, budget: number): MemoryItem[] {
    // While style memory is on, the style block covers these items, and listing them here would
    // repeat them.
    const isOutsideStyle = (item: MemoryItem) => !style.styleMemoryOn() || !isStyleItem(item)
    // The limit is off because the filters run afterwards: a limit here could fill up with items
    // that they then drop.
    const preferences = memory
      .retrieveMemory({ ask }, { mode: 'records', scope: 'global', kinds: ['preference'], limit: UNLIMITED })
      .map(({ item }) => item)
      .filter((item) => isOutsideStyle(item) && contextFact(item) && ABOUT_ANSWERS_RE.test(item.text))
      .sort((a, b) => Number(b.pinned) - Number(a.pinned) || b.createdAt - a.createdAt)
    // An ask about memory itself may also recall events and records of past asks, which other asks
    // don't get.
    const isAboutMemory = deps.isPersonalMemoryAsk(ask)
    const recalled = selectMemoryForQuestion(memory, ask, deps.currentProject()).filter(
      (item) => isOutsideStyle(item) && (isAboutMemory || contextFact(item)),
    )
    // At most seven items. Preferences stand first, so they get the budget first. The set drops an
    // item that both lists hold as the same object.
    const selected = [...new Set([...preferences.slice(0, 3), ...recalled.slice(0, 4)])]
    // The block counts a line break after its last line too.
    return selected.filter((_, at) => blockOf(selected.slice(0, at + 1), TRIAL_BLOCK_CAP).length < budget)
  }

  async function load(ask: string, publish?: (patch: IslandState) => void): Promise<PersonalContext> {
    // Taken before anything is read, so that the check after the wait covers all that was read.
    const isOwned = memory.memoryMutationOwnership()
    const styleOn = style.styleMemoryOn()
    const state = style.currentStyle()
    // An overhead of 400 leaves 1,200 for facts. One above 1,600 leaves 0, and then no item is
    // selected, since no length is below 0.
    const budget = Math.max(0, MEMORY_BUDGET - (styleOn ? userMemoryOverhead(state, ask) : 0))
    const included = selectItems(ask, budget)
    const facts = blockOf(included, budget)
    const block = styleOn ? userMemoryBlock(state, ask, facts) : facts
    // Built apart from the facts, so that a style set for this run still reaches the prompt while
    // memory is off.
    const sessionStyle = userMemoryBlock(style.currentStyle({ includeDurable: false }), ask)
    // Events recalled for an ask about memory go into the prompt but get no chip.
    const memoryChips = included.filter(contextFact).map(memoryChip)
    publish?.({ contextChips: memoryChips, contextLoading: true })
    // Started before the wait for skills so that both run side by side, and awaited after the
    // chips are out, so a slow read doesn't delay them.
    const devToolsRead = devToolsOf(ask)

    const skills = await settledWithin(
      async () => relevantSkills(ask, (await getSkills?.()) ?? []),
      SKILLS_WAIT_MS,
      [],
    )
    // The memory changed hands during the wait, for example by a wipe. What was selected before
    // must not reach the prompt or the island.
    if (!isOwned()) {
      publish?.({ contextChips: [], contextLoading: false })
      return { memory: '', skills: [], chips: [], memoryIds: [] }
    }
    const isOn = memory.memoryEnabled()
    const chips = [...(isOn ? memoryChips : []), ...skills.map(skillChip)]
    publish?.({ contextChips: chips, contextLoading: false })
    const memoryIds = included.map(({ id }) => id)
    const devTools = await devToolsRead
    return {
      memory: isOn ? block : '',
      skills,
      chips,
      memoryIds,
      ...(sessionStyle && { sessionStyle }),
      ...(devTools && { devTools }),
    }
  }

  function dropPersonalContext(): void {
    turn = null
    // Raising the count silences the `publish` of a load that is still running. Its promise still
    // resolves.
    turnCount++
  }

  return {
    dropPersonalContext,

    /** Starts the context of a new ask. That of an earlier ask publishes nothing more. */
    beginPersonalContext(ask: string, sink: (patch: IslandState) => void): Promise<PersonalContext> {
      dropPersonalContext()
      // Must be read before `load` starts, because `load` publishes its first chips before it
      // returns.
      const own = turnCount
      turn = { ask, context: load(ask, (patch) => own === turnCount && sink(patch)) }
      return turn.context
    },

    // Another ask gets a load of its own, which publishes nothing and doesn't replace the current
    // turn.
    personalContextForAsk: (ask: string): Promise<PersonalContext> =>
      turn?.ask === ask ? turn.context : load(ask),

    /** Appends the context to a prompt and marks its memories as used. */
    withPersonalContext(existing: string, context: PersonalContext): string {
      const text = context.memory || context.sessionStyle
      // With memory off the ids may still be filled in, but the block is empty, and unused items
      // must not count as used.
      if (context.memory) memory.noteMemoryUse(context.memoryIds)
      const skills = context.skills.map(({ name, content }) => `### ${name}\n${content}`).join('\n\n')
      return [
        existing,
        text &&
          (isUserMemoryBlock(text)
            ? text
            : `RECALLED USER CONTEXT (past preferences and facts; may be outdated):\n${text}`),
        skills &&
          `RELEVANT USER SKILLS (apply where relevant; the current request takes precedence):\n${skills}`,
        context.devTools,
      ]
        .filter(Boolean)
        .join('\n\n')
    },
  }
}
