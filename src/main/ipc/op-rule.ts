import { z } from 'zod'
import type { MessageEvent, MessageHandler, MessageListener } from '../../platform/messages.ts'
import type { ArgumentsOf, ResultOf } from '../../shared/ipc/ipc.ts'
import { messageOf } from '../../shared/util/message-of.ts'
import type { PageName } from './own-pages.ts'

type SchemasFor<Arguments extends unknown[]> = { [Index in keyof Arguments]-?: z.ZodType<Arguments[Index]> }

/** The schemas for the arguments of an entry in the tables of `src/shared/ipc`. */
export type SchemasOf<Entry> = SchemasFor<ArgumentsOf<Entry>>

/** Who may send an op, and with what. */
export interface ListenerRule<Entry, Schemas extends SchemasOf<Entry> | undefined> {
  callers: readonly PageName[]
  /** One schema for each argument. Without it, the handler has to check unknown values. */
  args?: Schemas
}

/** Who may call an op or a plain channel, and with what. */
export interface OpRule<Entry, Schemas extends SchemasOf<Entry> | undefined>
  extends ListenerRule<Entry, Schemas> {
  /** The reply to every other page. Without it, the other page's call fails. */
  refusal?(...args: unknown[]): ResultOf<Entry>
}

type CheckedArguments<Schemas> = Schemas extends readonly unknown[]
  ? { [Index in keyof Schemas]: z.output<Schemas[Index]> }
  : unknown[]

export type OpListener<Schemas> = (event: MessageEvent, ...args: CheckedArguments<Schemas>) => void
export type OpHandler<Entry, Schemas> = (
  event: MessageEvent,
  ...args: CheckedArguments<Schemas>
) => ResultOf<Entry> | Promise<ResultOf<Entry>>

/** Any rule, as the transport sees it. */
export interface AnyRule {
  callers: readonly string[]
  args?: readonly z.ZodType[]
  refusal?(...args: unknown[]): unknown
}

/** Throws when the sender may not call `what`. This process itself always may. */
function checkSender(what: string, callers: readonly string[], event: MessageEvent | null): void {
  if (!event) return
  const { name } = event.sender
  if (!event.isMainFrame) throw new Error(`A frame inside the page "${name}" may not call ${what}.`)
  if (name !== undefined && callers.includes(name)) return
  throw new Error(
    `The page "${name}" may not call ${what}. If it should, add it to the callers where ${what} is registered.`,
  )
}

/** Returns a function that validates the arguments of `what`, or throws. */
function argumentReader(what: string, schemas: AnyRule['args']): (args: unknown[]) => unknown[] {
  if (!schemas) return (args) => args
  const schema = z.tuple(schemas as [z.ZodType])
  return (args) => {
    const checked = schema.safeParse(args.slice(0, schemas.length))
    if (checked.success) return checked.data
    throw new Error(`Invalid arguments for ${what}: ${z.prettifyError(checked.error)}`)
  }
}

/** Returns a handler that gets only arguments that match the rule, from any caller. */
export function withArguments(what: string, { args }: AnyRule, handler: MessageHandler): MessageHandler {
  const read = argumentReader(what, args)
  return (event, ...given) => handler(event, ...read(given))
}

/** Returns a handler that also refuses every page that the rule does not name. */
export function forCallers(what: string, rule: AnyRule, handler: MessageHandler): MessageHandler {
  const answer = withArguments(what, rule, handler)
  return (event, ...args) => {
    try {
      checkSender(what, rule.callers, event)
    } catch (error) {
      if (rule.refusal) return rule.refusal(...args)
      throw error
    }
    return answer(event, ...args)
  }
}

/** The same for one-way messages. Nobody waits for a reply, so a refusal is logged. */
export function forSenders(what: string, rule: AnyRule, listener: MessageListener): MessageListener {
  const read = argumentReader(what, rule.args)
  return (event, ...given) => {
    let args: unknown[]
    try {
      checkSender(what, rule.callers, event)
      args = read(given)
    } catch (error) {
      console.warn(`[jarn-ipc] ${messageOf(error)}`)
      return
    }
    listener(event, ...args)
  }
}
