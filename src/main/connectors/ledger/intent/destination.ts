import { wordSet } from '../../../../shared/util/words.ts'
import { canon } from './ids.ts'
import type { InputLeaf } from './input-leaves.ts'

/** The containers that services keep items in, as the words of argument names. Those of one line are one family. */
const FAMILIES = [
  'team teams',
  'workspace workspaces',
  'organization organisation org organizations orgs',
  'project projects',
  'database databases',
  'datasource datasources',
  'collection collections',
  'folder folders directory',
  'drive drives',
  'channel channels conversation',
  'repo repository repositories repos',
  'owner',
  'board boards',
  'list lists tasklist',
  'calendar calendars',
  'space spaces',
  'site sites',
  'spreadsheet spreadsheets',
  'base bases',
  'table tables',
  'notebook notebooks',
  'mailbox',
  'store shop',
  'cloud',
  'parent',
].map((words) => wordSet(words))
/** "teamId", "team_name" and "team" all name the team. */
const SUFFIX = /(?:ids?|names?|keys?|slugs?|uuids?|identifiers?)$/
const KIND_KEYS = wordSet('type kind object')
const MIN_DISTINCT_CHARS = 3

const letters = (key: string) => key.toLowerCase().replace(/[^a-z]/g, '')

/** The family of containers that a key names. */
function familyOfKey(key: string): string | undefined {
  const name = letters(key)
  const forms = [name, name.replace(SUFFIX, '')]
  const family = FAMILIES.find((words) => forms.some((form) => words.has(form)))
  return family && [...family][0]
}

/** Whether a JSON key holds a container in place of the item itself. */
export const isContainerKey = (key: string): boolean => familyOfKey(key) !== undefined

/** The kind of container that an argument names: `parent.database_id` names a database. */
export function familyOf({ path }: Pick<InputLeaf, 'path'>): string | undefined {
  const families = path.map(familyOfKey).filter((family) => family !== undefined)
  return families.findLast((family) => family !== 'parent') ?? families[0]
}

/** Whether an argument only says what kind of container another one names. */
export const typeTag = ({ key, path }: InputLeaf): boolean => path.length > 1 && KIND_KEYS.has(letters(key))

export type Destination = ReadonlyMap<string, readonly string[]>

/** The containers that a call names, by family. */
export function destinationOf(leaves: readonly InputLeaf[]): Destination {
  const families = new Map<string, string[]>()
  for (const leaf of leaves) {
    const family = familyOf(leaf)
    const value = canon(leaf.value)
    if (!family || !value || typeTag(leaf)) continue
    const values = families.get(family) ?? []
    if (!values.includes(value)) values.push(value)
    families.set(family, values)
  }
  for (const values of families.values()) values.sort()
  return new Map([...families].sort(([one], [other]) => (one < other ? -1 : 1)))
}

export const isDestination = (destination: Destination, value: string): boolean =>
  [...destination.values()].some((values) => values.includes(canon(value)))

/** Whether a container's value is long enough to be looked for in a text. */
export const destinationValue = (value: string): boolean => value.length >= MIN_DISTINCT_CHARS
