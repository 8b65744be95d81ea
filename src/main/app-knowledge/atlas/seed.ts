import {
  ATLAS_SCHEMA_VERSION,
  type AtlasDocument,
  type AtlasEntry,
  type AtlasParam,
} from '../../../shared/atlas/document.ts'
import { definedFields } from '../../../shared/util/present.ts'
import { APP_COMMANDS } from './app-commands.ts'

const FETCHED_AT = '2026-12-30'
/** "text? (such as this)" */
const PARAM = /(\w+)(\??)(?: \(([^)]*)\))?/g

const paramsIn = (text: string): AtlasParam[] =>
  [...text.matchAll(PARAM)].map(([, name = '', optional, notes]) =>
    definedFields({ name, required: !optional, notes }),
  )

function invocationOf(template: string): Pick<AtlasEntry, 'kind' | 'invoke'> {
  if (template.startsWith('https:')) return { kind: 'webroute', invoke: { url: template } }
  return /^[a-z][\w+.-]*:/.test(template)
    ? { kind: 'deeplink', invoke: { url: template } }
    : { kind: 'cli', invoke: { command: template } }
}

/** What is known before the service has answered for the first time. */
export const SEED_DOCUMENT: AtlasDocument = {
  schemaVersion: ATLAS_SCHEMA_VERSION,
  entries: APP_COMMANDS.flatMap(({ bundleId, docs, commands }) =>
    commands.map(
      ([goal, template, params = '', sideEffect = 'none']): AtlasEntry => ({
        app: { bundleId, version: '*', surface: 'native' },
        ...invocationOf(template),
        goal: [goal],
        params: paramsIn(params),
        sideEffect,
        landedCheck: null,
        verified: true,
        source: { type: 'docs', url: docs, fetchedAt: FETCHED_AT },
      }),
    ),
  ),
  packs: [],
  rejected: [],
}
