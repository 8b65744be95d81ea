import type { JsonObject } from '../../../../shared/util/json.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { extractIdTokens, jsonSpan, ownJsonIds } from '../intent/id-tokens.ts'
import { idInText, idMatches } from '../intent/ids.ts'
import { present } from '../intent/words.ts'
import { soughtValues, type WriteIntent } from '../intent/write-intent.ts'

/** Where a read shows the written item by its id. */
export interface ShownIds {
  lines: string
  /** The JSON records that have the id. */
  owners: JsonObject[]
}

/** The records of a JSON value. */
export function recordsOf(json: unknown): JsonObject[] {
  const owners = new Set<JsonObject>()
  ownJsonIds(json, (_id, owner) => owners.add(owner))
  return [...owners]
}

/** The records that have one of the write's ids. An id that may be something else needs a written value beside it. */
export function ownersOf(intent: WriteIntent, json: unknown): JsonObject[] {
  const owners = new Set<JsonObject>()
  ownJsonIds(json, (id, owner) => {
    const matching = intent.ids.filter((each) => idMatches(each, id))
    const isSure = matching.some((each) => !intent.weak.has(each))
    if (isSure || (matching.length > 0 && holdsSought(intent, JSON.stringify(owner)))) owners.add(owner)
  })
  return [...owners]
}

function holdsSought(intent: WriteIntent, text: string): boolean {
  const words = normText(text)
  return soughtValues(intent).some((value) => present(value, words))
}

function lineShows(intent: WriteIntent, line: string): boolean {
  const shown = intent.ids.filter((id) => idInText(id, line))
  if (shown.some((id) => !intent.weak.has(id))) return true
  if (shown.length === 0 || !holdsSought(intent, line)) return false
  return extractIdTokens(line).every(
    ({ id, strong }) => !strong || intent.ids.some((own) => idMatches(own, id)),
  )
}

/** The lines that show the item, with the indented lines below them. */
function linesShowing(intent: WriteIntent, text: string): string {
  const taken: string[] = []
  let isOpen = false
  for (const line of text.split('\n')) {
    isOpen = lineShows(intent, line) || (isOpen && /^\s+\S/.test(line) && extractIdTokens(line).length === 0)
    if (isOpen) taken.push(line)
  }
  return taken.join('\n')
}

export function idsShown(intent: WriteIntent, body: string): ShownIds | undefined {
  if (intent.ids.length === 0) return undefined
  const span = jsonSpan(body)
  const owners = span ? ownersOf(intent, span.json) : []
  const lines =
    owners.length > 0
      ? owners.map((owner) => JSON.stringify(owner)).join('\n')
      : linesShowing(intent, span ? span.rest : body)
  return lines ? { lines, owners } : undefined
}
