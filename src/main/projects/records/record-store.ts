import type { ProjectContribution } from '../../../shared/ipc/registry.ts'
import { StoredList } from '../stored-list.ts'
import { resolveProjectByAsk } from './asks/project-in-ask.ts'
import { ingest } from './claims/ingest.ts'
import { coerceRecord, type ProjectRecord, withoutFolder } from './project-record.ts'

const RECORDS_MAX = 500

interface RecordStoreDeps {
  file: string
  baseName(path: string): string
  /** Whether a folder can't be a single project, such as the home folder. */
  isNonProjectFolder(folder: string): boolean
  /** The claim about the main checkout of its project; null when nothing is left of it. */
  canonical(claim: ProjectContribution): ProjectContribution | null
}

/** What is known of the user's projects, in a file that other areas read too. */
export function createRecordStore({ file, baseName, isNonProjectFolder, canonical }: RecordStoreDeps) {
  const stored = new StoredList(file, 'project records')
  let records: ProjectRecord[] = []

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

    inAsk: (ask: string): ProjectRecord | null => resolveProjectByAsk(records, ask),

    /** Merges a claim. Returns the record that it belongs to, or null. */
    ingest(claim: ProjectContribution): ProjectRecord | null {
      const about = canonical(claim)
      if (!about) return null
      const merged = ingest(records, about)
      if (!merged.record) return null
      records = merged.records.slice(-RECORDS_MAX)
      stored.write(records)
      return merged.record
    },
  }
}
