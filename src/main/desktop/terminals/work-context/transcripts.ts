import { type FileHandle, open, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { withoutBrief } from '../../../../shared/coding/hand-off-brief.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'

const ACTIVE_WINDOW_MS = 30 * 60_000
const MAX_SESSIONS = 5
const TAIL_BYTES = 128 * 1024
const HEAD_BYTES = 64 * 1024
const TOPIC_CHARS = 160

export interface RecentTranscript {
  projectPath: string
  topic: string
  modifiedAt: number
}

/** The user's words in a transcript's message; empty for the notes that the tool writes in the user's name. */
export function userText(message: unknown, max = TOPIC_CHARS): string {
  const content = asObject(message)?.content
  const part = Array.isArray(content)
    ? content.map(asObject).find((each) => each?.type === 'text' && typeof each.text === 'string')?.text
    : content
  const text = textOr(part, '').trim()
  if (/^(?:<|\[Request interrupted|Caveat:)/.test(text)) return ''
  const prompt = text
    .replace(/<\/?pasted_content\b[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  return withoutBrief(prompt).slice(0, max)
}

const isDir = (path: string) =>
  stat(path).then(
    (facts) => facts.isDirectory(),
    () => false,
  )

/** A project's folder is named after its path with "-" for "/", so only the disk tells which "-" is which. */
export async function decodeProjectDir(name: string): Promise<string> {
  let [prefix, pending] = ['', '']
  for (const piece of name.split('-').filter(Boolean)) {
    pending = pending ? `${pending}-${piece}` : piece
    if (await isDir(`${prefix}/${pending}`)) [prefix, pending] = [`${prefix}/${pending}`, '']
  }
  return pending ? `${prefix}/${pending}` : prefix
}

/** The records in a range of the file. A line that is not JSON, such as one that the range cuts, is null. */
async function recordsAt(file: FileHandle, position: number, length: number): Promise<(JsonObject | null)[]> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
  const lines = buffer.toString('utf8', 0, bytesRead).split('\n')
  return lines
    .filter((line) => line.trim())
    .map((line) => {
      try {
        return asObject(JSON.parse(line)) ?? {}
      } catch {
        return null
      }
    })
}

function firstFacts(records: (JsonObject | null)[]) {
  const main = records.flatMap((record) => (record && record.isSidechain !== true ? [record] : []))
  const fromUser = main.filter(({ type, isMeta }) => type === 'user' && isMeta !== true)
  return {
    cwd: main.map(({ cwd }) => textOr(cwd, '')).find(Boolean) ?? '',
    topic: fromUser.map(({ message }) => userText(message)).find(Boolean) ?? '',
  }
}

/** The session's folder and the user's latest message, or the first one when the file's end holds none. */
async function tailInfo(path: string): Promise<{ cwd: string; topic: string }> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const length = Math.min(size, TAIL_BYTES)
    const tail = firstFacts((await recordsAt(file, size - length, length)).reverse())
    if (tail.topic || size <= TAIL_BYTES) return tail
    const records = await recordsAt(file, 0, HEAD_BYTES)
    const head = firstFacts(records.includes(null) ? records.slice(0, records.indexOf(null)) : records)
    return { cwd: tail.cwd || head.cwd, topic: head.topic }
  } finally {
    await file.close()
  }
}

const namesIn = (folder: string) => readdir(folder).catch((): string[] => [])

/** Claude Code's transcripts of the last half hour, newest first. */
export async function recentTranscripts(home: string, now: number): Promise<RecentTranscript[]> {
  const root = join(home, '.claude', 'projects')
  async function filesOf(project: string) {
    const names = (await namesIn(join(root, project))).filter((name) => name.endsWith('.jsonl'))
    return Promise.all(
      names.map(async (name) => {
        const path = join(root, project, name)
        return {
          project,
          path,
          modifiedAt: await stat(path).then(
            ({ mtimeMs }) => mtimeMs,
            () => 0,
          ),
        }
      }),
    )
  }
  const recent = (await Promise.all((await namesIn(root)).map(filesOf)))
    .flat()
    .filter(({ modifiedAt }) => now - modifiedAt < ACTIVE_WINDOW_MS)
    .sort((a, b) => b.modifiedAt - a.modifiedAt)
  const transcripts = await Promise.all(
    recent.slice(0, MAX_SESSIONS).map(async ({ project, path, modifiedAt }) => {
      const { cwd, topic } = await tailInfo(path).catch(() => ({ cwd: '', topic: '' }))
      return { projectPath: cwd || (await decodeProjectDir(project)), topic, modifiedAt }
    }),
  )
  return transcripts.filter(({ projectPath }) => projectPath)
}
