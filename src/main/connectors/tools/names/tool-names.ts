import { createHash } from 'node:crypto'
import { trimChars } from '../../../../shared/util/trim-chars.ts'

const MAX_CHARS = 64
const HASH_CHARS = 8
const VALID = /^[a-z\d_]{1,64}$/

function withHash(name: string, mcpName: string): string {
  const hash = createHash('sha256').update(mcpName).digest('hex').slice(0, HASH_CHARS)
  return `${name.slice(0, MAX_CHARS - HASH_CHARS - 1)}_${hash}`
}

/** The name under which a model sees a tool. `namespaces` are the prefixes that the service's own tools have. */
export function namespacedToolName(
  service: string,
  mcpName: string,
  namespaces: readonly string[] = [],
): string {
  if (VALID.test(mcpName) && namespaces.some((prefix) => mcpName.startsWith(`${prefix}_`))) return mcpName
  const plain = trimChars(mcpName.toLowerCase().replace(/[^a-z\d]+/g, '_'), '_')
  const own = plain.startsWith(`${service}_`) ? plain.slice(service.length + 1) : plain
  const name = `${service}_${own || 'tool'}`
  return name.length <= MAX_CHARS ? name : withHash(name, mcpName)
}

/**
 * Names all tools of one service, by the server's own names. Names that would be the same, such as those of
 * "get-item" and "get_item", all get a hash, so that the order of the list never decides which tool a name runs.
 */
export function toolNames(
  service: string,
  mcpNames: readonly string[],
  namespaces?: readonly string[],
): Map<string, string> {
  const named = [...new Set(mcpNames)].map((mcpName) => ({
    mcpName,
    name: namespacedToolName(service, mcpName, namespaces),
  }))
  const uses = Map.groupBy(named, ({ name }) => name)
  return new Map(
    named.map(({ mcpName, name }) => [mcpName, uses.get(name)!.length > 1 ? withHash(name, mcpName) : name]),
  )
}
