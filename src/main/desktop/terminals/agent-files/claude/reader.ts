import { basename, dirname } from 'node:path'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../../shared/util/json.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { readText, statusOf } from '../../../../storage/read-files.ts'
import { mergeTrail, type TrailEvent } from '../trail.ts'
import { decodeProjectDir } from './project-folders.ts'
import { askOf, promptOrigin, rowsOf, rowTime } from './rows.ts'
import { isMainRow, readTail, type TailFacts } from './tail.ts'
import { toolCallsOf, toolLine } from './tool-calls.ts'

const HEAD_BYTES = 64 * 1024
const TAIL_BYTES = 256 * 1024
/** One long tool output can fill the normal tail. */
const DEEP_TAIL_BYTES = 2 * 1024 * 1024
const PROMPT_CHUNK_BYTES = 512 * 1024
const PROMPT_SEARCH_BYTES = 8 * 1024 * 1024
const SUBAGENT_TAIL_BYTES = 64 * 1024
const SUBAGENT_LABEL_CHARS = 120
const TOOL_USE_ID_CHARS = 80

interface SessionStart {
  /** 0 when unknown. */
  startedAt: number
  firstUserAsk: string
  cwd: string
}

export interface ClaudeTail extends TailFacts {
  start: SessionStart
  /** The folder in which the session began. The agent may be in another one now, which is `cwd`. */
  projectPath: string
}

export interface SubagentTail {
  label: string
  currentTool: string
  toolUseId: string
  startedAt: number
  finished: boolean
}

function sessionStartOf(rows: readonly JsonObject[], sidechain = false): SessionStart {
  const own = rows.filter((row) => sidechain || row.isSidechain !== true)
  return {
    startedAt: own.map(rowTime).find(Boolean) ?? 0,
    firstUserAsk: own.map(askOf).find(Boolean) ?? '',
    cwd: own.map(({ cwd }) => textOr(cwd, '')).find(Boolean) ?? '',
  }
}

interface Prompt {
  /** Who wrote it. */
  origin: string
  ask: string
}

/** Goes back from the end of the file to the newest prompt. */
async function findLastPrompt(file: string, size: number): Promise<Prompt | undefined> {
  let [end, cutLine] = [size, '']
  while (end > 0 && size - end < PROMPT_SEARCH_BYTES) {
    const start = Math.max(0, end - PROMPT_CHUNK_BYTES)
    const text = await readText(file, end - start, start)
    if (text === null) return undefined
    const lines = (text + cutLine).split('\n')
    cutLine = start > 0 ? lines.shift()! : ''
    for (const line of lines.reverse()) {
      const [row] = line.includes('"type":"user"') ? rowsOf(line) : []
      const origin = row && isMainRow(row) && promptOrigin(row)
      if (origin) return { origin, ask: askOf(row) }
    }
    end = start
  }
  return undefined
}

/**
 * Reads the ends of Claude Code's transcripts, never a whole one. It remembers of each file what its end no
 * longer shows.
 */
export function createClaudeReader(onText: (text: string, file: string) => void = () => {}) {
  const starts = new Map<string, SessionStart>()
  const trails = new Map<string, TrailEvent[]>()
  const prompts = new Map<string, Prompt>()

  /** The rows are those of the whole file, when the caller has them. */
  async function readStart(file: string, size: number, whole: JsonObject[] | null, sidechain = false) {
    const known = starts.get(file)
    if (known) return known
    const start = sessionStartOf(whole ?? rowsOf((await readText(file, HEAD_BYTES)) ?? ''), sidechain)
    if (size > HEAD_BYTES && start.firstUserAsk) starts.set(file, start)
    return start
  }

  /** Adds the prompt of the current turn when the turn's work has pushed it out of the tail. */
  async function withPrompt(file: string, size: number, tail: TailFacts): Promise<TailFacts> {
    const known = prompts.get(file) ?? (tail.turnPrompt ? undefined : await findLastPrompt(file, size))
    const [origin, ask] = [tail.turnPrompt ?? known?.origin, tail.ask || known?.ask || '']
    if (origin) prompts.set(file, { origin, ask })
    return { ...tail, turnPrompt: origin, ask }
  }

  const projectOf = async (file: string, { cwd }: TailFacts, start: SessionStart): Promise<string> =>
    start.cwd || cwd || (await decodeProjectDir(basename(dirname(file))))

  /** Reads a session that runs. Of a past one (`live` false) nothing is remembered. */
  async function parseTail(file: string, live = true): Promise<ClaudeTail | null> {
    const size = (await statusOf(file))?.size ?? 0
    const readEnd = (bytes: number) => readText(file, bytes, Math.max(0, size - bytes))
    let [bytes, text] = [TAIL_BYTES, await readEnd(TAIL_BYTES)]
    if (!text) return null
    let rows = rowsOf(text)
    if (size > bytes && !rows.some(isMainRow)) {
      bytes = DEEP_TAIL_BYTES
      text = (await readEnd(bytes)) ?? ''
      rows = rowsOf(text)
    }
    const tail = readTail(rows)
    const start = await readStart(file, size, size <= bytes ? rows : null)
    const projectPath = await projectOf(file, tail, start)
    if (!live) return { ...tail, start, projectPath }

    onText(text, file)
    trails.set(file, mergeTrail(trails.get(file) ?? [], tail.trail))
    return { ...(await withPrompt(file, size, tail)), trail: trails.get(file)!, start, projectPath }
  }

  async function parseSubagentTail(file: string): Promise<SubagentTail> {
    const meta = asObject(parseJson((await readText(file.replace(/\.jsonl$/, '.meta.json'))) ?? '')) ?? {}
    const size = (await statusOf(file))?.size ?? 0
    const rows = rowsOf(
      (await readText(file, SUBAGENT_TAIL_BYTES, Math.max(0, size - SUBAGENT_TAIL_BYTES))) ?? '',
    )
    const call = rows
      .filter(({ type }) => type === 'assistant')
      .flatMap(toolCallsOf)
      .at(-1)
    const start = await readStart(file, size, size <= SUBAGENT_TAIL_BYTES ? rows : null, true)
    return {
      label: oneLine(textOr(meta.description, '') || start.firstUserAsk, SUBAGENT_LABEL_CHARS),
      toolUseId: textOr(meta.toolUseId, '').slice(0, TOOL_USE_ID_CHARS),
      currentTool: call ? toolLine(call) : '',
      startedAt: start.startedAt,
      finished: !!meta.finished,
    }
  }

  return {
    parseTail,
    parseSubagentTail,
    /** Forgets all other files. */
    keepOnly(files: ReadonlySet<string>): void {
      for (const memory of [starts, trails, prompts]) {
        for (const file of memory.keys()) if (!files.has(file)) memory.delete(file)
      }
    },
  }
}
