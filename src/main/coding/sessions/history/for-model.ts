import { join } from 'node:path'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { codexHome, shownCodexHome } from '../../../desktop/terminals/agent-files/codex/rollout-files.ts'
import { createCodexSessions } from '../codex-sessions.ts'
import { agentCliContextNote, listCodexSessions } from './codex.ts'
import { searchClaudeHistory } from './search.ts'

const CLAUDE_SESSIONS_MAX = 4
const CODEX_SESSIONS_MAX = 8
const CLAUDE_LIST_MAX = 8
const NO_CLAUDE_SESSIONS = 'No Claude Code sessions were found.'

/** What models are told of the coding agents' past work. */
export function createCodingHistory(home: string, isBlockedPath: (path: string) => boolean) {
  async function claudeLines(words: string, limit: number): Promise<string[]> {
    const entries = await searchClaudeHistory({ home, isBlockedPath }, words, limit)
    return entries.map(({ updatedAt, project, folder, summary }) => {
      return `Claude Code in ${project} (${folder}), last written ${new Date(updatedAt).toISOString()}: ${summary}`
    })
  }
  const codexLines = () =>
    listCodexSessions(join(codexHome(home), 'sessions'), isBlockedPath, CODEX_SESSIONS_MAX)
  const fenced = (lines: readonly string[]) => wrapUntrusted('coding agents', lines.join('\n'))

  return {
    /** The sessions that fit the search words, fenced as outside text; empty when there are none. */
    async search(words: string): Promise<string> {
      const lines = words ? await claudeLines(words, CLAUDE_SESSIONS_MAX) : []
      if (/\bcodex\b/i.test(words)) lines.push(await codexLines())
      return lines.length > 0 ? fenced(lines) : ''
    },

    /** The latest sessions of both agents. With search words, those of Claude Code that fit them. */
    async list(words: string): Promise<string> {
      const claude = await claudeLines(words, CLAUDE_LIST_MAX)
      return fenced([...(claude.length > 0 ? claude : [NO_CLAUDE_SESSIONS]), await codexLines()])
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
