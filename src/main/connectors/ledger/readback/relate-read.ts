import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { unfenced } from '../../paging/fenced-text.ts'
import { destinationOf, destinationValue, familyOf, isDestination } from '../intent/destination.ts'
import { extractIdTokens, type IdToken, jsonSpan } from '../intent/id-tokens.ts'
import { idMatches } from '../intent/ids.ts'
import { leaves } from '../intent/input-leaves.ts'
import { hasWords, present } from '../intent/words.ts'
import { isItemId, soughtValues, type WriteIntent } from '../intent/write-intent.ts'
import { idsShown, recordsOf } from './shown-ids.ts'

/** How a read relates to an earlier write. */
export interface ReadEvidence {
  /** "other": the read is about something else. "inconclusive": it can't tell. */
  relation: 'found' | 'absent' | 'inconclusive' | 'other'
  /** The read asked for the item by its id. */
  targeted: boolean
  byId?: boolean
  /** A removed item is not there any more. */
  gone?: boolean
  /** The ids that stand beside an item found by its name. */
  ids?: IdToken[]
  /** The part of the read that holds the item. */
  lines?: string
}

/** Whether a reply lists items, and is not only a sentence. */
export function isListing(body: string): boolean {
  if (extractIdTokens(body).length > 0) return true
  const holdsList = (value: unknown, depth: number): boolean =>
    Array.isArray(value) ||
    (depth < 2 && Object.values(asObject(value) ?? {}).some((each) => holdsList(each, depth + 1)))
  const span = jsonSpan(body)
  return span !== undefined && holdsList(span.json, 0)
}

/** What the read was asked for, compared with where the write went. */
function scopeOf(intent: WriteIntent, input: JsonObject) {
  const all = leaves(input)
  let isElsewhere = false
  let isOther = false
  let namesPlace = false
  for (const [family, values] of destinationOf(all)) {
    const written = intent.destination.get(family)
    if (!written) isElsewhere = true
    else if (values.every((value) => written.includes(value))) namesPlace = true
    else isOther = true
  }
  const given = all.filter(isItemId).map(({ value }) => value)
  const ids = given.filter((id) => !isDestination(intent.destination, id))
  const fetchesPlace = ids.length < given.length
  const others = all.filter((leaf) => !familyOf(leaf) && !isDestination(intent.destination, leaf.value))
  return { isElsewhere, isOther, namesPlace: namesPlace || fetchesPlace, ids, fetchesPlace, others }
}

/** A reply's records, one a line: a reply in JSON is often a single line. */
function recordLines(body: string): string[] {
  const span = jsonSpan(body)
  const records = span ? recordsOf(span.json) : []
  if (!span || records.length === 0) return body.split('\n')
  return [...records.map((record) => JSON.stringify(record)), ...span.rest.split('\n')]
}

function foundByName(
  intent: WriteIntent,
  body: string,
  scope: ReturnType<typeof scopeOf>,
): ReadEvidence | undefined {
  const words = normText(body)
  const { identifying, fields } = intent
  const isFound =
    identifying.length > 0
      ? identifying.some((value) => present(value, words))
      : fields.length > 0 && fields.every((value) => present(value, words))
  if (!isFound) return undefined

  const hasIds = intent.ids.length > 0
  const askedById = scope.ids.length > 0
  const matching = recordLines(body).filter((line) => {
    const text = normText(line)
    return soughtValues(intent).some((value) => present(value, text))
  })
  const lines = askedById ? body : matching.join('\n')
  const printed = askedById ? extractIdTokens(body) : matching.flatMap((line) => extractIdTokens(line))
  if (hasIds && (printed.length > 0 || askedById)) return { relation: 'other', targeted: false }
  const inconclusive: ReadEvidence = { relation: 'inconclusive', targeted: false }
  const onlyPlace = printed.every(({ id }) => isDestination(intent.destination, id))
  if (scope.fetchesPlace && (hasIds || onlyPlace)) return inconclusive
  const places = [...intent.destination.values()].flat()
  const showsPlace = places.some((value) => destinationValue(value) && hasWords(value, normText(lines)))
  if (places.length > 0 && !scope.namesPlace && !showsPlace) return inconclusive
  return {
    relation: 'found',
    targeted: false,
    ...(!hasIds && { ids: printed }),
    ...(!askedById && { lines }),
  }
}

/** Relates a read that succeeded to an earlier write. `isPart` says that the text is not the whole list. */
export function relateRead(
  intent: WriteIntent,
  input: JsonObject,
  readText: string,
  isPart: boolean,
): ReadEvidence {
  const scope = scopeOf(intent, input)
  const targeted = scope.ids.some((id) => intent.ids.some((own) => idMatches(own, id)))
  const isOther = scope.isOther || (!targeted && scope.ids.length > 0 && intent.ids.length > 0)
  if (isOther) return { relation: 'other', targeted: false }
  if (targeted) return { relation: 'found', targeted, byId: true }

  const body = unfenced(readText)
  const shown = idsShown(intent, body)
  if (shown) return { relation: 'found', targeted, byId: true, lines: shown.lines }
  const gone: ReadEvidence = { relation: 'found', targeted, byId: true, gone: true }
  const listsPlace =
    !isPart && scope.namesPlace && !scope.isElsewhere && scope.others.length === 0 && isListing(body)
  if (intent.removal && intent.ids.length > 0 && listsPlace) return gone

  const byName = foundByName(intent, body, scope)
  if (byName) return byName
  const searched = scope.others.some(({ value }) => {
    const words = normText(value)
    return soughtValues(intent).some((sought) => hasWords(sought, words))
  })
  if (isPart || !searched || scope.isElsewhere) return { relation: 'inconclusive', targeted }
  return intent.removal ? gone : { relation: 'absent', targeted }
}
