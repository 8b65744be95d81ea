import type { DiagFields, DiagKind } from './schema.ts'

/** The prefix of a diagnostic line. The log writer validates every line that has it. */
export const DIAG_TAG = '[jarn-diag]'
/** The form of the events, as bundles and reports name it. */
export const DIAG_SCHEMA_VERSION = 2
/** The maximum length of an enum value in a diagnostic event or a trace. */
export const CAP_ENUM = 48

/** Writes one diagnostic event. The log writer sees every console line, the pages' too. */
export function emitDiag<Kind extends DiagKind>(kind: Kind, fields: DiagFields<Kind>): void {
  console.log(`${DIAG_TAG} ${JSON.stringify({ e: kind, ...fields })}`)
}
