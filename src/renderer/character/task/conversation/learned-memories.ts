/*
 * Writes what the loop learned from an ask into memory, but only while that memory is still the
 * one the ask began with. `noteAskSent` has to run first for an `askId`, since `saveLoopLearned`
 * looks up the guard it left and drops everything without one. Facts and rules are then written
 * independently, and each saved item is attached to the ask's turn. A rule that was not known
 * before also joins a short list of mentions, and the listeners are told.
 */
import type { MemoryItem } from '../../../../shared/memory/item.ts'
import { cleanLearnedRule, RULE_CLAIM_PREFIX, ruleClaimKey } from '../../../../shared/memory/learned.ts'
import { createListeners } from '../../../../shared/util/listeners.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import { parseStyleAsk } from '../../../shared/answer-style/parse.ts'
import { holdsAll } from '../../../shared/answer-style/preferences.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { SessionStore } from '../../../shared/work-sessions/session-store.ts'
import type { LearningMemory } from './memory-interfaces.ts'

const GUARDS_MAX = 16
const MENTIONS_MAX = 3

/** The memory that an ask started under. What the ask learns may go only there. */
interface LoopLearnGuard {
  scope: string
  wipe: number
  threadId?: string
}

/** Saves the facts and standing rules that the loop learns after an ask. */
export class LearnedMemories {
  /** New rules that the user has not been told about, oldest first. */
  pendingLearnedRuleMentions: string[] = []
  readonly #ruleListeners = createListeners<[]>('learned rule')
  /** Calls back when a rule waits to be mentioned. Returns an unsubscribe function. */
  readonly onLearnedRule = this.#ruleListeners.add
  readonly #memory: LearningMemory
  readonly #store: Pick<SessionStore, 'attachTurnMemories'>
  readonly #loopLearnGuards = new Map<string, LoopLearnGuard>()
  readonly #mentionedLearnedRuleKeys = new Set<string>()

  constructor(memory: LearningMemory, store: Pick<SessionStore, 'attachTurnMemories'>) {
    this.#memory = memory
    this.#store = store
  }

  noteAskSent(askId: string, threadId: string | undefined): void {
    const guard = {
      scope: this.#memory.memoryBridgeScope(),
      wipe: this.#memory.memoryWipeGeneration(),
      threadId,
    }
    setNewest(this.#loopLearnGuards, askId, guard, GUARDS_MAX)
  }

  saveLoopLearned(askId: string, facts: readonly string[], rules: readonly string[] = []): void {
    const guard = this.#loopLearnGuards.get(askId)
    // A guard noted at wipe count 3 no longer holds at 4, so a late result can't refill a memory
    // that was wiped after the ask was sent.
    if (!guard || !this.#holds(guard)) return
    const { scope, threadId, wipe } = guard
    const cleanRules = rules.flatMap((rule) => cleanLearnedRule(rule) ?? [])
    const writes = [
      ...facts.map((text) => () => this.#memory.loopMemoryWrite({ text, scope }, { threadId, wipe })),
      ...cleanRules.map((rule) => () => this.#persistLearnedStandingRule(rule, guard)),
    ]
    // Each write gets its own async call, so a slow one holds up none of the others.
    for (const write of writes)
      withoutWaiting(async () => {
        const note = await write()
        if (note) this.#store.attachTurnMemories(askId, [note])
      })
  }

  resetForAccount(): void {
    this.pendingLearnedRuleMentions = []
    this.#mentionedLearnedRuleKeys.clear()
    this.#loopLearnGuards.clear()
  }

  #holds({ scope, wipe }: LoopLearnGuard): boolean {
    return scope === this.#memory.memoryBridgeScope() && wipe === this.#memory.memoryWipeGeneration()
  }

  async #persistLearnedStandingRule(rule: string, guard: LoopLearnGuard): Promise<MemoryItem | null> {
    const memory = this.#memory
    if (!memory.memoryEnabled()) return null
    const key = ruleClaimKey(rule)

    const style = parseStyleAsk(rule)
    // A standalone style rule goes to the style memory and ends here, even when nothing was saved.
    // With style memory off it is stored as an ordinary preference below.
    if (style?.standalone && memory.style.styleMemoryOn()) {
      // Has to be read before the commit, which may itself change the style in force.
      const isNew = !holdsAll(memory.style.currentStyle().prefs, style.prefs)
      const [saved = null] = await memory.style.commitStyle(style.prefs, guard.threadId)
      if (saved && isNew && this.#holds(guard)) this.#queueMention(key, rule)
      return saved
    }

    // Also read before the write, or the new item could match itself. An item with `validTo` set
    // doesn't count, so a rule that has ended is new again.
    const existed = memory
      .readMemory()
      .some(
        ({ kind, claimKey, validTo, text }) =>
          kind === 'preference' &&
          !validTo &&
          claimKey?.startsWith(RULE_CLAIM_PREFIX) &&
          ruleClaimKey(text) === key,
      )
    const stored = await memory.rememberDurably({
      kind: 'preference',
      text: rule,
      entities: {},
      source: 'explicit',
      sourceLabel: 'Learned from your correction',
      claimKey: key,
      pinned: true,
      staleAt: null,
      threadId: guard.threadId,
    })
    // The guard is checked once more because the scope or wipe count may have changed during the
    // wait.
    if (stored && !existed && this.#holds(guard)) this.#queueMention(key, stored.text)
    return stored
  }

  #queueMention(key: string, text: string): void {
    if (this.#mentionedLearnedRuleKeys.has(key)) return
    this.#mentionedLearnedRuleKeys.add(key)
    // With a, b and c waiting, d leaves b, c and d. The key of a stays noted, so that rule isn't
    // queued again before a reset.
    this.pendingLearnedRuleMentions = [...this.pendingLearnedRuleMentions, text].slice(-MENTIONS_MAX)
    this.#ruleListeners.emit()
  }
}
