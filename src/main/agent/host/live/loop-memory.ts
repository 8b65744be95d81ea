import type { LoopEvent } from '../../../../shared/loop/events.ts'
import type { MemoryRow } from '../../../../shared/loop/situation.ts'
import { TASK_KINDS } from '../../../../shared/memory/item.ts'
import { keywordsOf, tokenizeForScore } from '../../../../shared/memory/keywords.ts'
import type { EdgeClientDeps } from '../../../backend/call-frame.ts'
import { callEdgeJson, LEARN_SPEC } from '../../../backend/calls.ts'
import type { MemoryRuntime } from '../../../memory/runtime/memory-runtime.ts'
import type { Outflows } from '../../../safety/outflow/outflows.ts'
import { type AiEnvSources, createAiEnvCache } from '../../situation/ai-env/cache.ts'
import { memoryRows, situationMemory } from '../../tools/memory/memory-rows.ts'
import { memoryWriteTool } from '../../tools/memory/memory-write-tool.ts'
import { createFactFinder, createMainMemoryWriter } from '../../tools/memory/memory-writer.ts'
import type { AskHook } from '../base/deps.ts'
import { heardNamesHook } from './heard-names-hook.ts'
import { learnHook } from './learn-hook.ts'

const AI_PREFERENCE_ROWS = 40

interface LoopMemoryDeps {
  memory: MemoryRuntime
  access: EdgeClientDeps
  aiTools: AiEnvSources
  emit(event: LoopEvent): void
}

export type LoopMemory = ReturnType<typeof createLoopMemory>

/** Everything that the agent loop reads from memory and writes to it. */
export function createLoopMemory({ memory, access, aiTools, emit }: LoopMemoryDeps) {
  /** Unlimited, because a limit before the words are compared would lose matches in a large store. */
  async function currentRecords() {
    const scope = await memory.scope()
    return scope ? memory.retrieve({ limit: Number.POSITIVE_INFINITY }, scope) : null
  }

  /** Resolves to null while memory is off. */
  async function search(query: string, limit: number): Promise<MemoryRow[] | null> {
    const records = await currentRecords()
    return records && memoryRows(records, query, limit)
  }

  async function forSituation(query: string, limit: number) {
    const records = await currentRecords()
    return records && situationMemory(records, query, limit)
  }

  /** A record of an earlier ask only tells what was opened, not which AI tool the user wants. */
  async function searchStatements(query: string): Promise<MemoryRow[] | null> {
    const statements = (await currentRecords())?.filter(({ item }) => !TASK_KINDS.includes(item.kind))
    return statements ? memoryRows(statements, query, AI_PREFERENCE_ROWS) : null
  }

  const aiEnv = createAiEnvCache({ ...aiTools, memory: searchStatements })
  const aiEnvHook: AskHook = {
    prewarm() {
      void memory.catchUp()
      void aiEnv.get()
    },
    async beforeAsk() {
      await memory.catchUp()
      await aiEnv.readPrefs()
    },
  }

  return {
    search,
    forSituation,
    aiEnv: aiEnv.get,

    /** Whether a current memory has this id or holds all these words. Resolves to null while memory is off. */
    async memoryHas(query: string): Promise<boolean | null> {
      const records = await currentRecords()
      const words = keywordsOf(query)
      const holdsWords = (own: Set<string>) => words.length > 0 && words.every((word) => own.has(word))
      return records?.some(({ item }) => item.id === query || holdsWords(tokenizeForScore(item.text))) ?? null
    },

    writeTool: memoryWriteTool({
      scope: memory.scope,
      write: createMainMemoryWriter(memory),
      factsNamed: createFactFinder(memory),
    }),

    hooks: (outflow: Outflows['of']): AskHook[] => [
      aiEnvHook,
      heardNamesHook(emit),
      learnHook({
        async mayLearn(askId) {
          const reading = await outflow(askId).readings.get()
          return !!reading && !reading.orders.includes('private')
        },
        memoryState: memory.state,
        emit,
        async learn(body) {
          const reply = await callEdgeJson({ body }, access, {}, LEARN_SPEC)
          return reply.ok ? reply.body : null
        },
      }),
    ],
  }
}
