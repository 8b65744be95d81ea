/*
 * Offers the search of the user's own files as a connector with a single read-only tool. A call's
 * loose arguments pass through `filesToolRequest`, which turns them into a typed request, and then
 * into the injected `findFiles`. What comes back is cut down to a few fields for each file, next
 * to the total. A search that fails leaves as an exception, and `explain` holds the sentence that
 * the caller reads when Spotlight can't answer.
 */
import { FILE_KINDS, type FileDate } from '../../../shared/asks/local-sources/file-ask.ts'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { FileFindRequest } from '../../../shared/connectors/file-find.ts'
import { type JsonObject, numberOr, oneOf, textOr } from '../../../shared/util/json.ts'
import { listOf, presentFields } from '../../../shared/util/present.ts'
import type { ConnectorSession, ListedTool } from '../contract/session.ts'
import { choice, date, limit, reads, text } from '../local/tools/definition.ts'
import { ToolFailure } from '../services/session/failures.ts'
import { ToolSession } from '../services/session/tool-session.ts'
import type { FindFiles } from './find-files.ts'

const DATE_FIELDS = ['added', 'used', 'modified'] as const satisfies readonly FileDate[]

export const FILES_SOURCE: ConnectorCatalogEntry = {
  id: 'files',
  name: 'Files',
  icon: 'finder',
  group: 'mac',
  endpoint: 'local:files',
  authModes: ['local'],
  local: true,
  alwaysOn: true,
  noWrites: true,
  namespaces: ['files'],
  hotTools: ['files_find'],
  topicWords: ['file', 'document', 'pdf', 'folder', 'download', 'screenshot'],
}

const FILES_FIND: ListedTool = reads(
  'files_find',
  "Finds the user's own files by name, by words in them, by kind and by date, the best match first.",
  {
    name: text('Words that must be in the name.'),
    text: text('Words that must be in the name or in the text.'),
    content: text('Words that must be in the text.'),
    kinds: { type: 'array', items: choice(...FILE_KINDS) },
    since: date,
    until: date,
    dateField: choice(...DATE_FIELDS),
    limit: limit(50),
  },
)

/**
 * Splitting "" or " tax " leaves empty strings at the ends. The filter drops them, so that no
 * empty search term comes out.
 */
const words = (value: unknown): string[] => textOr(value, '').split(/\s+/).filter(Boolean)

/** A date without an offset is local time, also one without a time of day. */
function timeOf(value: unknown): number {
  const said = textOr(value, '').trim()
  // `Date.parse` reads a bare "2026-01-02" as midnight UTC but "2026-01-02T00:00" as local
  // midnight, so the time is added first. Missing or unreadable input gives NaN.
  return Date.parse(/^\d{4}-\d\d-\d\d$/.test(said) ? `${said}T00:00` : said)
}

/** Reads the tool's arguments. */
export function filesToolRequest(args: JsonObject): FileFindRequest {
  const [since, until] = [timeOf(args.since), timeOf(args.until)]
  // One readable bound is enough for a window. With neither, `dateField` has no effect.
  const hasWindow = Number.isFinite(since) || Number.isFinite(until)
  // Filtering `FILE_KINDS` instead of the argument drops unknown kinds and duplicates: ["pdf",
  // "x"] becomes ["pdf"].
  return {
    ...presentFields({
      nameTerms: words(args.name),
      textTerms: words(args.text),
      contentTerms: words(args.content),
      kinds: FILE_KINDS.filter((kind) => listOf(args.kinds).includes(kind)),
    }),
    ...(hasWindow && {
      window: {
        fromMs: Number.isFinite(since) ? since : 0,
        ...(Number.isFinite(until) && { toMs: until }),
        field: oneOf(DATE_FIELDS, args.dateField) ?? 'any',
      },
    }),
    limit: numberOr(args.limit, 10),
  }
}

/** The files of this computer as a service with one tool. */
export const filesSourceSession = (findFiles: FindFiles): ConnectorSession =>
  new ToolSession({
    service: 'files',
    api: findFiles,
    explain: () => 'Spotlight is not available on this Mac right now.',
    tools: [
      {
        listed: FILES_FIND,
        async run(find, args) {
          const { ok, error, hits, total } = await find(filesToolRequest(args))
          // A blocked search also has `ok` false, so this check must stay ahead of the general
          // one, or the user would read that Spotlight is missing.
          if (error === 'blocked') throw new ToolFailure('Those folders are blocked in Settings.')
          if (!ok) throw new Error('spotlight_unavailable')
          const files = hits.map(({ path, name, kind, lastUsed, modified, added }) => ({
            path,
            name,
            kind,
            lastUsed,
            modified,
            added,
          }))
          // `total` counts the files before the limit was applied, so it can be larger than the
          // list.
          return { files, total }
        },
      },
    ],
  })
