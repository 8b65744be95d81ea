import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { withBrief } from '../../../shared/coding/hand-off-brief.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import { commonProjectRoots } from '../../projects/registry/common-roots.ts'
import type { StartableAgent } from '../agent-programs.ts'
import { cleanHandoffPrompt } from './prompts.ts'
import { agentStarted, type RunningAgent } from './running-agents.ts'
import { type StartDeps, type StartRequest, type StartResult, startInProject } from './start-in-project.ts'

const PROMPTS_FOLDER = 'jarn-prompts'

export interface HandOffRequest {
  agent: StartableAgent
  dir: string
  /** What the agent is to do. Without it the agent only opens. */
  brief?: string
  newWindow?: boolean
  wantTty?: string
}

/** `isRunning` tells whether the agent was seen in the foreground of the tab. */
export type HandOffResult =
  Exclude<StartResult, { ok: true }> | (Extract<StartResult, { ok: true }> & { isRunning: boolean })

interface HandOffDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  terminals: StartDeps['terminals'] & Pick<Terminals, 'ttyIo'>
  /** Starts the agent on Windows. */
  startOnWindows?(request: StartRequest): Promise<StartResult>
}

/** The transcripts of a folder lie in a folder named after it. A long name ends in a hash, and is not looked for. */
async function hasClaudeTranscript(home: string, dir: string): Promise<boolean> {
  const projects = join(process.env.CLAUDE_CONFIG_DIR || join(home, '.claude'), 'projects')
  const files = await readdir(join(projects, dir.replace(/[^a-z\d]/gi, '-')))
  return files.some((name) => name.endsWith('.jsonl'))
}

export type HandOff = ReturnType<typeof createHandOff>

/** Gives work to a coding agent that it starts in a terminal. */
export function createHandOff({ os, terminals, startOnWindows }: HandOffDeps) {
  const home = os.homeFolder

  async function promptFor(brief: string | undefined, dir: string): Promise<string | null> {
    const prompt = cleanHandoffPrompt(brief)
    const entries = (await readdir(dir).catch(() => [])).filter((name) => !name.startsWith('.'))
    if (!prompt || entries.length === 0) return prompt
    const isRoot = commonProjectRoots(os).includes(dir)
    return withBrief(isRoot ? 'root' : 'existing', prompt, basename(dir))
  }

  async function writePrompt(prompt: string): Promise<string> {
    const folder = join(tmpdir(), PROMPTS_FOLDER)
    await mkdir(folder, { recursive: true, mode: 0o700 })
    const file = join(folder, `${crypto.randomUUID()}.txt`)
    await writeFile(file, prompt, { mode: 0o600, flag: 'wx' })
    return file
  }

  return async function handOff(
    { brief, ...request }: HandOffRequest,
    openWindow: StartDeps['openWindow'],
  ): Promise<HandOffResult> {
    const prompt = await promptFor(brief, request.dir)
    const promptFile = prompt ? await writePrompt(prompt) : undefined
    const start = { ...request, ...(promptFile && { promptFile }) }
    if (startOnWindows) {
      const started = await startOnWindows(start)
      return started.ok ? { ...started, isRunning: true } : started
    }
    const started = await startInProject(start, {
      terminals,
      openWindow,
      raise: ({ tty, app }: RunningAgent) => terminals.ttyIo.raise(tty, app),
      hasTranscript: async (agent, dir) => agent === 'claude-code' && hasClaudeTranscript(home, dir),
    })
    const isRunning = started.ok && (await agentStarted(terminals.processes, request.agent, started.tty))
    // The shell reads the file before it starts the agent, and may still be about to.
    if (promptFile && (isRunning || !started.ok)) await rm(promptFile, { force: true })
    return started.ok ? { ...started, isRunning } : started
  }
}
