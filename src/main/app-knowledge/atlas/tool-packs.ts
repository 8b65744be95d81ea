import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SystemName } from '../../../platform/operating-system.ts'
import type { AtlasKnowledgePack } from '../../../shared/atlas/document.ts'
import { isToolId, parseAtlasKnowledgePack } from '../../../shared/atlas/validate/knowledge-pack.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'

const TOOL_PACKS_IN_MEMORY = 8
const TOOL_PACK_MAX_BYTES = 1_000_000

interface ToolPacksDeps {
  os: { name: SystemName }
  /** The places where the folder with the packs may be. */
  folders: readonly string[]
  maxPacks?: number
}

/** A pack file holds the keys of both systems. */
function withWindowsKeys(file: unknown): unknown {
  const pack = asObject(file)
  if (!pack) return file
  const commands = objectsOf(pack.commands).map(({ windowsKeys, ...row }) => ({ ...row, keys: windowsKeys }))
  return { ...pack, commands }
}

export type ToolPacks = ReturnType<typeof createToolPacks>

/** Reads the packs that ship with Jarn, one file for each tool, when they are first asked for. */
export function createToolPacks({ os, folders, maxPacks = TOOL_PACKS_IN_MEMORY }: ToolPacksDeps) {
  const packs = new Map<string, AtlasKnowledgePack>()
  const failed = new Set<string>()
  let folder: string | undefined

  function read(toolId: string): AtlasKnowledgePack | undefined {
    const began = performance.now()
    folder ??= folders.find((each) => existsSync(each))
    if (!folder) return undefined
    const text = readFileSync(join(folder, `${toolId}.json`), 'utf8')
    const file = text.length <= TOOL_PACK_MAX_BYTES ? parseJson(text) : undefined
    const result = parseAtlasKnowledgePack(os.name === 'win32' ? withWindowsKeys(file) : file)
    if (!result.ok) {
      console.warn(`[jarn-atlas] tool pack ${toolId} rejected: ${result.reason} at "${result.at}"`)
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
