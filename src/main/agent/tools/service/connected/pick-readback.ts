/*
 * Picks a read of the same service to check a write, and fills its arguments. The nouns in the
 * write's name are matched with those of each candidate, and a candidate whose required arguments
 * cannot be filled is dropped. The rest are scored by shared nouns and by how exactly they read.
 * The result is null when the write has no noun or no candidate is left.
 */
import { callWrites } from '../../../../../shared/safety/writes-data.ts'
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { type JsonObject, textOr } from '../../../../../shared/util/json.ts'
import type { ConnectorTool } from './connector-tool.ts'
import { argumentsOf } from './input-shape.ts'

const WRITE_VERBS = new Set(
  'create add new save update edit set patch move post send delete remove archive'.split(' '),
)
const EXACT_READS = new Set('get fetch read retrieve view'.split(' '))
const BROAD_READS = new Set('list search find query'.split(' '))
const IDENTIFYING = ['title', 'name', 'subject', 'summary', 'text']
/**
 * Matches issueId, issue_id and id, but not "paid", because the suffix needs an underscore or a
 * capital I.
 */
const ID_KEY = /^(?:id|ID|uid|key|identifier|number)$|_(?:id|number)$|[a-z]I[dD]$/
/** Some tools take the item's id under its plain name. */
const ITEM_KEY = /^(?:doc|document|event|file|issue|page|record|task)$/i
const QUERY_KEYS = /^(?:q|query|search|term|keywords?)$/i

export interface Readback {
  tool: ConnectorTool
  input: JsonObject
}

/**
 * Splits snake case and camel case alike, so listIssues and list_issues both give "list" and
 * "issue". The final s stays after another s and in words of three letters or fewer, as in
 * "access" and "gas".
 */
const singularWords = (name: string): string[] =>
  (name.match(/[A-Z]?[a-z\d]+|[A-Z]+(?![a-z])/g) ?? []).map((word) =>
    word.toLowerCase().replace(/(?<=\w\w[^s])s$/, ''),
  )

/** The words of the tool's name, or of the method that the call runs. */
function wordsOf({ name, service, readCall }: ConnectorTool, args: JsonObject): string[] {
  // The service's own name would otherwise count as a shared noun for tools that carry it as a
  // prefix.
  const own = singularWords(service)
  return singularWords(readCall ? textOr(args[readCall.methodArg], '') : name).filter(
    (word) => !own.includes(word),
  )
}

const plain = (value: unknown) => (['string', 'number', 'boolean'].includes(typeof value) ? value : undefined)

/** Chooses the read that best shows whether a write landed. `ids` are those that the write's output names. */
export function pickReadback(
  write: ConnectorTool,
  written: JsonObject,
  ids: readonly string[],
  tools: readonly ConnectorTool[],
): Readback | null {
  const nouns = wordsOf(write, written).filter((word) => !WRITE_VERBS.has(word))
  if (nouns.length === 0) return null
  // An id that is not a link is preferred, and the first link serves if there is none.
  const newId = ids.find((id) => !/^https?:/i.test(id)) ?? ids[0]
  const identifying = IDENTIFYING.map((key) => trimmedText(written[key])).find(Boolean)

  function argumentsFor(tool: ConnectorTool, isExact: boolean): JsonObject | null {
    const { properties, required } = argumentsOf(tool.inputSchema)
    const query = (key: string) => (QUERY_KEYS.test(key) ? identifying : undefined)
    const input: JsonObject = {}
    for (const key of required) {
      const isItem = ID_KEY.test(key) || ITEM_KEY.test(key)
      // The write's own argument wins over the new id, so an update is read back by the id it was
      // given.
      input[key] = plain(written[key]) ?? (isItem ? newId : query(key))
      if (input[key] === undefined) return null
    }
    for (const key of Object.keys(properties).filter((each) => !required.includes(each))) {
      // An optional id comes from the write's arguments alone, and an exact read gets no optional
      // search text.
      const value = ID_KEY.test(key) ? plain(written[key]) : isExact ? undefined : query(key)
      if (value !== undefined) input[key] = value
    }
    return input
  }

  let best: (Readback & { score: number }) | undefined
  for (const tool of tools.filter((each) => !callWrites(each, {}) && each.service === write.service)) {
    const words = wordsOf(tool, {})
    const isExact = words.some((word) => EXACT_READS.has(word))
    const isBroad = words.some((word) => BROAD_READS.has(word))
    // A bare "fetch" names no noun, so it counts as sharing one.
    const readsAnything = isExact && words.every((word) => EXACT_READS.has(word))
    const shared = readsAnything ? 1 : nouns.filter((noun) => words.includes(noun)).length
    const input = (isExact || isBroad) && shared > 0 && argumentsFor(tool, isExact)
    if (!input) continue
    // With one shared noun, an exact read with arguments scores 21, a broad one 11, and an exact
    // one without arguments 6.
    const score = shared + (isExact && Object.keys(input).length > 0 ? 20 : isBroad ? 10 : 5)
    // On a tie the earlier tool stays.
    if (!best || score > best.score) best = { tool, input, score }
  }
  return best ? { tool: best.tool, input: best.input } : null
}
