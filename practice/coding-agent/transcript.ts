import { randomUUID } from 'node:crypto'
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'

type Fields = Record<string, unknown>

const transcriptFolder = (home: string, cwd: string) =>
  join(home, '.claude', 'projects', cwd.replace(/[^a-z\d]/gi, '-'))

/** Whether `--continue` finds a session in the folder. Those of scripts and editors don't count. */
export function hasSession(home: string, cwd: string): boolean {
  const folder = transcriptFolder(home, cwd)
  const names = existsSync(folder) ? readdirSync(folder) : []
  return names.some((name) => !readFileSync(join(folder, name), 'utf8').includes('"entrypoint":"sdk'))
}

/** Writes the files by which other programs follow Claude Code: the transcript and the state of the process. */
export function createTranscript(home: string, cwd: string, entrypoint = 'cli') {
  const sessionId = randomUUID()
  const projects = transcriptFolder(home, cwd)
  const sessions = join(home, '.claude', 'sessions')
  const stateFile = join(sessions, `${process.pid}.json`)
  for (const each of [projects, sessions]) mkdirSync(each, { recursive: true })
  let folder = cwd

  function write(type: string, fields: Fields): void {
    const row = {
      type,
      isSidechain: false,
      cwd: folder,
      sessionId,
      entrypoint,
      timestamp: new Date().toISOString(),
      ...fields,
    }
    appendFileSync(join(projects, `${sessionId}.jsonl`), `${JSON.stringify(row)}\n`)
  }

  const answer = (part: Fields, stop_reason: string) =>
    write('assistant', { message: { model: 'claude-opus-4-1', content: [part], stop_reason } })

  return {
    /** The rows name the folder in which the agent is now. Their file stays with the first. */
    enter(path: string) {
      folder = path
    },
    setStatus: (status: string, waitingFor?: string) =>
      writeFileSync(
        stateFile,
        JSON.stringify({
          pid: process.pid,
          sessionId,
          cwd,
          kind: 'interactive',
          entrypoint,
          status,
          statusUpdatedAt: Date.now(),
          waitingFor,
        }),
      ),
    prompt: (content: string) =>
      write('user', { origin: { kind: 'human' }, message: { role: 'user', content } }),
    say: (text: string) => answer({ type: 'text', text }, 'end_turn'),

    /** Returns the function that writes the call's result. */
    call(name: string, input: Fields): (toolUseResult: unknown) => void {
      const id = `toolu_${randomUUID()}`
      answer({ type: 'tool_use', id, name, input }, 'tool_use')
      return (toolUseResult) =>
        write('user', {
          message: { role: 'user', content: [{ type: 'tool_result', tool_use_id: id, content: 'ok' }] },
          toolUseResult,
        })
    },
    endTurn: () => write('system', { subtype: 'turn_duration', pendingBackgroundAgentCount: 0 }),
    exit: () => rmSync(stateFile, { force: true }),
  }
}
