import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { FoundServer } from '../contract/added-servers.ts'
import type { Catalog } from '../contract/catalog.ts'
import { matchCatalog, safeRemoteUrl } from './server-address.ts'

const APPS = [
  { name: 'Claude Desktop', path: 'Library/Application Support/Claude/claude_desktop_config.json' },
  { name: 'Claude Code', path: '.claude.json' },
  { name: 'Cursor', path: '.cursor/mcp.json' },
]
const MAX_FILE_BYTES = 16 * 1024 * 1024
const MAX_PROJECTS = 500
const MAX_NAME_CHARS = 60
const REMOTE_TRANSPORTS = ['', 'sse', 'http', 'streamable-http', 'streamable_http', 'streamablehttp']

/** A name from outside as one line of plain text. */
export const cleanName = (name: string, max = MAX_NAME_CHARS): string =>
  oneLine(name.replace(/[–—]/g, '-'), max).trim()

/** Returns undefined when the file is missing, too large or no JSON. */
async function readSettings(path: string): Promise<unknown> {
  try {
    const { size } = await stat(path)
    return size > MAX_FILE_BYTES ? undefined : parseJson(await readFile(path, 'utf8'))
  } catch {
    return undefined
  }
}

type RemoteServer = Pick<FoundServer, 'name' | 'url' | 'transport'>

function remoteServer(name: string, raw: unknown): RemoteServer | undefined {
  const settings = asObject(raw)
  // The app starts these as programs of its own.
  if (!settings || 'command' in settings || 'args' in settings) return undefined
  const transport = textOr(settings.type, textOr(settings.transport, '')).toLowerCase()
  const url = safeRemoteUrl(settings.url ?? settings.serverUrl)
  if (!url || !REMOTE_TRANSPORTS.includes(transport)) return undefined
  return {
    name: cleanName(name) || new URL(url).hostname,
    url,
    transport: transport === 'sse' ? 'sse' : 'http',
  }
}

/** The remote servers of a settings file, also those that it keeps for single projects. */
function remoteServers(settings: unknown): RemoteServer[] {
  const { mcpServers, projects } = asObject(settings) ?? {}
  const ofProjects = Object.values(asObject(projects) ?? {})
    .slice(0, MAX_PROJECTS)
    .map((project) => asObject(project)?.mcpServers)
  return [mcpServers, ...ofProjects].flatMap((servers) =>
    Object.entries(asObject(servers) ?? {}).flatMap(([name, raw]) => remoteServer(name, raw) ?? []),
  )
}

/** Finds the remote servers that other apps of the user are set up with. */
export async function foundServers(home: string, catalog: Catalog): Promise<FoundServer[]> {
  const found = new Map<string, FoundServer>()
  for (const app of APPS) {
    for (const server of remoteServers(await readSettings(join(home, app.path)))) {
      const key = server.url
      const known = found.get(key) ?? {
        ...server,
        key,
        sources: [],
        ...presentFields({ catalogId: matchCatalog(key, catalog)?.id }),
      }
      if (!known.sources.includes(app.name)) known.sources.push(app.name)
      found.set(key, known)
    }
  }
  return [...found.values()]
}
