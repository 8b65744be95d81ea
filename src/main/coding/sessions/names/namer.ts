import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { attempt } from '../../../../shared/util/attempt.ts'
import { asObject, numberOr, parseJson, textOr } from '../../../../shared/util/json.ts'
import { DurableFile } from '../../../storage/durable-file.ts'
import { cleanSessionName } from './fetch-name.ts'

const RETRY_AFTER_MS = 15 * 60_000
const NAMES_MAX = 400
const VERSION = 1

interface SessionName {
  title: string
  /** The digest of the summary that the name was made from. */
  hash: string
  at: number
}

interface NamerDeps {
  cachePath: string
  /** Returns an empty text when there is no name. */
  fetchName(session: AgentSession): Promise<string>
  onNamed(): void
}

const doneSummaryHash = (summary: string) => createHash('sha256').update(summary.trim()).digest('base64url')

export type SessionNamer = ReturnType<typeof createSessionNamer>

/** Names the finished sessions, once for each new summary, and keeps the names across restarts. */
export function createSessionNamer({ cachePath, fetchName, onNamed }: NamerDeps) {
  const file = new DurableFile(cachePath, { store: 'session names', mode: 0o600 })
  const names = new Map<string, SessionName>()
  const asked = new Map<string, string>()
  const failed = new Map<string, { hash: string; at: number }>()

  function save(): void {
    const newest = [...names].sort(([, one], [, other]) => other.at - one.at).slice(0, NAMES_MAX)
    file.write(JSON.stringify({ version: VERSION, names: Object.fromEntries(newest) }))
  }

  async function name(session: AgentSession, hash: string): Promise<void> {
    const { sessionId } = session
    asked.set(sessionId, hash)
    const title = await fetchName(session).catch(() => '')
    // A newer summary has been sent meanwhile.
    if (asked.get(sessionId) !== hash) return
    asked.delete(sessionId)
    if (!title) {
      failed.set(sessionId, { hash, at: Date.now() })
      console.log(`[jarn-desktop] session-names no usable name for ${sessionId.slice(0, 8)}`)
      return
    }
    failed.delete(sessionId)
    names.set(sessionId, { title, hash, at: Date.now() })
    save()
    onNamed()
  }

  // A missing or damaged file leaves the sessions without names until they are asked for again.
  const stored = asObject(parseJson(attempt(() => readFileSync(cachePath, 'utf8')) ?? ''))
  for (const [sessionId, entry] of Object.entries(asObject(stored?.names) ?? {})) {
    const row = asObject(entry)
    const [title, hash] = [cleanSessionName(textOr(row?.title, '')), textOr(row?.hash, '')]
    if (title && hash) names.set(sessionId, { title, hash, at: numberOr(row?.at, 0) })
  }

  return {
    erase(): void {
      names.clear()
      save()
    },

    /** Asks for the names that the list lacks. */
    observe(sessions: readonly AgentSession[]): void {
      for (const session of sessions) {
        const { sessionId, state, doneSummary } = session
        if (state !== 'done' || !doneSummary.trim()) continue
        const hash = doneSummaryHash(doneSummary)
        const failure = failed.get(sessionId)
        const mustWait = failure?.hash === hash && Date.now() - failure.at < RETRY_AFTER_MS
        if (names.get(sessionId)?.hash === hash || asked.get(sessionId) === hash || mustWait) continue
        void name(session, hash)
      }
    },

    withTitles: (sessions: readonly AgentSession[]): AgentSession[] =>
      sessions.map((session) => {
        const title = names.get(session.sessionId)?.title
        return title ? { ...session, title } : session
      }),
  }
}
