/*
 * Passes a user's request to a Codex thread through the `codex queue` command. The request is
 * checked and prefixed first, then the thread must not be known as idle, and only then is the
 * command looked up and run. Success needs both exit code 0 and a printed confirmation for this
 * very thread; anything else rejects with a text for the user.
 */
import { access } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { JARN_FOLLOW_UP_PREFIX } from '../../../shared/coding/follow-up.ts'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { codexThreadProcess } from './codex-thread.ts'

const FOLLOW_UP_MAX = 4000
const QUEUE_LIMITS = { timeoutMs: 20_000, maxBytes: 256_000 }
/**
 * Only hex digits and hyphens get through, so the id can stand unescaped in the pattern for the
 * confirmation below.
 */
const THREAD_ID = /^[\da-f-]{36}$/i
const REASON_MAX = 160
const NOT_SENT = 'Your request has not been sent.'

/** Throws when the text is empty or too long. */
export function followUpRequest(text: string): string {
  // The limit applies to the trimmed request, without the prefix that is added later.
  const request = text.trim()
  if (request && request.length <= FOLLOW_UP_MAX) return request
  throw new Error('Enter a request of up to 4,000 characters.')
}

/** What a running agent gets in place of the bare request. */
export const projectAgentPrompt = (text: string): string =>
  `${JARN_FOLLOW_UP_PREFIX}\n${followUpRequest(text)}`

interface QueueDeps {
  os: Pick<OperatingSystem, 'run' | 'homeFolder'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'findCli' | 'childPath'>
}

function refusal(output: string): Error {
  const lines = output.split('\n').map((line) => line.trim())
  // The last line that isn't blank serves as the reason: "a\nb\n\n" gives "b".
  const reason = lines.findLast(Boolean) ?? 'unknown error'
  console.warn('[jarn-project-session] codex queue failed', reason)
  return new Error(`Codex refused the message: ${cutCharsSafe(reason, REASON_MAX)}. ${NOT_SENT}`)
}

/** Hands a request to a Codex thread, which takes it as its next turn. Rejects with a message for the user. */
export async function sendCodexFollowUp(
  { os, toolchain }: QueueDeps,
  { sessionId, projectPath, pid }: AgentSession,
  text: string,
): Promise<void> {
  if (!THREAD_ID.test(sessionId)) throw new Error('This Codex task has an invalid identifier.')
  const message = projectAgentPrompt(text)
  // A known `pid` spares the lookup. Only a clear "idle" stops the request; "unknown" lets it go
  // on, since the lookup can't tell on every system.
  if (!pid && (await codexThreadProcess(os, sessionId)) === 'idle')
    throw new Error(
      'This Codex task is not open anywhere right now, so a message would wait unseen. Open the task in Codex first; your text is still here.',
    )
  // Must be awaited before `findCli` and `childPath`, which both come after it for that reason.
  await toolchain.primeLoginPath()
  const codex = toolchain.findCli('codex')
  if (!codex) throw new Error(`Codex is not installed where Jarn can find it. ${NOT_SENT}`)
  // A process can't start in a folder that is gone, so the home folder stands in for it.
  const cwd = await access(projectPath).then(
    () => projectPath,
    () => os.homeFolder,
  )
  const args = ['queue', '--thread', sessionId, '--message', message]
  const options = { ...QUEUE_LIMITS, cwd, environment: { PATH: toolchain.childPath() } }
  const result = await os.run(codex, args, options).catch((error) => {
    if (error.code === 'ETIMEDOUT')
      throw new Error(`Codex did not accept the message within 20 seconds. ${NOT_SENT}`)
    throw refusal(messageOf(error))
  })
  // A command that ran but failed resolves with its code, so it doesn't pass through the `catch`
  // above.
  if (result.code !== 0) throw refusal(result.stderr)
  if (new RegExp(`^Queued message \\S+ for thread ${sessionId}\\b`, 'im').test(result.stdout)) return
  // Logs the length alone, which keeps the output itself out of the log.
  console.warn(
    `[jarn-project-session] codex queue gave no confirmation in ${result.stdout.length} characters`,
  )
  // Leaves out `NOT_SENT`: the command ended with code 0, so the message may be in the queue, and
  // a blind retry could send it twice.
  throw new Error(
    'Codex did not confirm the message. Check the task before retrying; your text is still here.',
  )
}
