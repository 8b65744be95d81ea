import { isDeepStrictEqual } from 'node:util'
import type { ProjectContribution } from '../../../shared/ipc/registry.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { StoredList } from '../../storage/stored-list.ts'
import { resolveProjectByAsk } from './asks/project-in-ask.ts'
import { ingest } from './claims/ingest.ts'
import { coerceRecord, type ProjectRecord, withoutFolder } from './project-record.ts'

const RECORDS_MAX = 500
/** All projects are read in one go, and each gives several claims. */
const WRITE_DELAY_MS = 1000

const factsOf = ({ provenance: _claims, slotWinners: _winners, ...facts }: ProjectRecord) => facts

interface RecordStoreDeps {
  file: string
  baseName(path: string): string
  /** Whether a folder can't be a single project, such as the home folder. */
  isNonProjectFolder(folder: string): boolean
  /** The claim about the main checkout of its project; null when nothing is left of it. */
  canonical(claim: ProjectContribution): ProjectContribution | null
}

export type RecordStore = ReturnType<typeof createRecordStore>

/** What is known of the user's projects, in a file that other areas read too. */
export function createRecordStore({ file, baseName, isNonProjectFolder, canonical }: RecordStoreDeps) {
  const stored = new StoredList(file, 'project records')
  let records: ProjectRecord[] = []
  let writing: NodeJS.Timeout | undefined

  function write(): void {
    clearTimeout(writing)
    writing = undefined
    stored.write(records)
  }

  return {
    load(): void {
      records = stored.read().flatMap((row) => {
        const record = coerceRecord(row)
        return (
          (record?.folder && isNonProjectFolder(record.folder) ? withoutFolder(record, baseName) : record) ??
          []
        )
      })
    },

    list: (): readonly ProjectRecord[] => records,

    /** Drops what is known of all projects, or of those in one folder. Their files are read again at the next need. */
    erase(folder?: string): void {
      records = folder ? records.filter((record) => record.folder !== folder) : []
      write()
    },

    inAsk: (ask: string): ProjectRecord | null => resolveProjectByAsk(records, ask),

    /** Merges a claim. Returns the record that it belongs to, or null. */
    ingest(claim: ProjectContribution): ProjectRecord | null {
      const about = canonical(claim)
      if (!about) return null
      const merged = ingest(records, about)
      if (!merged.record) return null
      const isRead = about.provenance.source === 'static'
      // The same files are read again and again.
      if (isRead && isDeepStrictEqual(merged.records.map(factsOf), records.map(factsOf))) return merged.record
      records = merged.records.slice(-RECORDS_MAX)
      if (!isRead) write()
      else if (!writing) {
        writing = setTimeout(write, WRITE_DELAY_MS)
        unrefTimer(writing)
      }
      return merged.record
    },
  }
}
