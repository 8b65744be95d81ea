/*
 * Connects problem reports to the pages: it registers the prepare and submit calls and fetches ask
 * details from the character window. That fetch is one message out and a separate one back, so a
 * request id pairs the two through the waiting map. A missing window or reply gives empty details,
 * and the report goes ahead without them.
 */
import { randomUUID } from 'node:crypto'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { asObject } from '../../../shared/util/json.ts'
import { registerDomainOn, registerDomainOp } from '../../ipc/domain-channels.ts'
import { emitDomainEvent, type WindowTarget } from '../../ipc/domain-events.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { type AskDetails, readAskDetails } from './ask-details.ts'
import { createDiagReports, type DiagReportDeps } from './report.ts'

const DETAIL_WAIT_MS = 10_000

interface DiagReportOpsDeps extends Omit<DiagReportDeps, 'getDetail'> {
  messages: MessageEndpoint
  getCharacterWindow(): WindowTarget | null
}

/** Lets the island prepare a problem report and send it. */
export function configureDiagReporting({ messages, getCharacterWindow, ...deps }: DiagReportOpsDeps): void {
  const { memory } = IPC_DOMAIN
  const waiting = new Map<string, (details: AskDetails) => void>()

  function getDetail(askIds: string[]): Promise<AskDetails> {
    const window = getCharacterWindow()
    if (!window || window.isDestroyed()) return Promise.resolve({})
    const reqId = randomUUID()
    const { promise, resolve } = Promise.withResolvers<AskDetails>()
    // Stored before the request is emitted, so that a quick reply finds its resolver.
    waiting.set(reqId, resolve)
    // unref keeps this timer from holding the process open.
    const timer = setTimeout(() => resolve({}), DETAIL_WAIT_MS).unref()
    emitDomainEvent(window, memory, 'jarn:diag:collect', { reqId, askIds })
    // Runs after a reply and after the timeout alike. A late reply then finds no entry and is
    // ignored.
    return promise.finally(() => {
      clearTimeout(timer)
      waiting.delete(reqId)
    })
  }

  registerDomainOn(
    messages,
    memory,
    'jarn:diag:collect:reply',
    { callers: ['character'] },
    (_event, reply) => {
      const { reqId, detail } = asObject(reply) ?? {}
      waiting.get(String(reqId))?.(readAskDetails(detail))
    },
  )
  const { prepareDiagReport, submitDiagReport } = createDiagReports({ ...deps, getDetail })
  // The wrapper passes nothing on from the page, so the time parameter keeps its default.
  registerDomainOp(messages, memory, 'jarn:diag:prepare', { callers: TASK_PAGES }, () => prepareDiagReport())
  registerDomainOp(messages, memory, 'jarn:diag:submit', { callers: TASK_PAGES }, (_event, options) =>
    submitDiagReport(asObject(options) ?? {}),
  )
}
