/*
 * Answers a file search: it walks the index of each scope, keeps the files that pass the query,
 * and returns them as hits with their dates in ISO form. Matches in excluded places are only
 * counted, as `noise`.
 */
import { type Command, requestOf } from '../../../../src/helper/program/commands/command.ts'
import { indexedFiles } from './indexed-files.ts'
import { spotlightTest } from './query.ts'

interface FindRequest {
  query: string
  scopes: string[]
  excludeComponents: string[]
  excludeSuffixes: string[]
  blocked: string[]
}

/**
 * The added slashes make whole folder names count: /a/bc is not within /a/b, but /a/b is within
 * itself.
 */
const isWithin = (path: string, folder: string) => `${path}/`.startsWith(`${folder}/`)

/** Searches the given folders, without those that programs fill and those that the user blocked. */
export const fileFind: Command = async ({ input, signal }) => {
  const { query, scopes, excludeComponents, excludeSuffixes, blocked } = requestOf<FindRequest>(input)
  const fits = spotlightTest(query)
  let noise = 0
  const hits: object[] = []
  const isNoise = (path: string) =>
    path
      .toLowerCase()
      .split('/')
      .some(
        (piece) => excludeComponents.includes(piece) || excludeSuffixes.some((end) => piece.endsWith(end)),
      )

  for (const scope of scopes) {
    for (const file of await indexedFiles(scope)) {
      signal.throwIfAborted()
      // Blocked folders are checked first, so the query is never tried on a file in them.
      if (blocked.some((folder) => isWithin(file.path, folder)) || !(await fits(file))) continue
      // Only the path below the scope is judged, so a scope that itself lies in an excluded folder
      // still gives hits.
      if (isNoise(file.path.slice(scope.length))) noise++
      else {
        const { path, name, types } = file
        const { size, modified, added } = await file.facts()
        const dates = { modified: modified.toISOString(), added: added.toISOString() }
        hits.push({ path, name, size, ...dates, lastUsed: dates.modified, contentType: types[0], kind: '' })
      }
    }
  }
  return { ok: true, hits, timedOut: false, noise }
}
