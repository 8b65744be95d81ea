import { PAGE_KEYS } from '../../../../../../shared/kept/page-keys.ts'
import { trimmedText } from '../../../../../../shared/util/cut-text.ts'
import { asObject, numberOr, parseJson, textOr } from '../../../../../../shared/util/json.ts'
import { listOf } from '../../../../../../shared/util/present.ts'

const STORE_KEY = PAGE_KEYS.gitHistory.at
const STORE_VERSION = 1
const PROJECTS_MAX = 24
const SEEN_CAP = 300

export type PageStorage = Pick<Storage, 'getItem' | 'setItem'>

export interface ProjectProgress {
  /** The last commit that has been dealt with, and its time. */
  sha: string
  at: number
  checkedAt: number
  /** When a check took the project; 0 once it has ended. */
  leaseAt: number
}

export interface GitHistoryStore {
  /** By folder. */
  projects: Record<string, ProjectProgress>
  /** The fingerprints of remembered stretches, the newest first. */
  seen: string[]
}

export function progressOf(value: unknown): ProjectProgress {
  const { sha, at, checkedAt, leaseAt } = asObject(value) ?? {}
  return {
    sha: trimmedText(sha, 64),
    at: numberOr(at, 0),
    checkedAt: numberOr(checkedAt, 0),
    leaseAt: numberOr(leaseAt, 0),
  }
}

/** Each account has its own memory, and so its own record of what has been put there. */
export function gitHistoryStore(storage: PageStorage, account: string) {
  const key = `${STORE_KEY}.${account}`
  return {
    read(): GitHistoryStore {
      let stored: Record<string, unknown> | null = null
      try {
        stored = asObject(parseJson(storage.getItem(key) ?? ''))
      } catch {
        // Storage that cannot be read counts as empty.
      }
      if (stored?.v !== STORE_VERSION) return { projects: {}, seen: [] }
      const projects = Object.entries(asObject(stored.projects) ?? {}).map(([path, value]) => [
        path,
        progressOf(value),
      ])
      return {
        projects: Object.fromEntries(projects),
        seen: listOf(stored.seen).flatMap((each) => textOr(each, '') || []),
      }
    },

    write({ projects, seen }: GitHistoryStore): void {
      const recent = Object.entries(projects).sort(([, a], [, b]) => b.checkedAt - a.checkedAt)
      const kept = {
        projects: Object.fromEntries(recent.slice(0, PROJECTS_MAX)),
        seen: seen.slice(0, SEEN_CAP),
      }
      try {
        storage.setItem(key, JSON.stringify({ v: STORE_VERSION, ...kept }))
      } catch {
        // The next check reads the same commits, and their memories keep their ids.
      }
    },
  }
}
