import { ATLAS_SCHEMA_VERSION, type AtlasDocument } from '../../../shared/atlas/document.ts'

/** What is known before the service has answered for the first time. */
export const SEED_DOCUMENT: AtlasDocument = {
  schemaVersion: ATLAS_SCHEMA_VERSION,
  entries: [],
  packs: [],
  rejected: [
    {
      bundleId: 'com.anthropic.claudefordesktop',
      url: 'claude://artifacts',
      note: 'Fired on 2026-10-06 and nothing happened: the handler only accepts allowlisted paths. Not an entry.',
      checkedAt: '2026-10-06',
    },
  ],
}
