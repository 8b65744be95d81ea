import type { OperatingSystem } from '../../../platform/operating-system.ts'

interface ReapDeps {
  /** The process list as text: id, parent id and command on each line. */
  ps(): Promise<string>
  helperPaths: readonly string[]
  selfPid?: number
  kill?(pid: number, signal: 'SIGTERM'): void
  log?(line: string): void
}

/** The process list of a Mac, as `reapOrphanedHelpers` reads it. */
export async function listProcesses(os: Pick<OperatingSystem, 'run'>): Promise<string> {
  const { stdout } = await os.run('/bin/ps', ['-axww', '-o', 'pid=,ppid=,command='], { timeoutMs: 5000 })
  return stdout
}

/** Returns the helpers whose parent has exited, so that the init process has adopted them. */
function orphanedHelpers(list: string, helperPaths: readonly string[], selfPid: number): number[] {
  const pids: number[] = []
  for (const line of list.split('\n')) {
    const [, pid, parent, command = ''] = /^\s*(\d+)\s+(\d+)\s+(.*)$/.exec(line) ?? []
    const isHelper = helperPaths.some((path) => command === path || command.startsWith(`${path} `))
    if (isHelper && parent === '1' && Number(pid) !== selfPid) pids.push(Number(pid))
  }
  return pids
}

/** Kills the helpers that an earlier run left behind. Returns their process ids. */
export async function reapOrphanedHelpers(deps: ReapDeps): Promise<number[]> {
  const { ps, helperPaths, selfPid = process.pid, kill = process.kill, log = console.log } = deps
  let orphans: number[]
  try {
    orphans = orphanedHelpers(await ps(), helperPaths, selfPid)
  } catch {
    return []
  }
  const reaped = orphans.filter((pid) => {
    try {
      kill(pid, 'SIGTERM')
      return true
    } catch {
      return false
    }
  })
  if (reaped.length > 0) {
    log(
      `[jarn-desktop] helper-children: reaped ${reaped.length} orphaned helper(s) from a previous run: ${reaped.join(', ')}`,
    )
  }
  return reaped
}
