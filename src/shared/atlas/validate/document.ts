import { asObject } from '../../util/json.ts'
import { ATLAS_CAPS } from '../caps.ts'
import { ATLAS_SCHEMA_VERSION, type AtlasDocument, type AtlasRejected } from '../document.ts'
import { parseAtlasEntry } from './entry.ts'
import { parseAtlasKnowledgePack } from './knowledge-pack.ts'
import { bundleId, invokeUrl, isoDate, object, type Parsed, parsed, text } from './rules.ts'

/** A row that was left out of a document. `at` is the path of the field that failed. */
export interface DroppedRow {
  list: 'entries' | 'packs' | 'rejected'
  index: number
  reason: string
  at: string
}

const parseRejected = (value: unknown): Parsed<AtlasRejected> =>
  parsed(() => {
    const row = object(value, '')
    return {
      bundleId: bundleId(row.bundleId, 'bundleId'),
      url: invokeUrl(row.url, 'url'),
      note: text(row.note, ATLAS_CAPS.rejectedNote, 'note'),
      checkedAt: isoDate(row.checkedAt, 'checkedAt'),
    }
  })

/** Keeps the valid rows of any input. */
export function parseAtlasDocument(value: unknown): { document: AtlasDocument; dropped: DroppedRow[] } {
  const input = asObject(value) ?? {}
  const dropped: DroppedRow[] = []

  function rows<Row>(list: DroppedRow['list'], cap: number, parse: (row: unknown) => Parsed<Row>): Row[] {
    const given = input[list]
    if (!Array.isArray(given)) return []
    return given.slice(0, cap).flatMap((row, index) => {
      const result = parse(row)
      if (result.ok) return [result.value]
      dropped.push({ list, index, reason: result.reason, at: result.at })
      return []
    })
  }

  const document: AtlasDocument = {
    schemaVersion: ATLAS_SCHEMA_VERSION,
    entries: rows('entries', ATLAS_CAPS.entriesPerDocument, parseAtlasEntry),
    packs: rows('packs', ATLAS_CAPS.packsPerDocument, parseAtlasKnowledgePack),
    rejected: rows('rejected', ATLAS_CAPS.rejectedPerDocument, parseRejected),
  }
  return { document, dropped }
}
