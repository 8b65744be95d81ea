/*
 * Registers two channels through which pages prepare for an ask and write the clipboard. Each
 * names the pages that may call it, and the values that arrive are treated as unknown until
 * checked. Preparation starts the warm-ups on the side and returns only the result of
 * `prepareInput`, whereas a clipboard write returns the outcome of the write itself.
 */
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { ClipboardWriteResult } from '../../../shared/ipc/registry.ts'
import type { TraceArgs } from '../../../shared/trace-catalog/span.ts'
import { textOr } from '../../../shared/util/json.ts'
import { runSteps } from '../../../shared/util/run-steps.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { handlePlainChannel } from '../../ipc/plain-channels.ts'
import { span } from '../../telemetry/trace/spans.ts'

/** An ask follows soon after one of these. */
const ASK_INTENTS: readonly unknown[] = ['ptt', 'microphone', 'release', 'typing']

/**
 * The intent stays `unknown` throughout, because it comes from a page as it is.
 */
export interface InputPreparationDeps {
  messages: MessageEndpoint
  warmConnectors(intent: unknown): Promise<unknown>
  prepareInput(intent: unknown): Promise<TraceArgs>
  /** Starts capturing the screen before the ask arrives. */
  startScreenPrefetch(intent: unknown, options: { frame: true }): unknown
  prewarmLoop(): unknown
}

/** Lets a page report that the user has started to speak or type, so that caches are warm when the ask arrives. */
export function registerInputPreparation(deps: InputPreparationDeps): void {
  handlePlainChannel(deps.messages, 'jarn:prepareInput', { callers: TASK_PAGES }, async (_event, intent) => {
    // Not awaited, so slow connectors do not delay the answer. A failure here does not reach the
    // page either.
    runSteps('warming the connectors', () => deps.warmConnectors(intent))
    // The intent is set after the spread and so wins over a field of that name in the result.
    // Anything but a string is recorded as `invalid`.
    const endArgs = (result: TraceArgs) => ({
      ...result,
      intent: typeof intent === 'string' ? intent : 'invalid',
    })
    const result = await span('perception.prepare', undefined, () => deps.prepareInput(intent), { endArgs })
    // An intent such as `hover` stops here: it warms the connectors and prepares the input, but
    // captures no screen.
    if (ASK_INTENTS.includes(intent)) {
      // The two are separate steps, so a capture that fails still lets the loop warm up.
      runSteps(
        'getting ready for an ask',
        () => deps.startScreenPrefetch(intent, { frame: true }),
        deps.prewarmLoop,
      )
    }
    return result
  })
}

interface ClipboardWriteDeps {
  messages: MessageEndpoint
  writeClipboardForUser(text: string): Promise<ClipboardWriteResult>
}

export function registerClipboardWrite(deps: ClipboardWriteDeps): void {
  // The page gets an ordinary failed result that it can handle like any other, instead of a
  // rejected call.
  const refusal = (): ClipboardWriteResult => ({ ok: false, verified: false, error: 'not-allowed' })
  const rule = { callers: ['character'], refusal } as const
  handlePlainChannel(deps.messages, 'jarn:writeClipboardText', rule, async (_event, text) => {
    // A value that is not text becomes an empty string, and the writer decides what to do with it.
    const written = textOr(text, '')
    const result = await deps.writeClipboardForUser(written)
    const { ok, verified, error } = result
    // Logs the length and never the text, as the clipboard may hold something private.
    console.log(
      `[jarn-desktop] writeClipboardText → ${written.length} chars ok=${ok} verified=${verified}${error ? ` (${error})` : ''}`,
    )
    return result
  })
}
