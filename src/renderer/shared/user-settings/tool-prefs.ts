/*
 * Keeps a map from task category to the tool the user prefers. It is read from the backend, then
 * adjusted locally when an ask reveals a newer preference, so the next read needn't wait for the
 * backend to catch up.
 */
import type { ChoiceOperation } from '../../../shared/backend/protocol/user-choices.ts'
import { z } from '../backend/schema.ts'
import type { VibeMemory } from './vibe-memory.ts'

/** What an ask revealed about the user's tool for a category of tasks. */
interface VibeIntent {
  intent: string
  category?: string
  toolKey?: string
  url?: string
  ok: boolean
}

const ToolsReply = z.object({ tools: z.record(z.string(), z.unknown()).catch({}) })
const ToolPref = z.object({ tool_key: z.string().min(1) })

function readTools(body: unknown): Map<string, string> | undefined {
  const tools = ToolsReply.safeParse(body).data?.tools
  return (
    tools &&
    new Map(
      Object.entries(tools).flatMap(([category, tool]) => {
        const pref = ToolPref.safeParse(tool).data
        return pref ? [[category, pref.tool_key]] : []
      }),
    )
  )
}

/** The user's preferred tool for each category of tasks. */
export function createToolPrefs(memory: VibeMemory) {
  const tools = memory.remember<ReadonlyMap<string, string>>()
  return {
    async fetchUserToolPrefs(): Promise<ReadonlyMap<string, string>> {
      return (await memory.read(tools, { route: '', body: { op: 'prefs' } }, readTools)) ?? new Map()
    },

    async recordVibeIntent({ intent, category, toolKey, url, ok }: VibeIntent): Promise<void> {
      // Taken before the call, so that keep can tell whether the slot changed while the call was
      // under way.
      const { version } = tools
      const body: ChoiceOperation = { op: 'record', intent, category, tool_key: toolKey, url, ok }
      const reply = await memory.call({ route: '', body })
      const { last } = tools
      // Without a loaded map, this one category would pass for the full list. Passing on last.at
      // keeps the map's age, so recording doesn't delay the next real read.
      if (reply && last && category && toolKey)
        tools.keep(new Map(last.value).set(category, toolKey), last.at, version)
    },
  }
}
