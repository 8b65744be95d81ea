import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { AtlasKnowledgePack } from '../../../shared/atlas/document.ts'
import { isToolId, parseAtlasKnowledgePack } from '../../../shared/atlas/validate/knowledge-pack.ts'
import { parseJson } from '../../../shared/util/json.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'

const PACKS_IN_MEMORY = 8
const PACK_MAX_CHARS = 1_000_000

interface ToolPacksDeps {
  /** The places where the folder with the packs may be. */
  folders: readonly string[]
  maxPacks?: number
}

export type ToolPacks = ReturnType<typeof createToolPacks>

/** Reads the packs that ship with Jarn, one file for each tool, when they are first asked for. */
export function createToolPacks({ folders, maxPacks = PACKS_IN_MEMORY }: ToolPacksDeps) {
  const packs = new Map<string, AtlasKnowledgePack>()
  const failed = new Set<string>()
  let folder: string | undefined

  function read(toolId: string): AtlasKnowledgePack | undefined {
    const began = performance.now()
    folder ??= folders.find((each) => existsSync(each))
    if (!folder) return undefined
    const text = readFileSync(join(folder, `${toolId}.json`), 'utf8')
    const result = text.length <= PACK_MAX_CHARS ? parseAtlasKnowledgePack(parseJson(text)) : undefined
    if (!result?.ok) {
      console.warn(
        `[jarn-atlas] tool pack ${toolId} rejected: ${result ? `${result.reason} at "${result.at}"` : 'too large'}`,
      )
      return undefined
    }
    console.log(`[jarn-atlas] tool pack ${toolId} loaded in ${(performance.now() - began).toFixed(1)} ms`)
    return result.value
  }

  return {
    /** A file that could not be read is not tried again. */
    get(toolId: string): AtlasKnowledgePack | undefined {
      if (!isToolId(toolId) || failed.has(toolId)) return undefined
      let pack = packs.get(toolId)
      try {
        pack ??= read(toolId)
      } catch {
        // There is no such file.
      }
      if (pack) setNewest(packs, toolId, pack, maxPacks)
      else failed.add(toolId)
      return pack
    },
    /** The packs in memory, the most recently used first. */
    loaded: () => [...packs.values()].reverse(),
  }
}
