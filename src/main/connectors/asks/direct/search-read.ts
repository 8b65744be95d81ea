/*
 * Finds one item by a single search call and answers with its title, link and card. The plan
 * supplies the query, the tool's schema decides whether the call can be made, and the titles in
 * the reply decide whether there is one clear match. Where a step can't go on, the result is
 * undefined and the caller may try another reader. An error thrown by the read is not caught here
 * and reaches the caller.
 */
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { isPlainObject } from '../../../../shared/util/json.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { itemFrom } from '../../results/items.ts'
import { foundOneLine } from '../answers/count-line.ts'
import { spokenTitle, stem } from '../answers/spoken-item.ts'
import { openOneWalk } from '../answers/walk.ts'
import type { DirectAnswer } from './answer-from-items.ts'
import { type DirectReadOptions, offeredTool } from './direct-read.ts'
import { pageItems } from './reply-items.ts'
import { hasRequired, propertiesOf, rowCount, takesString } from './schema-args.ts'
import { planDirectSearch } from './search-plan.ts'

const MAX_PLACE_CHARS = 60

/** Whether a title holds every word, in singular or plural. */
function titleHolds(title: string, words: readonly string[]): boolean {
  // Both sides go through the same normalizing and stemming, so the order of the words and extra
  // words in the title don't matter.
  const stems = new Set(normText(title).split(' ').map(stem))
  // Normalizing may split one word into several parts, and then the title has to hold each of
  // them.
  return words.every((word) =>
    normText(word)
      .split(' ')
      .every((part) => stems.has(stem(part))),
  )
}

/** Answers an ask for one item with one search of the service. */
export async function directSearchRead(
  options: DirectReadOptions<string>,
): Promise<DirectAnswer | undefined> {
  const { entry, ask, service, read, why } = options
  const recipe = entry.searchRead
  if (!recipe) return void why('no search recipe')
  const plan = planDirectSearch(recipe, entry, ask)
  if (!plan) return void why('not a plain find about a subject')
  const tool = await offeredTool(options, recipe.tool)
  if (!tool) return undefined
  const schema = tool.input_schema
  const properties = propertiesOf(schema) ?? {}
  const { query, pageSize, pageSizeArg = '' } = recipe
  // The recipe names the argument, but the schema of the offered tool has the last word. A
  // mismatch ends here, before a call is made.
  if (!(query in properties) || !takesString(properties[query], plan.query))
    return void why(`${query} is not a string in the schema`)
  // Without a usable size the argument is left out of the call.
  const size = rowCount(properties[pageSizeArg], pageSize)
  const args: JsonObject = { [query]: plan.query, ...(size !== undefined && { [pageSizeArg]: size }) }
  // Only the query and the page size can be filled in, so a tool that requires anything more can't
  // be called from here.
  if (!hasRequired(schema, args)) return void why('a required argument is not known')

  const reply = pageItems(await read(recipe.tool, args))
  if (!reply) return void why('the search reply is not a list')
  // Keeps the raw record beside its item, because the path for the spoken line is read from the
  // record. Records that give no item are dropped.
  const hits = reply.items.filter(isPlainObject).flatMap((record) => {
    const item = itemFrom(record)
    return item ? { record, item } : []
  })
  // The service's own ranking is not enough: a hit counts only when its title holds all the
  // subject words.
  const strong = hits.filter(({ item }) => titleHolds(item.title, plan.words))
  // Exactly one strong hit is an answer. With two of five titles holding the words, the ask stays
  // open instead of the first being picked.
  const [match] = strong
  if (!match || strong.length > 1)
    return void why(`${strong.length} titles hold "${plan.query}" (${hits.length} results)`)
  const { record, item } = match
  if (!item.url) return void why('the match has no link')
  // A title with nothing to speak, such as a lone emoji, keeps its original form.
  const found = { ...item, title: spokenTitle(item.title) || item.title }
  return {
    text: foundOneLine(service, item.title, recipe.noun, trimmedText(record.path, MAX_PLACE_CHARS)),
    total: 1,
    complete: true,
    card: { service, kind: 'found', items: [found], more: 0 },
    walk: openOneWalk(service, found),
  }
}
