/*
 * Sends a user's request to an agent that already runs, by one of two ways. Codex gets it through
 * its queue command. For Claude Code the request is typed into the terminal, after checks that the
 * recorded process is still the same one and that its terminal can be found. The returned function
 * resolves only when the request was handed over.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { claudeHome } from '../../desktop/terminals/agent-files/claude/project-folders.ts'
import { ttyHostOf } from '../../desktop/terminals/tabs/tty-io.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { followUpRequest, sendCodexFollowUp } from './codex-queue.ts'
import { terminalAppsOf } from './raise-session.ts'
import { sessionTtys } from './session-ttys.ts'
import { createAgentTyping, type TypingDeps } from './typing.ts'

const PS_TIMEOUT_MS = 3000
const START_TOLERANCE_MS = 2000
const NOT_SENT = 'Your request has not been sent.'

interface FollowUpDeps {
  os: Pick<OperatingSystem, 'run' | 'homeFolder'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'findCli' | 'childPath'>
  terminals: TypingDeps
}

/** Returns the sender of the user's requests to coding agents that run already. It rejects with a message for the user. */
export function createFollowUps({ os, toolchain, terminals }: FollowUpDeps) {
  const typeIntoAgent = createAgentTyping(terminals)

  /** Another program can have got the number of a process that has ended. */
  async function isSameProcess({ sessionId, pid }: AgentSession): Promise<boolean> {
    // Claude Code's session file is named after the process number, and the session id in it must
    // match too.
    const folder = join(claudeHome(os.homeFolder), 'sessions')
    const row = asObject(parseJson(await readFile(join(folder, `${pid}.json`), 'utf8')))
    if (row?.sessionId !== sessionId) return false
    // Without a readable start time the matching session id has to suffice.
    const started = Date.parse(`${row.procStart} UTC`)
    // Only macOS has a date there.
    if (Number.isNaN(started)) return true
    // The fixed locale and time zone make `ps` print an English date in UTC, which `Date.parse`
    // can read and compare with `procStart`.
    const options = { timeoutMs: PS_TIMEOUT_MS, environment: { LC_ALL: 'C', TZ: 'UTC' } }
    const { stdout } = await os.run('/bin/ps', ['-o', 'lstart=', '-p', `${pid}`], options)
    // A difference of 2 seconds passes and 3 seconds do not. If `ps` prints nothing, the date is
    // NaN, the comparison is false and the process counts as ended.
    return Math.abs(Date.parse(`${stdout.trim()} UTC`) - started) <= START_TOLERANCE_MS
  }

  async function sendClaudeCodeFollowUp(session: AgentSession, text: string): Promise<void> {
    const request = followUpRequest(text)
    // A session file that can't be read, or a failing `ps`, counts as no longer running.
    if (!session.pid || !(await isSameProcess(session).catch(() => false)))
      throw new Error(`This Claude Code session is no longer running. ${NOT_SENT}`)
    const tty = (await sessionTtys(terminals.processes, [session])).get(session.sessionId)
    if (!tty) throw new Error(`Could not find the terminal for this Claude Code session. ${NOT_SENT}`)
    // Only a host app that is known and unsupported is refused here. Without a name the search
    // goes on with the apps that `terminalAppsOf` gives.
    if (session.hostApp && !ttyHostOf(session.hostApp))
      throw new Error(
        'Follow-ups reach Claude Code sessions running in Terminal or iTerm2. This one runs elsewhere; paste your request there yourself.',
      )
    const apps = terminalAppsOf(session.hostApp)
    for (const app of apps) {
      // Each outcome named below ends the loop. Any other one moves on to the next app, so the
      // request isn't typed a second time after a tab has taken it.
      const typed = await typeIntoAgent({ tty, app }, 'claude-code', request)
      if (typed === 'sent') return
      if (typed === 'suspended')
        throw new Error(`Claude Code is not in the foreground of its terminal. ${NOT_SENT}`)
      if (typed === 'asking') throw new Error(`Claude Code waits for an answer in its terminal. ${NOT_SENT}`)
      if (typed === 'writing')
        throw new Error(`You have begun to write in Claude Code. Send or delete that first. ${NOT_SENT}`)
      // `NOT_SENT` is missing here because the text already stands in the input line, and sending
      // it again would double it.
      if (typed === 'unsent')
        throw new Error(
          'Claude Code did not take the request, which stands in its input line. Press Return there.',
        )
    }
    throw new Error(
      `Could not find the ${apps.join(' or ')} tab running this Claude Code session. Paste your request there yourself; your text is still here.`,
    )
  }

  // Every agent other than Codex takes the Claude Code way.
  return (session: AgentSession, text: string): Promise<void> =>
    session.agent === 'codex'
      ? sendCodexFollowUp({ os, toolchain }, session, text)
      : sendClaudeCodeFollowUp(session, text)
}
