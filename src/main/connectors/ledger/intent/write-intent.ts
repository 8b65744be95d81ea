import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { type Destination, destinationOf, familyOf, isDestination } from './destination.ts'
import type { IdToken } from './id-tokens.ts'
import { canon } from './ids.ts'
import { type InputLeaf, leaves } from './input-leaves.ts'
import { shortHash } from './words.ts'

const MAX_IDS = 12
const MAX_FIELDS = 12

const ITEM =
  `issue|ticket|task|card|page|doc|document|file|event|message|thread|comment|record|row|item|contact|deal|
lead|opportunity|company|customer|invoice|order|product|price|coupon|subscription|payment|charge|refund|quote|bill|
estimate|pull|pullrequest|pr|mergerequest|mr|draft|note|reminder|post|block|entry|incident|alert|release|deployment|
template|form|response|campaign|case|object|resource|email|mail|story|epic|bug|initiative|milestone|label|cycle|view|
feedback|submission|transaction|expense|meeting|booking|survey|segment|flag|experiment|dashboard|query|story|asset|design`.replace(
    /\s/g,
    '',
  )
/** Arguments that hold the item's id, in letters only. */
const ID_KEY = new RegExp(
  `^(?:id|ids|identifier|uuid|gid|key|url|number|(?:${ITEM})(?:id|key|number|uuid|identifier|url))$`,
)
const FIELD_KEY = wordSet(
  `title name summary subject headline body description content contents text message note notes comment markdown
  html details label labels tags status state priority email phone amount value caption heading question answer
  new_str new_string replacement rich_text plain_text`,
)
const IDENTIFYING_KEY = wordSet('title name summary subject headline')
const PERSON_KEY = wordSet('assignee assignee_name assigneename assigned_to assignedto')
const REMOVAL_VERB =
  /(?:^|_)(?:delete|remove|archive|trash|destroy|discard)(?!_(?:labels?|tags?|members?|reactions?|assignees?|reviewers?|relations?|links?|attendees?))(?:_|$)/

const letters = (key: string) => key.toLowerCase().replace(/[^a-z]/g, '')
const snakeCase = (name: string) =>
  name
    .replace(/([a-z\d])([A-Z])/g, '$1_$2')
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '_')

/** What a write changes, and by what a later read can recognise it. */
export interface WriteIntent {
  ids: string[]
  /** Those of the ids that may be something else. */
  weak: Set<string>
  destination: Destination
  /** The values of the fields that tell items apart, such as the title. */
  identifying: string[]
  fields: string[]
  /** Who the item was given to. A read may name them in another way, such as by their mail address. */
  people: string[]
  removal: boolean
  digest: string
  /** Known to be the same for a repetition of the write, also when it is worded a little differently. */
  key: string
}

/** Whether the argument holds the id of the item, and not of its container. */
export const isItemId = (leaf: InputLeaf): boolean =>
  leaf.path.length === 1 && !familyOf(leaf) && ID_KEY.test(letters(leaf.key))

/** The values by which a read is searched for the written item. */
export const soughtValues = ({ identifying, fields }: WriteIntent): string[] =>
  identifying.length > 0 ? identifying : fields

const loosened = (values: readonly string[]) =>
  [...new Set(values.map((value) => value.replace(/[^\p{L}\p{N}]+/gu, ' ').trim()).filter(Boolean))].sort()

export function writeIntent(tool: string, input: JsonObject): WriteIntent {
  const all = leaves(input)
  const ids = new Set<string>()
  const fields = new Set<string>()
  const identifying = new Set<string>()
  const people = new Set<string>()
  for (const leaf of all) {
    if (familyOf(leaf)) continue
    if (isItemId(leaf)) ids.add(leaf.value)
    if (PERSON_KEY.has(leaf.key.toLowerCase())) people.add(normText(leaf.value))
    const value = FIELD_KEY.has(leaf.key.toLowerCase()) ? normText(leaf.value) : ''
    if (value.length < 2) continue
    if (fields.size < MAX_FIELDS) fields.add(value)
    if (IDENTIFYING_KEY.has(leaf.key.toLowerCase())) identifying.add(value)
  }
  const destination = destinationOf(all)
  const place = [...destination]
  const sortedIds = [...ids].sort()
  const known = identifying.size > 0 ? identifying : fields
  return {
    ids: [...ids].slice(0, MAX_IDS),
    weak: new Set(),
    destination,
    identifying: [...identifying],
    fields: [...fields],
    people: [...people],
    // Some tools run any method of their service.
    removal: REMOVAL_VERB.test(snakeCase(`${tool}_${textOr(input.method, '')}`)),
    digest: shortHash([tool, [...fields, ...people].sort(), place, sortedIds]),
    key: shortHash([tool, loosened([...known, ...people]), place, sortedIds]),
  }
}

/** Adds ids that a service gave the written item. */
export function adoptIds(intent: WriteIntent, tokens: readonly IdToken[]): void {
  const held = new Set(intent.ids.map(canon))
  for (const { id, strong } of tokens) {
    if (intent.ids.length >= MAX_IDS) return
    if (isDestination(intent.destination, id) || held.has(canon(id))) continue
    held.add(canon(id))
    intent.ids.push(id)
    if (!strong) intent.weak.add(id)
  }
}
