import type { JsonObject } from '../../../shared/util/json.ts'
import type { OfferedTools } from '../contract/task-tools.ts'
import type { PagingStats } from '../paging/page-all.ts'
import { capsSize, isShortened, repliesWithMore, wantsAll, wantsFew } from './ask-scope.ts'
import { classifyCallError } from './call-error.ts'
import { closingLines, type Unsaid } from './closing-lines.ts'
import { extractIdTokens } from './intent/id-tokens.ts'
import { adoptIds, writeIntent } from './intent/write-intent.ts'
import type { ConnectorLedgerReport, ConnectorReceipt, LedgerOutcome, LedgerWrite } from './receipt.ts'
import { type NamedService, servicesUsedIn } from './services-used.ts'
import { isSameWrite, settleFailedRead, settleWrite, stampReceipt } from './settle-write.ts'

const MAX_SEEN_IDS = 500

export interface ConnectorLedgerOptions {
  ask: string
  /** What made the ledger, such as "background-task". */
  route: string
  /** Refuses a write that may already have been made, and adds to the answer what it leaves out. */
  enforced: boolean
  /** The service that a tool belongs to. */
  serviceOf(tool: string): NamedService | undefined
}

/** Keeps the accounts of one ask's calls to connected services, so that Jarn says only what is true of them. */
export class ConnectorLedger {
  /** The answer was made from what the reads returned, without the model's own answer. */
  fromRead = false

  readonly #options: ConnectorLedgerOptions
  readonly #receipts: ConnectorReceipt[] = []
  #writes: LedgerWrite[] = []
  #offered: OfferedTools = { tools: [], hot: [] }
  #named: NamedService[] = []
  readonly #names = new Map<string, string>()
  readonly #reconnect = new Map<string, string>()
  readonly #pastedKey = new Set<string>()
  readonly #seenIds = new Map<string, Set<string>>()
  /** The service, by the tool whose reply left pages that the ask needs. */
  readonly #morePages = new Map<string, string>()
  #toldToCall = false
  #toldToReadBack = false
  #hasAddedLines = false
  readonly #turns: { ms: number; failed: boolean }[] = []
  readonly #paging: PagingStats[] = []

  constructor(options: ConnectorLedgerOptions) {
    this.#options = options
  }

  loaded(offered: OfferedTools): void {
    this.#offered = offered
    const signedOut = new Set(offered.signedOut?.map(({ service }) => service))
    for (const { service, name } of offered.signedOut ?? []) this.#names.set(service, name)
    this.#named = servicesUsedIn(this.#options.ask, this.#services()).filter(
      ({ service }) => !signedOut.has(service),
    )
  }

  /** For the model's first message. */
  signedOutNote(): string {
    const names = this.#offered.signedOut?.map(({ name }) => name) ?? []
    if (!this.#options.enforced || names.length === 0) return ''
    const which = names.length === 1 ? 'it' : 'one of them'
    return `Signed out right now: ${names.join(', ')}. If this task needs ${which}, do not use a browser or any other route for it; tell the user to reconnect it in Connections, and say what you could not do.`
  }

  /** Returns null when the call may run, or a refusal for the model. */
  guard(tool: string, readOnly: boolean, input?: JsonObject): string | null {
    if (readOnly || !this.#options.enforced) return null
    const { service, name } = this.#serviceOf(tool)
    const earlier = this.#writes.filter((write) => write.service === service && write.tool === tool)
    const refuse = (blocked: NonNullable<ConnectorReceipt['blocked']>, why: string) => {
      this.#receipts.push({ tool, service, kind: 'write', ok: false, ms: 0, blocked })
      return `Not run: ${why}`
    }
    if (earlier.some(({ landed }) => landed === 'unknown'))
      return refuse(
        'retry_without_lookup',
        `the earlier ${tool} call ended without a clear result and may already have made this change in ${name}. Look it up with a ${name} read tool first; run it again only if the change is not there.`,
      )
    const intent = input && writeIntent(tool, input)
    const same = earlier.filter((write) => !intent || isSameWrite(intent, write))
    const found = same.find(({ recovered }) => recovered)
    if (found?.foundByName)
      return refuse(
        'already_landed',
        `your lookup found an item in ${name} that matches this change, so the earlier ${tool} call may already have made it. Do not make it again. Read that item back, and if it is an older one, tell the user instead of making another.`,
      )
    if (found)
      return refuse(
        'already_landed',
        `the earlier ${tool} call did make this change in ${name}; your lookup found it. Do not make it again. Read it back instead.`,
      )
    if (intent && same.some(({ retry, landed }) => retry && landed !== 'no'))
      return refuse(
        'already_landed',
        `your retry of ${tool} already made this change in ${name}. Do not make it again. Read it back instead.`,
      )
    return null
  }

  /**
   * Records a call that ended. `text` is its output, or the error's message, and `input` what was sent. `asked` is the
   * model's own input when the user changed it on the card. Later reads update the receipt of a write.
   */
  settle(
    tool: string,
    readOnly: boolean,
    ok: boolean,
    ms: number,
    text: string,
    input: JsonObject = {},
    asked?: JsonObject,
  ): ConnectorReceipt {
    const { service, name } = this.#serviceOf(tool)
    const receipt: ConnectorReceipt = {
      tool,
      service,
      kind: readOnly ? 'read' : 'write',
      ok,
      ms: Math.max(0, Math.round(ms)) || 0,
    }
    if (!ok) {
      receipt.error = classifyCallError(text)
      if (receipt.error === 'auth') {
        this.#reconnect.set(service, name)
        if (/paste (?:a new key|one)\b|\bneeds a new key\b/i.test(text)) this.#pastedKey.add(name)
      }
    }
    if (readOnly && ok) this.#settleRead(tool, service, input, text)
    else if (readOnly)
      for (const write of this.#writes) if (write.service === service) settleFailedRead(write, input, text)
    if (!readOnly && (ok || receipt.error === 'timeout')) this.#addWrite(receipt, text, input, asked)
    this.#receipts.push(receipt)
    return receipt
  }

  notePaging(stats: PagingStats): void {
    this.#paging.push(stats)
  }

  noteTurn(ms: number, failed: boolean): void {
    this.#turns.push({ ms: Math.max(0, Math.round(ms)), failed })
  }

  /** Called when the model wants to end. A text is given to the model, which then goes on. */
  nudge(): string | null {
    if (!this.#options.enforced || this.#reconnect.size > 0) return null
    if (!this.#toldToCall && this.#receipts.length === 0 && this.#named.length > 0) {
      this.#toldToCall = true
      const names = this.#named.map(({ name }) => name).join(' and ')
      return `This ask is about ${names}, and you have not used the ${names} tools yet. Look it up with them now (search for the right tool if it is not loaded) and answer from what they return, not from memory.`
    }
    if (this.#toldToReadBack) return null
    const { unread, morePages } = this.#unsaid()
    const parts: [readonly string[], (names: string) => string][] = [
      [
        unread,
        (names) =>
          `You changed ${names} but have not read the result back. Read the changed item with a read tool now and check its actual content (body, fields, status), not just a returned title or ID. If a change ended without a clear result, look it up before trying it again. If you cannot confirm it, say plainly that it is unconfirmed.`,
      ],
      [
        this.#namesWhere('mismatch'),
        (names) =>
          `Your readback of ${names} does not show everything you changed. Compare it with what was asked, and if it is not there, say plainly that it did not land.`,
      ],
      [
        this.#namesWhere('read_back'),
        (names) =>
          `You found the changed item in ${names}, but that read did not show its content. Open the item itself and check the fields you changed.`,
      ],
      [
        morePages,
        (names) =>
          `A ${names} result said more pages exist. If your answer depends on the whole list, fetch the remaining pages; otherwise say it covers only the first page.`,
      ],
    ]
    const due = parts.filter(([names]) => names.length > 0)
    if (due.length === 0) return null
    this.#toldToReadBack = true
    return `Before you finish: ${due.map(([names, line]) => line(names.join(' and '))).join(' ')}`
  }

  /** Returns the model's answer with what the user must hear and it leaves out. */
  finish(text: string): string {
    if (!this.#options.enforced || this.#hasAddedLines) return text
    const lines = closingLines(text, this.#unsaid())
    if (lines.length === 0) return text
    this.#hasAddedLines = true
    return [text.trim(), ...lines].filter(Boolean).join(' ')
  }

  outcome(threw: boolean): LedgerOutcome {
    const writes = this.#writes
    if (this.#reconnect.size > 0) return 'needs_reconnect'
    if (this.fromRead && writes.length === 0) return 'answered_partial'
    if (threw) return 'failed'
    if (this.#receipts.length === 0) return 'no_calls'
    const isUncertain = ({ landed, readback }: LedgerWrite) =>
      landed !== 'yes' || readback === 'pending' || readback === 'mismatch'
    if (writes.some(isUncertain) || this.#morePages.size > 0) return 'uncertain'
    if (writes.some(({ readback }) => readback === 'read_back')) return 'read_back'
    return writes.length > 0 ? 'verified' : 'answered'
  }

  report(
    threw: boolean,
    connectorRoute: string = this.#options.route === 'background-task' ? 'n/a' : 'on',
  ): ConnectorLedgerReport {
    const { tools, hot, signedOut = [], incomplete = [] } = this.#offered
    return {
      route: this.#options.route,
      flags: { connectorRoute, verify: this.#options.enforced ? 'on' : 'off' },
      services: [...new Set(this.#services().map(({ service }) => service))].sort(),
      tools: tools.length,
      hot: [...hot],
      signedOut: signedOut.map(({ service }) => service),
      ...(incomplete.length > 0 && {
        incomplete: incomplete.map(({ service, reason }) => `${service}:${reason}`),
      }),
      receipts: this.#receipts.map((receipt) => ({ ...receipt })),
      outcome: this.outcome(threw),
      nudged: this.#toldToCall || this.#toldToReadBack,
      ...(this.#named.length > 0 && { connectorShaped: true as const }),
      ...(this.#turns.length > 0 && { turns: [...this.#turns] }),
      ...(this.#paging.length > 0 && { paging: [...this.#paging] }),
    }
  }

  #services(): NamedService[] {
    return this.#offered.tools.map(({ name }) => this.#serviceOf(name))
  }

  #serviceOf(tool: string): NamedService {
    const found = this.#options.serviceOf(tool) ?? { service: tool.split('_')[0]!, name: tool.split('_')[0]! }
    this.#names.set(found.service, found.name)
    return found
  }

  #settleRead(tool: string, service: string, input: JsonObject, text: string): void {
    const morePages = repliesWithMore(text)
    for (const write of this.#writes)
      if (write.service === service)
        settleWrite(write, { input, text, isPart: morePages || isShortened(text) })

    const seen = this.#seenIds.get(service) ?? new Set()
    this.#seenIds.set(service, seen)
    for (const { id } of extractIdTokens(text)) if (seen.size < MAX_SEEN_IDS) seen.add(id)

    const { ask } = this.#options
    const isEnough = wantsFew(ask) || (!wantsAll(ask) && capsSize(input))
    if (morePages && !isEnough) this.#morePages.set(tool, service)
    else this.#morePages.delete(tool)
  }

  #addWrite(receipt: ConnectorReceipt, text: string, input: JsonObject, asked?: JsonObject): void {
    const { tool, service, ok } = receipt
    const intent = writeIntent(tool, input)
    const askedIntent = asked && writeIntent(tool, asked)
    const before = new Set(this.#seenIds.get(service))
    if (ok)
      adoptIds(
        intent,
        extractIdTokens(text).filter(({ id, strong }) => strong || !before.has(id)),
      )
    else receipt.uncertain = true
    const repeated = this.#writes.filter(
      (write) =>
        write.tool === tool &&
        write.landed === 'no' &&
        (isSameWrite(intent, write) || (askedIntent !== undefined && isSameWrite(askedIntent, write))),
    )
    const write: LedgerWrite = {
      tool,
      service,
      intent,
      receipt,
      before,
      readback: 'pending',
      landed: ok ? 'yes' : 'unknown',
      retry: repeated.length > 0,
      ...(askedIntent && askedIntent.key !== intent.key && { asked: askedIntent }),
    }
    this.#writes = [...this.#writes.filter((each) => !repeated.includes(each)), write]
    stampReceipt(write)
  }

  #namesWhere(readback: LedgerWrite['readback']): string[] {
    const services = this.#writes.filter((write) => write.readback === readback).map(({ service }) => service)
    return this.#spoken(services)
  }

  #spoken(services: Iterable<string>): string[] {
    return [...new Set(services)].map((service) => this.#names.get(service) ?? service)
  }

  #unsaid(): Unsaid {
    return {
      reconnect: [...this.#reconnect.values()],
      pastedKey: this.#pastedKey,
      unread: this.#namesWhere('pending'),
      morePages: this.#spoken(this.#morePages.values()),
    }
  }
}
