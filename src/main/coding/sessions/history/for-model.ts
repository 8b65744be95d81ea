import { join } from 'node:path'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { codexHome, shownCodexHome } from '../../transcripts/codex/rollout-files.ts'
import { createCodexSessions } from '../codex-sessions.ts'
import { agentCliContextNote, listCodexSessions } from './codex.ts'
import { searchClaudeHistory } from './search.ts'

const CLAUDE_SESSIONS_MAX = 4
const CODEX_SESSIONS_MAX = 8

/** What models are told of the coding agents' past work. */
export function createCodingHistory(home: string, isBlockedPath: (path: string) => boolean) {
  return {
    /** The sessions that fit the search words, fenced as outside text; empty when there are none. */
    async search(words: string): Promise<string> {
      const entries = await searchClaudeHistory({ home, isBlockedPath }, words, CLAUDE_SESSIONS_MAX)
      const lines = entries.map(({ updatedAt, project, folder, summary }) => {
        return `Claude Code in ${project} (${folder}), last written ${new Date(updatedAt).toISOString()}: ${summary}`
      })
      if (/\bcodex\b/i.test(words))
        lines.push(
          await listCodexSessions(join(codexHome(home), 'sessions'), isBlockedPath, CODEX_SESSIONS_MAX),
        )
      return lines.length > 0 ? wrapUntrusted('coding agents', lines.join('\n')) : ''
    },

    contextNote: (goal: string) =>
      agentCliContextNote(goal, {
        home,
        codexHome: shownCodexHome(home),
        async scan() {
          const sessions = await createCodexSessions(home).scanCodexSessions([])
          return sessions.filter(({ projectPath }) => !isBlockedPath(projectPath))
        },
      }),
  }
}
