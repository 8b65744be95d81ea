/*
 * Takes a tool name and arguments, finds the tool among the connected services, puts a write to
 * the user through the gate, sends the call and returns the reply fenced as untrusted text. The
 * arguments can change twice on the way: when a message recipient is resolved to an address, and
 * when the user edits them on the card. So `args`, `proposed` and `sent` are kept apart and
 * compared before the call goes out. One instance remembers the names called last, the time of the
 * last call and the item titles seen in results, which later cards can show.
 */
import { isDeepStrictEqual } from 'node:util'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import type { WriteDecision } from '../../../../shared/connectors/writes.ts'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { callWrites } from '../../../../shared/safety/writes-data.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { ConnectorHost } from '../../contract/connector-host.ts'
import { ReauthRequired, ServiceRefusal, StepUpRequired } from '../../contract/errors.ts'
import type { MessageRecipient } from '../../contract/local-sources.ts'
import type { ToolResult } from '../../contract/session.ts'
import type { CallContext, ConnectorCallResult, ConnectorTool } from '../../contract/tool.ts'
import type { ConnectionSource } from '../../contract/tool-directory.ts'
import type { WriteGate } from '../../contract/write-gate.ts'
import { connectorResultCard } from '../../results/result-card.ts'
import { connectionAccount, spokenServiceName } from '../names/service-names.ts'
import { MAX_FULL_RESULT_CHARS, MAX_RESULT_CHARS, resultText, writeNotSentText } from './call-texts.ts'
import { FailedCall } from './failed-call.ts'
import { itemReadFor } from './item-read.ts'
import { createItemTitles, titleIn } from './item-titles.ts'

const MAX_RECENT = 10
const FOLLOW_UP_MS = 15 * 60_000
/** The card waits no longer for the title of its item. */
const TITLE_WAIT_MS = 2000
/**
 * Both limits apply to arguments already turned into JSON, so a cut text may end in the middle of
 * a value. The gate still receives the whole arguments beside the shortened summary.
 */
const MAX_SUMMARY_ARGS = 300
const MAX_NOTE_ARGS = 2000

export interface ToolCallsDeps {
  source: ConnectionSource
  /** `tools` lists only those that the model may call. */
  host: Pick<ConnectorHost, 'tools' | 'allTools' | 'exposure'>
  gate: WriteGate
  /** Absent where messages can't be sent from this computer. */
  messageRecipient?(to: string, signal: AbortSignal | undefined): Promise<MessageRecipient>
  now?: () => number
}

interface Proposal {
  /** The service's spoken name. */
  service: string
  account: string
  args: JsonObject
  context: CallContext
  /** The title of the item that is changed, where it is known. */
  item?: string | undefined
}

interface Decided {
  approved: boolean
  decision: WriteDecision
  args: JsonObject
}

/** Calls the tools of the connected services. Nothing is written before the user has said yes. */
export class ToolCalls {
  readonly #deps: ToolCallsDeps
  readonly #now: () => number
  readonly #titles = createItemTitles()
  #recent: string[] = []
  /**
   * Before the first call the elapsed time comes out as infinity, so `usedLately` is false without
   * a special case.
   */
  #usedAt = Number.NEGATIVE_INFINITY

  constructor(deps: ToolCallsDeps) {
    this.#deps = deps
    this.#now = deps.now ?? Date.now
  }

  /** The names of the tools that were called last, newest first. */
  get recent(): readonly string[] {
    return this.#recent
  }

  /**
   * The bound is exclusive: a call that came back exactly 900,000 ms ago no longer counts.
   */
  get usedLately(): boolean {
    return this.#now() - this.#usedAt < FOLLOW_UP_MS
  }

  /**
   * Refusals that the model can explain to the user (writes switched off, unclear recipient, no
   * approval) come back as results with `isError`. An unknown tool, a lost connection or a failed
   * send throws instead. The order matters: the recipient is settled before the user is asked, so
   * that the card shows the real address.
   */
  async call(name: string, args: JsonObject = {}, context: CallContext = {}): Promise<ConnectorCallResult> {
    const { source, host } = this.#deps
    const services = this.#servicesFor(name)
    const tools = await host.tools({ services })
    const tool = tools.find((each) => each.name === name)
    if (!tool) {
      // The first list leaves out tools that the model may not call. This second look tells a
      // write that is switched off from a name that no service knows.
      const held = (await host.allTools({ services })).find((each) => each.name === name)
      if (held && host.exposure(held) === 'writes_off')
        return { text: writeNotSentText(this.nameOf(held), 'writes_off', false), isError: true, tool: held }
      throw this.#unknown(name, services)
    }
    const service = this.nameOf(tool)
    const writes = callWrites(tool, args)

    const fence = (text: string) => wrapUntrusted(`${tool.service}:${tool.mcpName}`, text)
    const recipient = await this.#recipientOf(tool, args, context.signal)
    if (recipient && 'unclear' in recipient) {
      const { unclear, found } = recipient
      const text = `${unclear} So nothing was written to ${service}. Ask the user in your reply to whom it goes, or call this again with the number.`
      // What was found while looking up the recipient is data, so it is fenced like a service's
      // reply, while the instruction stays outside the fence.
      return { text: found ? `${text}\n${fence(found)}` : text, isError: true, tool }
    }
    const proposed = recipient ? { ...args, to: recipient.address } : args

    let sent = proposed
    if (writes) {
      const account = connectionAccount(service, this.#connectionOf(tool))
      // The cheapest source comes first. The service is read for a title only when neither the
      // recipient's name nor an earlier result supplies one.
      const item =
        recipient?.name ??
        this.#titles.find(tool.connectionId, args) ??
        (await this.#readTitle(tool, args, tools, context.signal))
      const decided = await this.#ask(tool, { service, account, args: proposed, context, item })
      if (!decided.approved) {
        const text = writeNotSentText(service, decided.decision, context.untrustedContextSeen === true)
        return { text, isError: true, tool }
      }
      sent = decided.args
    }
    // Two comparisons, because only edits by the user need the note. If `to: 'Ann'` is resolved to
    // an address and approved untouched, `isEdited` is false and `isChanged` is true: no note is
    // written, but the caller still learns what was sent.
    const isEdited = !isDeepStrictEqual(sent, proposed)
    const isChanged = !isDeepStrictEqual(sent, args)
    const note = isEdited
      ? `The user edited this change on the confirmation card before approving it. What was actually sent: ${cutCharsSafe(JSON.stringify(sent), MAX_NOTE_ARGS)}. Report and read back the edited values, not your original ones.\n`
      : ''
    // This runs before the send, so the caller knows the changed arguments even when the call then
    // fails.
    if (isChanged) context.onSent?.(sent)

    let result: ToolResult
    try {
      // The user may have disconnected the service while the card was up.
      result = await this.#send(this.#connectionOf(tool), tool, sent, context)
    } catch (error) {
      // After an edit the model must learn the edited values even though the call failed, so the
      // note travels with the error. Errors that are neither refusals nor follow an edit pass
      // through unchanged.
      throw isEdited || error instanceof ServiceRefusal ? new FailedCall(error, { note, fence }) : error
    }
    // A repeated name moves to the front instead of appearing twice: calling a, b, a leaves [a,
    // b]. This is also reached when the service answers with `isError`, but not when the send
    // throws.
    this.#recent = [name, ...this.#recent.filter((each) => each !== name)].slice(0, MAX_RECENT)
    this.#usedAt = this.#now()
    source.patch(tool.connectionId, { lastUsedAt: this.#usedAt })

    const isError = result.isError === true
    if (!isError) this.#titles.note(tool.connectionId, result)
    const card = connectorResultCard(result, service, writes ? 'changed' : 'found')
    const text = fence(resultText(result))
    // The longer text is prepared only for reads that succeeded, and is attached only if it
    // exceeds `MAX_RESULT_CHARS`.
    const body = writes || isError ? '' : resultText(result, MAX_FULL_RESULT_CHARS)
    return {
      text: note + text,
      isError,
      tool,
      ...(body.length > MAX_RESULT_CHARS && { body }),
      ...(card && { card }),
      ...(isChanged && { sentArgs: sent, serviceText: text }),
    }
  }

  nameOf({ service, name }: Pick<ConnectorTool, 'service' | 'name'>): string {
    const entry = this.#deps.source.catalog.entry(service)
    return entry ? spokenServiceName(entry, name) : service
  }

  /** The services to which a tool of this name can belong. */
  #servicesFor(name: string): string[] {
    // The underscore is part of the prefix, so `mail` does not match `mailbox_list`. Several
    // services can match through a shared namespace, and the result is empty when none does.
    return this.#deps.source.catalog
      .entries()
      .filter(({ id, namespaces = [] }) =>
        [id, ...namespaces].some((prefix) => name.startsWith(`${prefix}_`)),
      )
      .map(({ id }) => id)
  }

  #connectionOf({ connectionId }: ConnectorTool): ConnectorConnection {
    const connection = this.#deps.source.connections().find(({ id }) => id === connectionId)
    if (!connection) throw new Error('That service was disconnected.')
    return connection
  }

  #unknown(name: string, services: readonly string[]): Error {
    // A tool can be absent because its service needs a new sign-in. That is looked for first,
    // since searching for tools again would not help then.
    const signedOut = this.#deps.source
      .connections()
      .find(({ service, needsReauth }) => needsReauth && services.includes(service))
    return signedOut
      ? this.#signedOut(signedOut)
      : new Error(`Unknown or disconnected tool: ${name}. Search for tools again.`)
  }

  #signedOut({ service, authMode }: ConnectorConnection): ReauthRequired {
    const name = this.#deps.source.catalog.entry(service)?.name ?? service
    return new ReauthRequired(
      authMode === 'static'
        ? `${name} needs a new key. Paste one in Connections.`
        : `${name} needs you to sign in again. Reconnect it in Connections.`,
    )
  }

  /** Messages knows only addresses, and the user knows people. */
  async #recipientOf({ service, mcpName }: ConnectorTool, { to }: JsonObject, signal?: AbortSignal) {
    // For other tools, for a `to` that is not a string, or where no lookup is provided, the result
    // is undefined and the arguments go on as they are.
    const isMessage = service === 'messages' && mcpName === 'messages_send' && typeof to === 'string'
    return isMessage ? this.#deps.messageRecipient?.(to, signal) : undefined
  }

  /** One read of the item, where the service has such a tool. */
  async #readTitle(
    change: ConnectorTool,
    args: JsonObject,
    tools: readonly ConnectorTool[],
    signal?: AbortSignal,
  ): Promise<string | undefined> {
    const read = itemReadFor(change, args, tools)
    if (!read) return undefined
    const { tool, input } = read
    const session = this.#deps.source.session(this.#connectionOf(tool))
    const result = await settledWithin(
      () => session.callTool(tool.mcpName, input, signal),
      TITLE_WAIT_MS,
      undefined,
    )
    return result && !result.isError ? titleIn(result, input) : undefined
  }

  /** Asks the user. Every answer that is not a clear yes with its arguments counts as a no. */
  async #ask(tool: ConnectorTool, { service, account, args, context, item }: Proposal): Promise<Decided> {
    const { connectionId, mcpName } = tool
    const { untrustedContextSeen = false, isAskedFor, standingGrants = [], signal } = context
    try {
      const answer = await this.#deps.gate.confirmWriteArgs({
        connectionId,
        service: tool.service,
        toolName: tool.name,
        mcpName,
        args,
        untrustedContextSeen,
        ...(isAskedFor && { isAskedFor }),
        summary: `${service}: ${mcpName.replace(/[_-]+/g, ' ')} ${cutCharsSafe(JSON.stringify(args), MAX_SUMMARY_ARGS)}`,
        account,
        ...(item && { item }),
        ...(standingGrants.length > 0 && { standingGrants }),
        ...(signal && { signal }),
      })
      const sent = asObject(answer.args)
      // A yes without an object of arguments becomes a no. The fallback to `args` only fills the
      // field, because `call` reads it after an approval alone.
      return { ...answer, approved: answer.approved === true && sent !== null, args: sent ?? args }
    } catch {
      // A gate that throws counts as a refusal, so the write is not sent and the model gets a text
      // instead of an exception.
      return { approved: false, decision: 'no_surface', args }
    }
  }

  async #send(
    connection: ConnectorConnection,
    tool: ConnectorTool,
    args: JsonObject,
    { signal, userWaits = false }: CallContext,
  ): Promise<ToolResult> {
    const { source } = this.#deps
    try {
      return await source.session(connection).callTool(tool.mcpName, args, signal)
    } catch (error) {
      if (error instanceof ReauthRequired) {
        source.dropSession(connection.id)
        throw this.#signedOut(connection)
      }
      if (!(error instanceof StepUpRequired)) throw error
      // The missing scopes are recorded before the check below, so the connection keeps them even
      // when no user is waiting to grant them.
      source.patch(connection.id, { stepUpScopes: error.scopes })
      if (!userWaits)
        throw new Error(`${this.nameOf(tool)} needs more access for this. Reconnect it in Connections.`)
      // The old scopes are asked for along with the new ones, without duplicates: [a, b] and [b,
      // c] give [a, b, c].
      const widened = await source.widen(connection, [...new Set([...connection.scopes, ...error.scopes])])
      source.patch(widened.id, { stepUpScopes: undefined })
      // `userWaits` is left out on purpose of the retry. It then defaults to false, so a second
      // demand for more access throws instead of asking the user in a loop.
      return this.#send(widened, tool, args, { ...(signal && { signal }) })
    }
  }
}
