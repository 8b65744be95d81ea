/*
 * Writes what a model is told about the coding agents' files: a list of past Codex sessions, and a
 * note for a task whose goal names Codex or Claude. Both describe a session through factsOf, which
 * masks the user's words before it shortens them. listCodexSessions reads the rollouts itself and
 * leaves the fencing to its caller, while agentCliContextNote takes its sessions from the given
 * scan and fences them itself.
 */
import { join } from 'node:path'
import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { redactText } from '../../../../shared/redaction/scrub/scrub.ts'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { claudeHome } from '../../../desktop/terminals/agent-files/claude/project-folders.ts'
import { parseRollout, windows } from '../../../desktop/terminals/agent-files/codex/rollout.ts'
import { rolloutDays } from '../../../desktop/terminals/agent-files/codex/rollout-files.ts'
import { statusOf } from '../../../storage/read-files.ts'

const DEFAULT_LIMIT = 20
const LIMIT_MAX = 50
const ACTIVE_MAX = 5

/**
 * Has to run before a text is shortened: a secret cut in half might no longer be recognised and
 * masked.
 */
const safe = (text: string) => redactText(text, Number.POSITIVE_INFINITY)

/** "working, gpt-5, last ask "Add a cart"" */
const factsOf = ({ state, model, lastUserAsk }: AgentSession, askChars: number): string =>
  [state, model, lastUserAsk && `last ask "${safe(lastUserAsk).slice(0, askChars)}"`]
    .filter(Boolean)
    .join(', ')

/**
 * Keeps the first 16 characters of the ISO time: 2026-03-04T09:15:30.000Z becomes 2026-03-04
 * 09:15, in UTC.
 */
const utcMinute = (at: number) => new Date(at).toISOString().slice(0, 16).replace('T', ' ')

/** Lists the recent Codex sessions for a model, whatever their age. */
export async function listCodexSessions(
  root: string,
  isBlockedPath: (path: string) => boolean,
  limit = DEFAULT_LIMIT,
): Promise<string> {
  const max = clamp(limit, 1, LIMIT_MAX)
  const files: string[] = []
  for await (const day of rolloutDays(root)) {
    files.push(...day)
    // Gathers more files than the limit, as some may be blocked, unreadable or repeat a session.
    // With a limit of 8 it stops after the day that brings the count above 24.
    if (files.length > 3 * max) break
  }
  const sessions = new Map<string, AgentSession>()
  for (const path of files) {
    const status = await statusOf(path)
    if (!status?.isFile()) continue
    const session = parseRollout(await windows(path, status.size), status.mtimeMs)
    // Blocked folders are left out before the cut to the limit, so they take no places. For a
    // repeated session id, the first file in the list wins.
    if (session && !isBlockedPath(session.projectPath) && !sessions.has(session.sessionId))
      sessions.set(session.sessionId, session)
  }
  if (sessions.size === 0) return `No Codex sessions were found in ${root}.`
  const lines = [...sessions.values()]
    .sort((one, other) => other.updatedAt - one.updatedAt)
    .slice(0, max)
    .map((session) => {
      const { updatedAt, projectName, projectPath } = session
      return `${utcMinute(updatedAt)} ${projectName} (${projectPath}; ${factsOf(session, 100)})`
    })
  return `Codex sessions on this Mac, newest first (from ${root}, read-only):\n${lines.join('\n')}`
}

interface NoteDeps {
  home: string
  codexHome: string
  /** The sessions that were active in the last 15 minutes. */
  scan(): Promise<AgentSession[]>
}

/** Tells a background task that names a coding agent where that agent keeps its files. */
export async function agentCliContextNote(
  goal: string,
  { home, codexHome, scan }: NoteDeps,
): Promise<string> {
  const sentences: string[] = []
  if (/\bcodex\b/i.test(goal)) {
    // A scan that fails counts as one without sessions, so the paths still reach the task.
    const active = (await scan().catch(() => [])).slice(0, ACTIVE_MAX)
    const listed = active.map((session) => `${session.projectName} (${factsOf(session, 80)})`)
    sentences.push(
      `Codex's configuration is ${join(codexHome, 'config.toml')} and its sessions are in ${join(codexHome, 'sessions')}.`,
      'Read them with the terminal, for example with cat or ls; they are not project files.',
      listed.length > 0
        ? `Codex sessions active on this Mac in the last 15 minutes: ${wrapUntrusted('codex sessions', listed.join('; '))}`
        : 'No Codex session on this Mac was active in the last 15 minutes.',
    )
  }
  // Matches "claude", "Claude Code" and "claudecode", but not "claudes".
  if (/\bclaude(?: ?code)?\b/i.test(goal)) {
    const folder = claudeHome(home)
    sentences.push(
      `Claude Code's settings are in ${folder} and its project sessions on this Mac in ${join(folder, 'projects')}.`,
    )
  }
  if (sentences.length === 0) return ''
  sentences.push(
    "A session or a setting on another machine lies in that machine's own home folder: look there over ssh, and never cite this Mac's file as the other machine's.",
  )
  // The leading space lets the note follow other text directly; a goal that names neither agent
  // has already returned an empty text.
  return ` ${sentences.join(' ')}`
}
