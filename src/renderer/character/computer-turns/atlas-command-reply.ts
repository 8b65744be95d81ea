/*
 * Parses the reply to a command search into a bounded record. The small builders at the top hold
 * the policy that the schemas share: required text is flattened and capped, optional text falls
 * back to undefined, and lists are cut to a fixed count. The item schemas feed the outer one,
 * where a bad scalar gets a fallback, so that one wrong part need not cost the whole reply.
 */
import { oneLine } from '../../../shared/util/one-line.ts'
import { validItems } from '../../../shared/util/valid-items.ts'
import { z } from '../../shared/backend/schema.ts'

/**
 * The minimum is checked on what oneLine returns, so text that it reduces to nothing is refused
 * too.
 */
const flat = (max: number) =>
  z
    .string()
    .transform((text) => oneLine(text, max))
    .pipe(z.string().min(1))
const optional = (max: number) => flat(max).optional().catch(undefined)
/**
 * Cutting after validItems keeps malformed items from using up the count.
 */
const firstItems = <Item extends z.ZodType>(item: Item, count: number) =>
  validItems(item).transform((items) => items.slice(0, count))
const optionalList = (count: number, max: number) =>
  firstItems(flat(max), count).transform((items) => (items.length > 0 ? items : undefined))

/**
 * `kind` and `focus.how` have no fallback: without either, the reply's surface becomes null, while
 * its commands are still read.
 */
const Surface = z.object({
  kind: z.enum(['command-line', 'palette', 'operator-search']),
  focus: z.object({ how: flat(200), keys: optional(40) }),
  grammar: firstItems(flat(200), 12),
  readback: optional(200),
  cancel: optional(40),
})

const Command = z.object({
  name: flat(80),
  summary: flat(200).catch(''),
  sourceUrl: flat(300).catch(''),
  syntax: optional(200),
  options: optionalList(16, 60),
  aliases: optionalList(8, 60),
  menuPath: optionalList(6, 80),
  keys: optional(40),
})

const Control = z.object({
  label: flat(80),
  where: flat(120),
  sourceUrl: flat(300).catch(''),
  looks: optional(120),
  command: optional(80),
})

const AtlasCommandReply = z.object({
  surface: Surface.nullable().catch(null),
  commands: firstItems(Command, 24),
  known: z.boolean().catch(false),
  controls: firstItems(Control, 12),
  inputs: firstItems(z.object({ input: flat(120), context: flat(200).catch('') }), 12),
  entry: z.enum(['name-args', 'expression']).optional().catch(undefined),
})

/** Reads the result of a search for an app's commands. Malformed items are dropped; a non-object returns null. */
export const readAtlasCommandReply = (reply: unknown) => AtlasCommandReply.safeParse(reply).data ?? null
