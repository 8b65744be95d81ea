import { join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { CodingAgent } from '../../../shared/coding/live-work.ts'
import { asObject, numberOr, parseJson, textOr } from '../../../shared/util/json.ts'
import { claudeHome } from '../../desktop/terminals/agent-files/claude/project-folders.ts'
import { withoutEscapes } from '../../desktop/terminals/processes.ts'
import { entriesOf, isDir, readText } from '../../storage/read-files.ts'

const PS_LIMITS = { timeoutMs: 1500, maxBytes: 8_000_000 }
const LSOF_LIMITS = { timeoutMs: 2000, maxBytes: 512_000 }
const ANCESTOR_HOPS = 64

interface AgentProcess {
  ppid: number
  /** The whole command line. */
  args: string
}

export type ProcessTable = ReadonlyMap<number, AgentProcess>

/** What a running Claude Code process says about itself. */
export interface ClaudeProcess {
  pid: number
  sessionId: string
  /** "busy", "waiting", "idle" or "shell"; empty when the version does not write it. */
  status: string
  /** "permission prompt" or "input needed" while the status is "waiting". */
  waitingFor: string
  statusAt: number
}

/** The coding agent that a command line runs. */
export function agentProcKind(args: string): CodingAgent | null {
  const [program = '', script = ''] = args.trim().split(/\s+/)
  const nameOf = (path: string) => path.split(/[\\/]/).at(-1)!
  const name = nameOf(program).replace(/\.exe$/i, '')
  if (name === 'claude') return 'claude-code'
  if (name === 'codex') return 'codex'
  if (!['node', 'bun', 'deno'].includes(name)) return null
  if (script.includes('@anthropic-ai/claude-code/') || /^claude(?:\.js)?$/.test(nameOf(script)))
    return 'claude-code'
  return script.includes('@openai/codex/') || /^codex(?:\.js)?$/.test(nameOf(script)) ? 'codex' : null
}

/** The nearest first, without process 1. */
export function ancestorsOf(pid: number, processes: ProcessTable): number[] {
  const found: number[] = []
  let up = processes.get(pid)?.ppid ?? 0
  while (up > 1 && found.length < ANCESTOR_HOPS && !found.includes(up)) {
    found.push(up)
    up = processes.get(up)?.ppid ?? 0
  }
  return found
}

/** Null when the registry cannot be listed. */
async function claudeProcesses(home: string): Promise<Map<string, ClaudeProcess> | null> {
  const folder = join(claudeHome(home), 'sessions')
  if (!(await isDir(folder))) return null
  const names = (await entriesOf(folder)).map(({ name }) => name).filter((name) => /^\d+\.json$/.test(name))
  const texts = await Promise.all(names.map((name) => readText(join(folder, name))))
  const rows = texts.map((text) => asObject(parseJson(text ?? '')))
  // The file of a crashed process stays. When its session is resumed, two files name it, and the newer one holds.
  rows.sort((one, other) => numberOr(one?.startedAt, 0) - numberOr(other?.startedAt, 0))
  const processes = rows.flatMap((row): ClaudeProcess[] => {
    const [pid, sessionId] = [numberOr(row?.pid, 0), textOr(row?.sessionId, '')]
    if (!row || !Number.isInteger(pid) || pid <= 0 || !sessionId) return []
    return [
      {
        pid,
        sessionId,
        status: textOr(row.status, ''),
        waitingFor: textOr(row.waitingFor, ''),
        statusAt: numberOr(row.statusUpdatedAt, 0),
      },
    ]
  })
  return new Map(processes.map((each) => [each.sessionId, each]))
}

/** Reads which processes run, and which of them holds a session. */
export function createAgentProcesses(os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>) {
  return {
    claudeProcesses: () => claudeProcesses(os.homeFolder),

    /** Null on Windows, and when the processes cannot be listed. */
    async readProcTable(): Promise<ProcessTable | null> {
      if (os.name === 'win32') return null
      const args = ['-axww', '-o', 'pid=,ppid=,args=']
      const { code, stdout } = await os.run('/bin/ps', args, PS_LIMITS).catch(() => ({ code: 1, stdout: '' }))
      const rows = stdout.split('\n').flatMap((line): [number, AgentProcess][] => {
        const [, pid, ppid, command] = /^\s*(\d+)\s+(\d+)\s+(\S.*)$/.exec(line) ?? []
        return command ? [[Number(pid), { ppid: Number(ppid), args: command }]] : []
      })
      return code === 0 && rows.length > 0 ? new Map(rows) : null
    },

    /** The Codex process that holds each session's rollout open, by session id. */
    async codexHolders(files: ReadonlyMap<string, string>): Promise<Map<string, number>> {
      const holders = new Map<string, number>()
      if (files.size === 0) return holders
      // `lsof` also fails when some of the files are not open.
      const { stdout } = await os
        .run('/usr/sbin/lsof', ['-w', '-F', 'pcn', '--', ...files.values()], LSOF_LIMITS)
        .catch((error: { stdout?: string }) => ({ stdout: error.stdout ?? '' }))
      const sessionOf = new Map([...files].map(([sessionId, file]) => [file, sessionId]))
      let [pid, isCodex] = [0, false]
      for (const line of stdout.split('\n')) {
        const [field, value] = [line[0], line.slice(1)]
        if (field === 'p') [pid, isCodex] = [Number(value), false]
        else if (field === 'c') isCodex = /codex/i.test(value)
        else if (field === 'n' && isCodex && pid) {
          const sessionId = sessionOf.get(withoutEscapes(value))
          if (sessionId && !holders.has(sessionId)) holders.set(sessionId, pid)
        }
      }
      return holders
    },
  }
}

export type AgentProcesses = ReturnType<typeof createAgentProcesses>
