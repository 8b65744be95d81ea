/*
 * Finds the user's recent Claude Code transcripts and sums each one up, and separately tells what
 * one running session is doing. Files are read in part: the head gives the folder and the way the
 * session was started, the tail gives the newest title, prompts and commits. The list picks files
 * by age and size before it reads their text, while the reader for a running session goes straight
 * to one file and keeps a memo. Both use presentOf, which reads further back when the tail shows
 * neither a prompt nor a commit.
 */
import { basename, join } from 'node:path'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import {
  claudeProjectsRoot,
  transcriptFolder,
  transcriptValues,
} from '../../../desktop/terminals/agent-files/claude/project-folders.ts'
import { entriesOf, readText, statusOf } from '../../../storage/read-files.ts'
import { WINDOW_DAYS } from './repos.ts'
import { type SessionEnd, type SessionNow, sessionEnd, sessionNowOf, turnsOf } from './transcript.ts'

const MAX_SESSIONS = 40
const MIN_BYTES = 4000
const HEAD_BYTES = 64 * 1024
const TAIL_BYTES = 256 * 1024
const DEEP_TAIL_BYTES = 2 * 1024 * 1024
const MEMO_MAX = 200
/** Sessions that ran in the system's temporary folders. */
const SKIP_DIR = /^-(?:private-)?(?:tmp$|var-folders-)|-AppData-Local-Temp\b/
/** Any other session was started by a program. */
const STARTED_BY_USER = ['cli', 'claude-desktop']

export interface ClaudeSession {
  title: string
  /** Empty when the transcript names none. */
  folder: string
  commitsMade: string[]
  titleStale: boolean
  at: number
  lastPrompt?: string
  ended?: SessionEnd
}

interface Transcript {
  path: string
  size: number
  at: number
}

interface SessionDeps {
  home: string
  isBlockedPath(path: string): boolean
  holdsRepos(folder: string): Promise<boolean>
}

async function transcriptAt(path: string): Promise<Transcript | null> {
  const status = await statusOf(path)
  return status && { path, size: status.size, at: status.mtimeMs }
}

/**
 * Starts `bytes` before the end, or at 0 for a shorter file. A 300 KB file read with 256 KB starts
 * at 44 KB, so the first line of the text may be the end of a cut record.
 */
const tailOf = async ({ path, size }: Transcript, bytes: number) =>
  (await readText(path, bytes, Math.max(0, size - bytes))) ?? ''

/**
 * A title that was set by hand wins over a generated one, even if the generated one is newer.
 */
const titleIn = (text: string) =>
  transcriptValues(text, 'customTitle').at(-1) ?? transcriptValues(text, 'aiTitle').at(-1)

/** Long tool outputs can push every prompt out of the tail. */
async function presentOf(file: Transcript, title: string, tail: string): Promise<SessionNow> {
  const now = sessionNowOf(title, turnsOf(tail))
  // A file that fits in the first tail has nothing further back, so only a larger one is read
  // again.
  if (now.doing || file.size <= TAIL_BYTES) return now
  return sessionNowOf(title, turnsOf(await tailOf(file, DEEP_TAIL_BYTES)))
}

async function readSession(file: Transcript, deps: SessionDeps): Promise<ClaudeSession | null> {
  const head = (await readText(file.path, HEAD_BYTES)) ?? ''
  // The folder and the entrypoint are checked before the tail is read. A head without an
  // entrypoint counts as not started by the user.
  const [folder = ''] = transcriptValues(head, 'cwd')
  const [entrypoint = ''] = transcriptValues(head, 'entrypoint')
  if (!STARTED_BY_USER.includes(entrypoint) || deps.isBlockedPath(folder)) return null
  const tail = await tailOf(file, TAIL_BYTES)
  // The folder's name is the last resort, and only for a folder that holds no repositories. An
  // empty title drops the session.
  const title = titleIn(tail) ?? titleIn(head) ?? ((await deps.holdsRepos(folder)) ? '' : basename(folder))
  if (!title) return null
  const { commits, titleStale } = await presentOf(file, title, tail)
  const lastPrompt = transcriptValues(tail, 'lastPrompt').at(-1)
  return {
    title,
    folder,
    commitsMade: commits,
    titleStale,
    at: file.at,
    lastPrompt,
    ended: sessionEnd(turnsOf(tail)),
  }
}

/** The user's recent Claude Code sessions, the newest first. */
export async function readClaudeSessions(deps: SessionDeps, now: number): Promise<ClaudeSession[]> {
  const root = claudeProjectsRoot(deps.home)
  const files: (Transcript | null)[] = []
  for (const project of (await entriesOf(root)).filter(({ name }) => !SKIP_DIR.test(name))) {
    const entries = (await entriesOf(join(root, project.name))).filter(({ name }) => name.endsWith('.jsonl'))
    files.push(
      ...(await Promise.all(entries.map(({ name }) => transcriptAt(join(root, project.name, name))))),
    )
  }
  const recent = files
    .flatMap((file) =>
      file && file.size > MIN_BYTES && now - file.at <= WINDOW_DAYS * 86_400_000 ? file : [],
    )
    .sort((a, b) => b.at - a.at)
  const sessions: (ClaudeSession | null)[] = []
  // The limit applies before readSession rejects any, so the result can hold fewer than 40
  // sessions even when older ones would qualify.
  for (const file of recent.slice(0, MAX_SESSIONS)) sessions.push(await readSession(file, deps))
  return sessions.filter((session) => session !== null)
}

/** Reads what one running session is doing, and keeps the result until its transcript changes. */
export function createSessionNowReader(home: string) {
  const memo = new Map<string, { at: number } & Pick<SessionNow, 'doing' | 'titleStale'>>()

  return async function sessionNowFor(projectPath: string, sessionId: string) {
    // basename drops any folder part of the id, so the path stays within the project's transcript
    // folder.
    const file = await transcriptAt(join(transcriptFolder(home, projectPath), `${basename(sessionId)}.jsonl`))
    if (!file) return null
    const held = memo.get(file.path)
    // The modification time is the only sign of a change. An equal time returns the held object
    // without reading the file's text.
    if (held?.at === file.at) return held
    const tail = await tailOf(file, TAIL_BYTES)
    // Without a title in the tail the title is empty, and an empty title is never stale.
    const { doing, titleStale } = await presentOf(file, titleIn(tail) ?? '', tail)
    const reading = { at: file.at, doing, titleStale }
    setNewest(memo, file.path, reading, MEMO_MAX)
    return reading
  }
}
