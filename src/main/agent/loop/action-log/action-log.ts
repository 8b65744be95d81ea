import * as nodeFs from 'node:fs/promises'
import type { PageAnswer } from '../../../../shared/loop/request.ts'
import type { ThreadEntry } from '../../../../shared/loop/situation.ts'
import { retellingOf } from '../../../../shared/memory/retold.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import {
  type AskIndex,
  addToIndex,
  askEntryOf,
  asksByTime,
  forgottenOf,
  INDEX_ASKS,
  newestArtifact,
  withoutForgotten,
} from './ask-index.ts'
import { Capsules } from './capsules.ts'
import { DayFiles, dayFileName } from './day-files.ts'
import type { ActionLogEntry, AskCapsule } from './entries.ts'
import type { ActionLogHit, LoggedArtifact } from './hit.ts'
import { capsuleLine, lineOf, maskedJson } from './lines.ts'
import { isLocalDir } from './local-dir.ts'
import type { LogFileSystem } from './log-folder.ts'
import { type SearchWindow, searchIndex } from './search.ts'

const KEEP_DAYS = 30
const LATEST_ASKS = 10
export const WRITTEN_TRACK_MAX = 200

/** What an entry tells the planner in words: no tool's name, no state and no field's name. */
function textOf({ ask_id: _id, at: _at, status: _status, steps, outputs, ...texts }: ThreadEntry): string {
  const shown = [
    texts,
    outputs.map(({ title }) => title),
    steps.map(({ tool: _tool, state: _state, ...step }) => step),
  ]
  return JSON.stringify(shown).replaceAll(/\\*"\w+\\*":|\\[nrt]/g, ' ')
}

/** The record of what each ask did. Reads are served from memory, so they work when the disk does not. */
export interface ActionLog {
  /** False when the log keeps to memory because its folder is not local. */
  readonly persistent: boolean
  append(entry: ActionLogEntry): void
  capsule(capsule: AskCapsule): void
  /** Resolves to "<shot folder>/<name>", or to nothing when the shot was not stored. */
  shot(askId: string, name: string, jpeg: Uint8Array): Promise<string | undefined>
  /** Takes the path that `shot` resolved to. Resolves to nothing when the shot is no longer stored. */
  readShot(path: string): Promise<Uint8Array | undefined>
  /** Keeps the earlier asks that tell these facts from the thread and the searches, also after a restart. */
  forget(facts: readonly string[]): Promise<void>
  /** Deletes the record of these asks, or of all. Rejects when it could not. */
  erase(askIds?: readonly string[]): Promise<void>
  /** The page's earlier answers without those that tell a fact which has been forgotten since. */
  keptAnswers(answers: readonly PageAnswer[]): PageAnswer[]
  flush(): Promise<void>
  entries(askId: string): Promise<ActionLogEntry[]>
  /** The latest asks, oldest first. */
  thread(count: number): Promise<ThreadEntry[]>
  /** These asks, as far as they are still known. */
  earlier(askIds: readonly string[]): Promise<ThreadEntry[]>
  artifact(id: string): Promise<LoggedArtifact | undefined>
  search(
    query: string,
    limit?: number,
    window?: SearchWindow,
    options?: { excludeAskId?: string },
  ): Promise<ActionLogHit[]>
}

export interface ActionLogOptions {
  dir: string
  toThread(entries: ActionLogEntry[]): ThreadEntry | null | undefined
  fs?: LogFileSystem
  now?(): number
  keepDays?: number
  warn?(line: string): void
}

export function createActionLog(options: ActionLogOptions): ActionLog {
  const { dir, toThread, fs = nodeFs, now = Date.now, keepDays = KEEP_DAYS, warn } = options
  const persistent = isLocalDir(dir)
  const dayFiles = new DayFiles({ dir, fs, now }, keepDays)
  const capsules = new Capsules({ dir, fs, now })
  const warned = new Set<string>()
  const index: AskIndex = new Map()
  /** Since the start. The page keeps its answers no longer. */
  const forgets: { facts: readonly string[]; at: number }[] = []
  /** The facts that were forgotten while an ask ran, by the ask's id. */
  const forgottenMeanwhile = new Map<string, readonly string[]>()
  let writes = Promise.resolve()
  let loading = persistent ? undefined : Promise.resolve()

  function warnOnce(kind: 'write' | 'size', text: string): undefined {
    if (warned.has(kind)) return
    warned.add(kind)
    try {
      warn?.(`[loop-log] ${text}`)
    } catch {
      // A failing logger must not fail the ask.
    }
  }

  const warnWrite = (what: string, error: unknown, rest = '') =>
    warnOnce('write', `${what} failed (${errorCode(error) ?? 'error'})${rest}`)

  function load(): Promise<void> {
    loading ??= dayFiles.load(INDEX_ASKS).then((earlier) => {
      const thisRun = [...index.values()].flat()
      index.clear()
      for (const entry of [...earlier, ...thisRun]) addToIndex(index, entry)
    })
    return loading
  }

  function threadEntries(entries: ActionLogEntry[]): ThreadEntry | [] {
    try {
      return toThread([...entries]) ?? []
    } catch {
      // Entries that were read from a file can be malformed.
      return []
    }
  }

  function hideIfTold(entries: ActionLogEntry[], facts: readonly string[]): void {
    for (const ask of [threadEntries(entries)].flat()) {
      const told = retellingOf(facts)(textOf(ask))
      if (told) append({ t: 'forgotten', ask_id: ask.ask_id, at: now(), told })
      // The ask that has the facts forgotten may repeat them in its answer.
      if (ask.status === 'running') forgottenMeanwhile.set(ask.ask_id, facts)
    }
  }

  /** Those that the planner may still see. It can have their passwords typed in a later ask. */
  const latestAsks = () =>
    [...index.values()].slice(-LATEST_ASKS).flatMap((entries) => askEntryOf(entries) ?? [])

  function append(entry: ActionLogEntry): void {
    if (typeof entry?.ask_id !== 'string') return
    const kept = lineOf(entry)
    if (!kept) {
      warnOnce(
        'size',
        `an entry of type ${String(entry.t).slice(0, 16)} was too large to keep and was dropped`,
      )
      return
    }
    addToIndex(index, kept.entry)
    if (entry.t === 'end') hideIfTold(index.get(entry.ask_id)!, forgottenMeanwhile.get(entry.ask_id) ?? [])
    if (!persistent) return
    const file = dayFileName(now())
    // The line is parsed again because the caller may change the entry before its turn in the queue.
    writes = writes
      .then(() => dayFiles.append(file, maskedJson(kept.line, latestAsks())))
      .catch((error) => warnWrite('write', error, '; the log keeps working from memory'))
      .then(() => {
        if (dayFiles.rememberedLines >= WRITTEN_TRACK_MAX) void load()
      })
  }

  return {
    persistent,
    append,

    async forget(facts) {
      forgets.push({ facts, at: now() })
      await load()
      for (const entries of asksByTime(index)) {
        const earlier = forgottenMeanwhile.get(entries[0]!.ask_id) ?? []
        hideIfTold(entries, [...earlier, ...facts])
      }
    },

    async erase(askIds) {
      await load()
      for (const id of askIds ?? [...index.keys()]) index.delete(id)
      if (!persistent) return
      const erased = askIds && new Set(askIds)
      const erasing = writes.then(() => Promise.all([dayFiles.erase(erased), capsules.erase(erased)]))
      writes = erasing.then(
        () => {},
        (error) => warnWrite('erase', error),
      )
      await erasing
    },

    keptAnswers: (answers) =>
      answers.filter(
        ({ said, answer, listed = '', at }) =>
          !forgets.some(
            (forget) => at <= forget.at && retellingOf(forget.facts)(`${said} ${answer} ${listed}`),
          ),
      ),

    capsule(capsule) {
      const line = persistent && typeof capsule.ask_id === 'string' && capsuleLine(capsule, latestAsks())
      if (!line) return
      writes = writes
        .then(() => capsules.write(capsule.ask_id, line))
        .catch((error) => warnWrite('capsule write', error))
    },

    async shot(askId, name, jpeg) {
      if (!persistent) return undefined
      return capsules.writeShot(askId, name, jpeg).catch((error) => warnWrite('shot write', error))
    },

    readShot: (path) => capsules.readShot(path).catch(() => undefined),

    flush: () => writes,

    async entries(askId) {
      await load()
      return [...(index.get(askId) ?? [])]
    },

    async thread(count) {
      await load()
      const asks = asksByTime(index).filter((entries) => forgottenOf(entries).length === 0)
      return count >= 1 ? asks.slice(-count).flatMap(threadEntries) : []
    },

    async earlier(askIds) {
      await load()
      const known = askIds.map((id) => index.get(id) ?? [])
      return known.filter((entries) => forgottenOf(entries).length === 0).flatMap(threadEntries)
    },

    async artifact(id) {
      await load()
      const found = newestArtifact(index, id)
      if (!found) return undefined
      const { kind, title, text = '', ref } = found
      return { id, kind, title, text, ...(ref && { ref }) }
    },

    async search(query, limit = 5, window = {}, { excludeAskId } = {}) {
      await load()
      return searchIndex(withoutForgotten(index), { query, limit, window, excludeAskId })
    },
  }
}
