import { join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { codexHome, rolloutDays } from '../../desktop/terminals/agent-files/codex/rollout-files.ts'

const LSOF_LIMITS = { timeoutMs: 4000, maxBytes: 256_000 }

/** "idle": no process has the thread open. "unknown" also on systems that can't tell. */
type ThreadState = 'live' | 'idle' | 'unknown'

async function codexRolloutFiles(sessionId: string, home: string): Promise<string[]> {
  const files: string[] = []
  for await (const day of rolloutDays(join(codexHome(home), 'sessions')))
    files.push(...day.filter((file) => file.includes(sessionId)))
  return files
}

/** Whether a Codex process holds a thread open, and so takes the messages that are queued for it. */
export async function codexThreadProcess(
  os: Pick<OperatingSystem, 'run' | 'homeFolder'>,
  sessionId: string,
): Promise<ThreadState> {
  const files = await codexRolloutFiles(sessionId, os.homeFolder)
  if (files.length === 0) return 'unknown'
  const args = ['-w', '-F', 'pc', '--', ...files]
  const listed = await os.run('/usr/sbin/lsof', args, LSOF_LIMITS).catch(() => undefined)
  if (!listed) return 'unknown'
  if (/^c.*codex/im.test(listed.stdout)) return 'live'
  // lsof also fails when no process has the files open; it then prints nothing.
  return listed.code === 0 || (listed.code === 1 && !listed.stdout.trim()) ? 'idle' : 'unknown'
}
