import { createClaudeReader } from '../agent-files/claude/reader.ts'
import { newestFiles, transcriptFiles } from '../agent-files/claude/transcript-files.ts'

const ACTIVE_WINDOW_MS = 30 * 60_000
const MAX_SESSIONS = 5
const TOPIC_CHARS = 160

interface RecentTranscript {
  projectPath: string
  /** The user's latest message, or the first one when the file's end holds none. */
  topic: string
  modifiedAt: number
}

/** Claude Code's transcripts of the last half hour, newest first. */
export async function recentTranscripts(home: string, now: number): Promise<RecentTranscript[]> {
  const { parseTail } = createClaudeReader()
  const files = newestFiles(await transcriptFiles(home, now, ACTIVE_WINDOW_MS), MAX_SESSIONS)
  const transcripts = await Promise.all(
    files.map(async ({ path, mtimeMs }) => {
      const tail = await parseTail(path, false)
      return {
        projectPath: tail?.projectPath ?? '',
        topic: (tail?.ask || tail?.start.firstUserAsk || '').slice(0, TOPIC_CHARS),
        modifiedAt: mtimeMs,
      }
    }),
  )
  return transcripts.filter(({ projectPath }) => projectPath)
}
