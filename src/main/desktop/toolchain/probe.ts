import { statfs } from 'node:fs/promises'
import type { SystemName } from '../../../platform/operating-system.ts'
import { isShim } from './command-line-tools.ts'
import { findTool } from './find-tool.ts'
import { installHint } from './install-hint.ts'
import type { ProbeRunner, Variables } from './login-path.ts'

const VERSION_TIMEOUT_MS = 3000
const QUERY_TIMEOUT_MS = 2000

export const VERSIONED_TOOLS = 'node npm pnpm yarn bun git gh python3 codex claude brew tailscale'.split(' ')
const OTHER_TOOLS = ['xcode-select', 'xcrun', 'ssh']

export interface ProbedTool {
  /** Absent for a missing tool, which has `installHint` instead. */
  path?: string
  version?: string
  missing?: true
  installHint?: string
}

/** A fact that could not be read is undefined. */
export interface ToolchainProbe {
  platform: SystemName
  /** The folders that were searched, in order. */
  path: string[]
  /** Whether the login shell told its PATH. */
  loginShell: boolean
  tools: Record<string, ProbedTool>
  commandLineTools?: boolean
  admin?: boolean
  /** The Mac is enrolled in device management. */
  managed?: boolean
  freeDiskBytes?: number
}

type Known = Pick<ToolchainProbe, 'platform' | 'path' | 'loginShell' | 'commandLineTools'>

/** Finds the developer tools on the search path and asks each for its version. Never rejects. */
export async function probeTools(
  known: Known,
  run: ProbeRunner,
  env: Variables,
  diskPath: string,
): Promise<ToolchainProbe> {
  const { platform, path, commandLineTools } = known
  const query = (program: string, args: string[], timeoutMs = QUERY_TIMEOUT_MS) =>
    run(program, args, timeoutMs, env).catch(() => undefined)

  async function probe(name: string): Promise<[string, ProbedTool]> {
    const found = findTool(name, path, platform)
    if (!found || (commandLineTools === false && isShim(found))) return [name, { missing: true }]
    const output = VERSIONED_TOOLS.includes(name)
      ? await query(found, [name === 'tailscale' ? 'version' : '--version'], VERSION_TIMEOUT_MS)
      : ''
    const version = /\d+(?:\.\d+){1,3}/.exec(output ?? '')?.[0]
    return [name, { path: found, ...(version && { version }) }]
  }

  const tools = Object.fromEntries(await Promise.all([...VERSIONED_TOOLS, ...OTHER_TOOLS].map(probe)))
  const groups = platform === 'win32' ? undefined : await query('/usr/bin/id', ['-Gn'])
  const enrollment =
    platform === 'darwin' ? await query('/usr/bin/profiles', ['status', '-type', 'enrollment']) : undefined
  const disk = await statfs(diskPath).catch(() => undefined)
  const result: ToolchainProbe = {
    ...known,
    tools,
    admin: groups?.split(/\s+/).includes('admin'),
    managed: enrollment === undefined ? undefined : /MDM enrollment:\s*Yes/i.test(enrollment),
    freeDiskBytes: disk && disk.bavail * disk.bsize,
  }
  for (const [name, tool] of Object.entries(tools))
    if (tool.missing) tool.installHint = installHint(name, result)
  return result
}
