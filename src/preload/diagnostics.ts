/*
 * Connects a page to tracing, usage tracking and diagnostic reports. Trace calls go through plain
 * `invoke`, while the others name the `memory` domain. Collection runs the other way: the main
 * process sends a request, the page's callback gathers the values, and the reply goes back on a
 * second channel with the same request id.
 */
import type {
  ClockAlignment,
  ClockProbe,
  DiagReportOptions,
  PageFailure,
  TrackRequest,
} from '../shared/ipc/diagnostics.ts'
import { IPC_DOMAIN, type TraceContext } from '../shared/ipc/ipc.ts'
import { asObject } from '../shared/util/json.ts'
import type { IpcClient } from './client.ts'

export function diagnosticsMembers({ invoke, invokeOp, sendOp, onDomainEvent, setTraceContext }: IpcClient) {
  const { memory } = IPC_DOMAIN
  return {
    traceContext: (context: TraceContext | null) => setTraceContext(context),
    traceClock: (probe: ClockProbe) => invoke('jarn:trace:clock', probe),
    traceClockAlign: (report: ClockAlignment) => invoke('jarn:trace:clockAlign', report),
    traceSpans: (batch: unknown) => invoke('jarn:trace:spans', batch),
    track: (request: TrackRequest) => sendOp(memory, 'jarn:track', request),
    /** Sets properties of the user's analytics profile. */
    setUserProps: (properties: Record<string, unknown>) => sendOp(memory, 'jarn:track:person', properties),
    reportFailure: (failure: PageFailure) => sendOp(memory, 'jarn:failure', failure),
    /** Replies to the main process with the raw values that this page keeps for the asks. */
    onDiagCollect: (callback: (askIds: string[]) => unknown) =>
      onDomainEvent(memory, 'jarn:diag:collect', async (request) => {
        // A request that is not an object becomes an empty one, so that destructuring it can't
        // throw before the reply is sent.
        const { reqId, askIds } = asObject(request) ?? {}
        // Stays an empty object if the callback throws or rejects. The `await` accepts plain
        // values and promises alike, but a promise must settle, because the reply comes after it.
        let detail: unknown = {}
        try {
          detail = await callback(Array.isArray(askIds) ? askIds : [])
        } catch {
          // The main process waits for an answer, even an empty one.
        }
        // The id goes back as a string: 7 becomes '7', and a missing one becomes ''.
        sendOp(memory, 'jarn:diag:collect:reply', { reqId: String(reqId ?? ''), detail })
      }),
    prepareDiagReport: () => invokeOp(memory, 'jarn:diag:prepare'),
    submitDiagReport: (options: Partial<DiagReportOptions> = {}) =>
      invokeOp(memory, 'jarn:diag:submit', {
        note: options.note ?? '',
        userSaidInstead: options.userSaidInstead ?? '',
        include: Array.isArray(options.include) ? options.include : [],
      }),
  }
}
