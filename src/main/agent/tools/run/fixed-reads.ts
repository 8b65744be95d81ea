/*
 * Maps a command line to a known read and runs that read's own program and arguments, never the
 * line itself. The recognisers are tried in turn: system probes, Docker, network lookups, then the
 * checks of a pull request. The first match decides the answer, even when its command fails, and a
 * line that none of them knows gives undefined. Failures come back as receipts that name the read
 * and, where there is one, the exit code.
 */
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { CommandResult, RunDeps } from './deps.ts'
import { dockerProbeFor } from './docker-probe.ts'
import { netReadFor, netReadText } from './net-reads.ts'
import { prChecksFor, prChecksText } from './pr-checks.ts'
import { repoFolder } from './shell-read.ts'
import {
  filterNetstatListening,
  memoryText,
  type ProbeKey,
  portsText,
  systemProbeFor,
  systemProbesFor,
} from './system-probes.ts'

/**
 * Applies to each program that is started, so a probe with several candidates can take a multiple
 * of it.
 */
const TIMEOUT_MS = 10_000

const failure = (label: string, result: CommandResult | null): ToolReceipt => ({
  ok: false,
  error: 'command_failed',
  out: result ? `${label} failed (exit ${result.code}): ${result.out}` : `${label} could not be started`,
})

async function systemProbe(
  deps: RunDeps,
  key: ProbeKey,
  line: string,
  signal: AbortSignal,
): Promise<ToolReceipt> {
  let result: CommandResult | null = null
  // Candidates for this system run in order until one gives a usable result. One that could not
  // start or that failed leads to the next.
  for (const [program = '', ...args] of systemProbesFor(deps.os.name, process.env.SystemRoot)?.[key] ?? []) {
    result = await deps.execOut(program, args, TIMEOUT_MS, { signal })
    // lsof exits with 1 when it finds nothing, and also when a process ends while it reads.
    const isListing = program.endsWith('/lsof') && result?.code === 1 && /^(?:COMMAND|$)/.test(result.out)
    // An lsof that exits with 1 still counts when its output is empty or starts with the COMMAND
    // header; any other non-zero exit moves on.
    if (!result || (result.code !== 0 && !isListing)) continue
    const text = /NETSTAT/.test(program) ? filterNetstatListening(result.out) : result.out
    return {
      ok: true,
      out: key === 'ports' ? portsText(text, line) : key === 'memory' ? memoryText(text) : text,
    }
  }
  // Describes the last candidate tried. If there was none, result is still null and the text says
  // that it could not be started.
  return failure(`the ${key} read`, result)
}

/** Runs the fixed command that stands for a line; undefined when there is none. Throws a MissingToolError. */
export async function fixedRead(
  deps: RunDeps,
  line: string,
  context: ToolRunContext,
): Promise<ToolReceipt | undefined> {
  const { signal } = context
  async function runTool(name: string, args: string[]) {
    await deps.toolchain.primeLoginPath()
    return deps.execOut(deps.toolchain.resolveExecutable(name), args, TIMEOUT_MS, { signal })
  }

  const key = systemProbeFor(line)
  if (key) return systemProbe(deps, key, line, signal)

  const docker = dockerProbeFor(line)
  if (docker) {
    const result = await runTool('docker', docker.args)
    // Docker output counts only with exit code 0, unlike the network lookup below, which hands any
    // exit code to netReadText.
    return result?.code === 0
      ? { ok: true, out: `${docker.label}:\n${result.out}` }
      : failure(docker.label, result)
  }

  const lookup = netReadFor(line)
  if (lookup) {
    const result = await runTool(lookup.tool, lookup.args)
    return result
      ? { ok: true, out: netReadText(lookup, result.out, result.code) }
      : failure(lookup.tool, result)
  }

  const checks = prChecksFor(line)
  if (!checks) return undefined
  const { pr, repo } = checks
  // With a named repository gh needs no checkout, so it runs in the home folder. Otherwise
  // repoFolder gives either the folder or a receipt that explains why there is none, and that
  // receipt is returned as it is.
  const folder = repo ? deps.os.homeFolder : await repoFolder(deps, context)
  if (typeof folder !== 'string') return folder
  const { out, why } = await deps.runGh(
    ['pr', 'view', pr, ...(repo ? ['--repo', repo] : []), '--json', 'statusCheckRollup'],
    { cwd: folder, signal, timeoutMs: TIMEOUT_MS },
  )
  // Without a named repository, the last part of the folder's path labels the answer. Empty text
  // means that no checks could be read, and why then supplies the reason.
  const text = prChecksText(out, pr, repo ?? deps.os.path.basename(folder))
  return text
    ? { ok: true, out: text }
    : { ok: false, error: 'command_failed', out: `gh pr view failed: ${why || 'it gave no answer'}` }
}
