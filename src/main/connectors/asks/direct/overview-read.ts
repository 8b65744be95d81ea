/*
 * Walks down a service one list at a time and describes what the last list holds. Each step offers
 * its tool, builds arguments from the earlier picks, reads, and then either picks one item to go
 * deeper or ends in the answer. The steps must run in order, because each depends on the pick
 * before it. A step that can't be asked or read ends the whole attempt without an answer.
 */
import { isPlainObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { listWords } from '../../../../shared/util/words.ts'
import { itemFrom } from '../../results/items.ts'
import { MAX_RESULT_ITEMS, MAX_WALK_ITEMS } from '../../results/limits.ts'
import { withWalkOffer } from '../answers/count-line.ts'
import { plural } from '../answers/set-noun.ts'
import { spokenTitle } from '../answers/spoken-item.ts'
import { walkOf } from '../answers/walk.ts'
import type { DirectAnswer } from './answer-from-items.ts'
import { type DirectReadOptions, offeredTool } from './direct-read.ts'
import { overviewArgs, overviewLink, type Pick, pickFor, planDirectOverview } from './overview-plan.ts'
import { isWholeList, pageItems } from './reply-items.ts'

/**
 * How many titles the sentence speaks; the card can show more.
 */
const MAX_NAMED = 3

/**
 * The first of these that holds text wins, so a name serves as the id where nothing better exists.
 * With an empty result the next step has no id to send.
 */
const idOf = (record: JsonObject): string =>
  ['id', 'uuid', 'key', 'name'].map((key) => textOr(record[key], '')).find(Boolean) ?? ''

/**
 * Answers an ask for an overview. Each step of the recipe lists what is in the item that the step before it chose, such
 * as the tables of a project.
 */
export async function directOverviewRead(
  options: DirectReadOptions<string>,
): Promise<DirectAnswer | undefined> {
  const { entry, ask, service, read, why } = options
  const recipe = entry.overviewRead
  if (!recipe) return void why('no overview recipe')
  if (!planDirectOverview(recipe, entry, ask)) return void why('not a plain overview ask')

  const picks: Pick[] = []
  for (const [at, { tool: name, noun }] of recipe.steps.entries()) {
    const tool = await offeredTool(options, name)
    if (!tool) return undefined
    const isLast = at === recipe.steps.length - 1
    // The row limit goes to the last step alone, since the earlier lists serve to choose one item.
    const args = overviewArgs(tool.input_schema, picks, isLast ? recipe.rows : undefined)
    if (!args) return void why(`arguments of ${name} are not known`)
    const reply = pageItems(await read(name, args))
    if (!reply) return void why(`the reply of ${name} is not a list`)
    const records = reply.items.filter(isPlainObject)
    // An empty list on the way down leaves nothing to pick, so the answer is given at that level,
    // such as "Tracker has no projects."
    if (isLast || records.length === 0)
      return overviewAnswer({
        service,
        noun,
        records,
        complete: isWholeList(reply, isLast ? recipe.rows : undefined),
        picks,
        link: recipe.link,
      })
    const pick = pickFor(records, ask)!
    picks.push({ noun, id: idOf(pick), name: textOr(pick.name, textOr(pick.title, '')) })
  }
  // Reached only when the recipe has no steps, as the last step always returns.
  return undefined
}

interface Overview {
  service: string
  noun: string
  records: readonly JsonObject[]
  complete: boolean
  picks: readonly Pick[]
  link: string | undefined
}

function overviewAnswer({ service, noun, records, complete, picks, link }: Overview): DirectAnswer {
  const total = records.length
  const place = spokenTitle(picks.at(-1)?.name ?? '')
  const where = place ? `${place} in ${service}` : service
  const names = records
    .map((record) => spokenTitle(itemFrom(record)?.title ?? textOr(record.name, textOr(record.title, ''))))
    .filter(Boolean)
  const named = names.slice(0, MAX_NAMED)
  // The colon promises a full list: two tables are named as ": orders and customers", while five
  // give ", among them" and three names.
  const isWhole = complete && named.length === total
  // The singular needs a complete list, so a single table of an unfinished list reads "at least 1
  // tables".
  const counted = `${complete ? '' : 'at least '}${total || 'no'} ${total === 1 && complete ? noun : plural(noun)}`
  const examples = named.length > 0 ? `${isWhole ? ':' : ', among them'} ${listWords(named)}` : ''

  // Stands in for items that have no link of their own and leads to the item that was picked.
  const url = overviewLink(link, Object.fromEntries(picks.map((pick) => [pick.noun, pick.id])))
  // A record that yields no item is left off the card but still counts in the total.
  const items = records.flatMap((record) => {
    const item = itemFrom(record)
    return item ? { ...item, ...presentFields({ url: item.url ?? url }) } : []
  })
  // The subtraction comes before the `||`. When nothing is left over, an incomplete list still
  // passes 1, so the walk knows that more exists.
  const walk = walkOf(
    service,
    items.slice(0, MAX_WALK_ITEMS),
    total - Math.min(items.length, MAX_WALK_ITEMS) || (complete ? 0 : 1),
  )
  return {
    ...withWalkOffer(`${where} has ${counted}${examples}.`, walk),
    total,
    complete,
    ...(items.length > 0 && {
      card: {
        service,
        kind: 'found' as const,
        items: items.slice(0, MAX_RESULT_ITEMS),
        more: Math.max(0, total - MAX_RESULT_ITEMS),
      },
    }),
  }
}
