import { mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { withBrief } from '../../../shared/coding/hand-off-brief.ts'
import {
  transcriptFolder,
  transcriptValues,
} from '../../desktop/terminals/agent-files/claude/project-folders.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import { commonProjectRoots } from '../../projects/registry/common-roots.ts'
import { readText } from '../../storage/read-files.ts'
import type { StartableAgent } from '../agent-programs.ts'
import { cleanHandoffPrompt } from './prompts.ts'
import { agentStarted, type RunningAgent } from './running-agents.ts'
import { type StartDeps, type StartRequest, type StartResult, startInProject } from './start-in-project.ts'

const PROMPTS_FOLDER = 'jarn-prompts'
const PROMPT_MAX_AGE_MS = 60 * 60_000
/** A long prompt can stand before the first row that tells how the session was started. */
const HEAD_BYTES = 128 * 1024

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

/** `claude --continue` ends at once in a folder where only scripts and editors have used Claude Code. */
export async function canContinueClaude(home: string, dir: string): Promise<boolean> {
  const folder = transcriptFolder(home, dir)
  for (const name of await readdir(folder)) {
    if (!name.endsWith('.jsonl')) continue
    const head = (await readText(join(folder, name), HEAD_BYTES)) ?? ''
    // Older transcripts don't tell.
    const [entrypoint = ''] = transcriptValues(head, 'entrypoint')
    if (!entrypoint.startsWith('sdk')) return true
  }
  return false
}

/** Removes the prompts whose line never ran, as in a window that was closed at once. */
async function removeOldPrompts(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    const { mtimeMs } = await stat(path)
    if (Date.now() - mtimeMs > PROMPT_MAX_AGE_MS) await rm(path, { force: true })
  }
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
    await removeOldPrompts(folder).catch(() => {})
    const file = join(folder, `${crypto.randomUUID()}.txt`)
    await writeFile(file, prompt, { mode: 0o600, flag: 'wx' })
    return file
  }

  const startOnMac = (request: StartRequest, openWindow: StartDeps['openWindow']): Promise<StartResult> =>
    startInProject(request, {
      terminals,
      openWindow,
      raise: ({ tty, app }: RunningAgent) => terminals.ttyIo.raise(tty, app),
      hasTranscript: async (agent, dir) => agent === 'claude-code' && canContinueClaude(home, dir),
    })

  return async function handOff(
    { brief, ...request }: HandOffRequest,
    openWindow: StartDeps['openWindow'],
  ): Promise<HandOffResult> {
    const prompt = await promptFor(brief, request.dir)
    const promptFile = prompt ? await writePrompt(prompt) : undefined
    const start = { ...request, ...(promptFile && { promptFile }) }
    // The shell that starts the agent removes the file, and may still be about to read it.
    let isShellsOwn = false
    try {
      const started = await (startOnWindows?.(start) ?? startOnMac(start, openWindow))
      isShellsOwn = started.ok
      if (!started.ok) return started
      const isRunning =
        !!startOnWindows || (await agentStarted(terminals.processes, request.agent, started.tty))
      return { ...started, isRunning }
    } finally {
      if (promptFile && !isShellsOwn) await rm(promptFile, { force: true })
    }
  }
}
