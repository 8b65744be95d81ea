import { ATLAS_SCHEMA_VERSION, type AtlasDocument } from '../../../shared/atlas/document.ts'

/** What is known before the service has answered for the first time. */
export const SEED_DOCUMENT: AtlasDocument = {
  schemaVersion: ATLAS_SCHEMA_VERSION,
  entries: [],
  packs: [],
  rejected: [],
}
