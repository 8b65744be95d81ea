/*
 * Answers a plain list or count ask with a single call to the service's list tool. The recipe, the
 * wording, the tool and its arguments are settled in that order before anything is read, so an ask
 * that doesn't fit costs no call. Every refusal gives undefined.
 */
import type { ListRead } from '../../../../shared/connectors/catalog-entry.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { answerFromItems, type DirectAnswer } from './answer-from-items.ts'
import { type DirectReadOptions, offeredTool } from './direct-read.ts'
import { planDirectList } from './list-plan.ts'
import { isWholeList, type ReplyItems } from './reply-items.ts'
import { directListArgs, propertiesOf } from './schema-args.ts'

const MAX_PROPERTY_CHARS = 80

/** Shows what the schema says of the arguments that narrow the list. */
function ownArgs({ mine = {} }: ListRead, schema: unknown): string {
  const properties = propertiesOf(schema)
  const shown = Object.keys(mine).map((name) => {
    // An argument that the schema lacks shows as null, as in "assignee=null".
    const property = JSON.stringify(properties?.[name] ?? null)
    return `${name}=${cutCharsSafe(property, MAX_PROPERTY_CHARS)}`
  })
  return shown.length > 0 ? `: ${shown.join(' ')}` : ''
}

/** Answers a plain list or count ask with one list of the service. */
export async function directListRead(
  options: DirectReadOptions<ReplyItems | undefined>,
): Promise<DirectAnswer | undefined> {
  const { entry, ask, service, read, why } = options
  const recipe = entry.listRead
  if (!recipe) return void why('no list recipe')
  const plan = planDirectList(recipe, entry, ask)
  if (!plan) return void why('not a plain list or count ask')
  const tool = await offeredTool(options, recipe.tool)
  // No reason is given here, since `offeredTool` has reported its own.
  if (!tool) return undefined
  const own = plan.has ? directListArgs(recipe, tool.input_schema, true) : undefined
  const args = own ?? directListArgs(recipe, tool.input_schema, plan.mine)
  if (!args) {
    const narrowed = plan.mine ? ` (mine)${ownArgs(recipe, tool.input_schema)}` : ''
    return void why(`arguments do not fit the schema${narrowed}`)
  }
  const reply = await read(recipe.tool, args)
  if (!reply) return void why('no items in the reply')
  // Completeness is judged by the limit really sent, not the recipe's page size: 50 items under a
  // limit lowered to 50 may be only a part.
  const answer = answerFromItems({
    service,
    ask,
    records: reply.items,
    complete: isWholeList(reply, args.limit),
    open: plan.open,
  })
  if (!answer) why('the items do not say which are open')
  return answer
}
