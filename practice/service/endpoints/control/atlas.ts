/*
 * Publishes atlas rows and lists the uploads that are still pending, for tests and tools.
 */
import { openAtlas } from '../../../../service/atlas/atlas.ts'
import { json, parseBody } from '../../../../service/http/endpoint.ts'
import { parseAtlasDocument } from '../../../../src/shared/atlas/validate/document.ts'
import { control } from '../../practice-service.ts'

/** Publishes the rows of a document. */
export const POST = control((call, { sql }) => {
  const { document, dropped } = parseAtlasDocument(parseBody(call))
  // One dropped row refuses the whole document, so nothing is published in part.
  if (dropped.length > 0) return json({ dropped }, 422)
  openAtlas(sql).publish(document)
  return { status: 204 }
})

/** The uploads that wait for a review, oldest first. */
export const GET = control((_call, { sql }) => {
  const rows = sql.all`SELECT list, row FROM atlas_rows WHERE status = 'pending' ORDER BY received_at`
  // Rows are stored as JSON text; parsing keeps them from being encoded twice.
  return json(rows.map(({ list, row }) => ({ list, row: JSON.parse(String(row)) })))
})
