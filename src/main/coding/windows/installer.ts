import { stripVTControlCharacters } from 'node:util'
import { messageOf } from '../../../shared/util/message-of.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import { AGENT_PROGRAMS, agentName, type StartableAgent } from '../agent-programs.ts'

const OUTPUT_MAX = 40_000
const SHOWN_MAX = 1500

interface AgentInstallResult {
  state: 'installed' | 'running' | 'failed'
  path?: string
  out: string
}

interface InstallerDeps {
  /** Runs a line and passes on its output. */
  run(line: string, onOut: (text: string) => void): Promise<{ code: number | null; timedOut: boolean }>
  probe(agent: StartableAgent): string | undefined
  hasNpm(): Promise<boolean>
}

interface Job {
  output: string
  result: Promise<AgentInstallResult>
}

/** An installer's output as a terminal would show it: a line that was redrawn keeps only its last state. */
export function installProgress(raw: string, max = SHOWN_MAX): string {
  const lines = stripVTControlCharacters(raw)
    .split('\n')
    .map(
      (line) =>
        line
          .split('\r')
          .findLast((part) => part.trim())
          ?.trimEnd() ?? '',
    )
  return lines
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
    .slice(-max)
}

/** Both agents install through npm, because their own installers are scripts that are downloaded and run. */
export const installLine = (agent: StartableAgent): string => {
  const { npmPackage } = AGENT_PROGRAMS[agent]
  return npmPackage ? `npm install -g ${npmPackage}` : ''
}

/** Installs each coding agent at most once at a time. Further calls wait for the same installation. */
export function createAgentInstaller({ run, probe, hasNpm }: InstallerDeps) {
  const jobs = new Map<StartableAgent, Job>()

  async function install(agent: StartableAgent, job: Job): Promise<AgentInstallResult> {
    if (!(await hasNpm().catch(() => false)))
      return {
        state: 'failed',
        out: `${agentName(agent)} installs with npm (\`${installLine(agent)}\`), and npm is not on this computer: install Node.js first, from https://nodejs.org/en/download.`,
      }
    const note = (text: string) => {
      job.output = (job.output + text).slice(-OUTPUT_MAX)
    }
    const { code, timedOut } = await run(installLine(agent), note).catch((error) => {
      note(`\n${messageOf(error)}`)
      return { code: null, timedOut: false }
    })
    const path = probe(agent)
    const out = installProgress(job.output)
    if (path) return { state: 'installed', path, out }
    const why = timedOut
      ? 'the install was stopped at its time limit'
      : `the installer exited ${code ?? 'abnormally'}`
    return {
      state: 'failed',
      out: `${why} and ${AGENT_PROGRAMS[agent].command} is still not found.\n${out}`.trim(),
    }
  }

  function begin(agent: StartableAgent): Job {
    const job: Job = { output: '', result: Promise.resolve({ state: 'failed', out: '' }) }
    jobs.set(agent, job)
    job.result = install(agent, job).finally(() => jobs.delete(agent))
    return job
  }

  return {
    running: (agent: StartableAgent) => jobs.has(agent),

    /** Waits for the installation, which goes on when the wait ends first. */
    async install(agent: StartableAgent, waitMs: number, signal: AbortSignal): Promise<AgentInstallResult> {
      const job = jobs.get(agent) ?? begin(agent)
      const done = await settledWithin(untilAborted(job.result, signal), waitMs, undefined)
      return done ?? { state: 'running', out: installProgress(job.output) }
    },
  }
}
