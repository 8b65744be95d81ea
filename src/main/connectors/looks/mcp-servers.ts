import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { parse } from 'smol-toml'
import type { SurfaceInventory } from '../../../shared/connectors/surfaces.ts'
import { asObject } from '../../../shared/util/json.ts'

const MAX_FILE_BYTES = 16 * 1024 * 1024
const SERVER_NAME = /^[\w.:-]{1,64}$/

/** The settings of the user's assistants under the home folder, and where they list their servers. */
const CLIENTS = [
  { client: 'claude-code', path: '.claude.json', key: 'mcpServers' },
  { client: 'codex', path: '.codex/config.toml', key: 'mcp_servers' },
  {
    client: 'claude-desktop',
    key: 'mcpServers',
    path: 'Library/Application Support/Claude/claude_desktop_config.json',
  },
  { client: 'cursor', path: '.cursor/mcp.json', key: 'mcpServers' },
]

async function serversIn(path: string, key: string): Promise<string[]> {
  try {
    const file = await stat(path)
    if (!file.isFile() || file.size > MAX_FILE_BYTES) return []
    const text = await readFile(path, 'utf8')
    const settings: unknown = path.endsWith('.toml') ? parse(text) : JSON.parse(text)
    return Object.keys(asObject(asObject(settings)?.[key]) ?? {}).filter((name) => SERVER_NAME.test(name))
  } catch {
    // The user does not have this assistant, or has just begun to edit its settings.
    return []
  }
}

/** The MCP servers that the user's assistants are set up with, by assistant. */
export async function mcpInventory(home: string): Promise<SurfaceInventory['mcp']> {
  const found = CLIENTS.map(async ({ client, path, key }) => ({
    client,
    servers: await serversIn(join(home, path), key),
  }))
  return (await Promise.all(found)).filter(({ servers }) => servers.length > 0)
}
