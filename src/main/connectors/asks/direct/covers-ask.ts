/*
 * Decides whether the result of a read chosen by the model can stand for the count that was asked.
 * The ask must fit a direct list plan, the tool must be the matching list, and no argument may
 * narrow the list except to the user's own items, and that only when the plan wants it.
 */
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { setNounOf } from '../answers/set-noun.ts'
import { planDirectList } from './list-plan.ts'

/** Arguments that don't narrow a list: its size, the page and the order. */
const NEUTRAL_ARG =
  /^(?:limit|first|last|count|size|take|max|max_?results|max_?items|per_?page|page_?size|page|page_?number|offset|skip|cursor|after|before|start_?cursor|page_?token|next_?cursor|order|order_?by|order_?direction|sort|sort_?by|sort_?order|sort_?direction|direction|descending|fields|format|response_?format|include_?(?:total|count))$/i
const MINE_ARG =
  /^(?:assignee|assigned_?to|assignee_?id|owner|owner_?id|user|user_?id|member|responsible|creator)$/i
const READS = /^(?:list|get|search|find|query|read)(?:_|-|$|[a-z])/

const hasValue = (value: unknown) => value !== undefined && value !== null && value !== ''

/** Whether a read that the model made lists exactly what the ask counts. */
export function readCoversAsk(
  entry: ConnectorCatalogEntry,
  ask: string,
  read: { name: string; input: JsonObject } | undefined,
): boolean {
  const noun = setNounOf(ask)?.noun.toLowerCase()
  const { listRead } = entry
  if (!read || (!listRead && !noun)) return false
  const plan = planDirectList(listRead ?? { nouns: [noun!] }, entry, ask)
  if (!plan) return false
  // "tracker_list_issues" becomes "list_issues", so that READS can match at the start.
  const name = read.name.toLowerCase().replace(new RegExp(`^${entry.id}[_-]`), '')
  // The noun is singular, so "issue" is found in "list_issues", and "pull request" is looked up as
  // "pull_request".
  const isList = listRead
    ? read.name === listRead.tool
    : name.includes(noun!.replaceAll(' ', '_')) && READS.test(name)
  if (!isList) return false

  let isOwn = false
  for (const [key, value] of Object.entries(read.input)) {
    if (!hasValue(value) || NEUTRAL_ARG.test(key)) continue
    // An argument such as state "open" ends in false here, unless the recipe lists that very value
    // under mine.
    const narrowsToMe = listRead ? listRead.mine?.[key] === value : MINE_ARG.test(key) && value === 'me'
    if (!narrowsToMe) return false
    isOwn = true
  }
  const canBeOwn = !listRead || listRead.mine !== undefined
  // Has to agree both ways: a list of my items doesn't answer for all, nor the full list for mine.
  // The plan's has counts only where the list can be narrowed to the user.
  return isOwn === (plan.mine || (plan.has && canBeOwn))
}
