import type { ConnectorResultCard } from '../../../../shared/connectors/result-card.ts'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import type { TaskTools } from '../../contract/task-tools.ts'
import type { ConnectorCallResult } from '../../contract/tool.ts'
import type { ConnectorLedger } from '../../ledger/connector-ledger.ts'
import { compactListResult } from '../../paging/compact-list.ts'
import { type PagingStats, pageAll } from '../../paging/page-all.ts'
import { pageItems, type ReplyItems } from '../direct/reply-items.ts'
import { withoutClosed } from './without-closed.ts'

/** How long an ask that ends waits for calls that were stopped. */
const STOPPED_CALL_MS = 1000

interface ServiceCallsDeps {
  tools: Pick<TaskTools, 'callFull' | 'isReadOnly'>
  ledger: ConnectorLedger
  signal: AbortSignal
  /** The ask is about what is open, so the cards leave out the rest. */
  onlyOpen?: boolean
  /** The input schema of an offered tool. */
  schemaOf(tool: string): JsonObject | undefined
  /** Called before a call that may change something. */
  beforeWrite(): void
  /** The service needs a new sign-in. */
  onSignedOut(tool: string): void
  /** A call failed with this text. */
  onFailure?(text: string): void
}

export interface ServiceRead {
  name: string
  input: JsonObject
}

/** The calls of one ask. Each is settled in the ledger once. */
export function createServiceCalls(deps: ServiceCallsDeps) {
  const { tools, ledger, signal, onlyOpen, schemaOf, beforeWrite, onSignedOut, onFailure } = deps
  const cards: ConnectorResultCard[] = []
  const reads: ServiceRead[] = []
  const running = new Map<() => void, Promise<unknown>>()
  let made = 0
  let lastList: ReplyItems | undefined
  let lastPaging: PagingStats | undefined

  /** A failure that the service reports is a result, and a refused sign-in is an error. */
  function callOnce(
    name: string,
    input: JsonObject,
    onSent?: (args: JsonObject) => void,
  ): Promise<ConnectorCallResult> {
    made++
    return tools.callFull(name, input, signal, onSent)
  }

  /** Fetches the rest of a list, and shortens it. */
  async function wholeList(
    { name, input }: ServiceRead,
    { text, body }: ConnectorCallResult,
  ): Promise<{ text: string; list?: ReplyItems | undefined }> {
    const whole = await pageAll({
      tool: name,
      input,
      schema: schemaOf(name),
      first: text,
      firstBody: body,
      signal,
      wrap: wrapUntrusted,
      async call(next) {
        const page = await callOnce(name, next)
        if (page.isError) throw new Error(page.text)
        return page.body ?? page.text
      },
    }).catch(() => undefined)
    if (whole) {
      const { stats, items } = whole
      lastPaging = stats
      ledger.notePaging(stats)
      const limit = stats.complete ? '' : ' (stopped at the limit)'
      console.log(
        `[jarn-connectors] ask → paged ${name} itself: ${stats.pages} pages, ${stats.items} items${limit} in ${stats.ms}ms`,
      )
      return { text: whole.text, list: { items, more: !stats.complete } }
    }
    const list = pageItems(body ?? text)
    const short = body && compactListResult(text, body, wrapUntrusted)
    return { text: short ? short.text : text, list }
  }

  /**
   * Calls a tool and returns its text for the model, with the list that it holds. `whole` fetches a list to its end.
   * Rejects when the call could not be made.
   */
  async function call(
    name: string,
    input: JsonObject,
    { whole = true }: { whole?: boolean } = {},
  ): Promise<{ text: string; isError: boolean; body?: string; list?: ReplyItems | undefined }> {
    const readOnly = tools.isReadOnly(name, input)
    if (!readOnly) beforeWrite()
    const startedAt = performance.now()
    let sent: JsonObject | undefined
    let isSettled = false
    function settle(ok: boolean, text: string): void {
      if (isSettled) return
      isSettled = true
      if (!ok) onFailure?.(text)
      ledger.settle(name, readOnly, ok, performance.now() - startedAt, text, sent ?? input, sent && input)
    }
    const giveUp = () => settle(false, 'The call was stopped.')

    async function run() {
      const result = await callOnce(name, input, (args) => {
        sent = args
      })
      const shown =
        result.card && readOnly && onlyOpen
          ? withoutClosed(result.card, result.body ?? result.text)
          : result.card
      if (shown) cards.push(shown)
      if (result.isError || !readOnly) {
        settle(!result.isError, result.text)
        return { text: result.text, isError: result.isError }
      }
      const read = { name, input }
      reads.push(read)
      const { text, list } = whole
        ? await wholeList(read, result)
        : { text: result.text, list: pageItems(result.body ?? result.text) }
      lastList = list
      settle(true, text)
      return { text, isError: false, body: result.body ?? result.text, list }
    }

    const work = run()
    running.set(giveUp, work)
    try {
      return await work
    } catch (error) {
      const { serviceMessage } = error as { serviceMessage?: unknown }
      settle(false, typeof serviceMessage === 'string' ? serviceMessage : messageOf(error))
      if (error instanceof ReauthRequired) onSignedOut(name)
      throw error
    } finally {
      running.delete(giveUp)
    }
  }

  return {
    call,
    cards,
    reads,
    made: () => made,
    lastList: () => lastList,
    lastPaging: () => lastPaging,
    /** Waits for the calls that were stopped. The result of one that does not end is unclear. */
    async end(): Promise<void> {
      await settledWithin(Promise.allSettled(running.values()), STOPPED_CALL_MS, undefined)
      for (const giveUp of running.keys()) giveUp()
    },
  }
}
export type ServiceCalls = ReturnType<typeof createServiceCalls>
