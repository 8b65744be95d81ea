import { lastingMessageOf } from '../../../shared/backend/lasting-refusal.ts'
import { asObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'

const STT_TIMEOUT_MS = 15_000
const UNREACHED_LINE = "I can't reach the speech service. Try again in a moment."

export interface SttResult {
  success: boolean
  text: string
  language?: string
  languageProbability?: number
  /** Why the recording was not transcribed, in words for the user. */
  failure?: string
}

export interface SttReply {
  ok: boolean
  status: number
  json(): Promise<unknown>
}

export const STT_FAILED: SttResult = { success: false, text: '' }

/** A rate limit is left out: an immediate second attempt would only add to it. */
const sttShouldRetry = (status: number) => status === 0 || status === 408 || status >= 500

function resultOf(body: unknown): SttResult {
  const { text, language, languageProbability } = asObject(body) ?? {}
  return {
    ...(typeof text === 'string' ? { success: true, text } : STT_FAILED),
    ...(typeof language === 'string' && language !== '' && { language }),
    ...(typeof languageProbability === 'number' && { languageProbability }),
  }
}

/** Sends a request, and a second one when the first fails or is slow. The first answer wins. Never rejects. */
export function runSttAttempts(
  send: (signal: AbortSignal) => Promise<SttReply>,
  { hedgeAfterMs, timeoutMs = STT_TIMEOUT_MS }: { hedgeAfterMs: number; timeoutMs?: number },
): Promise<SttResult> {
  const { promise, resolve } = Promise.withResolvers<SttResult>()
  const request = new AbortController()
  let started = 0
  let failed = 0

  const warn = (text: string) => console.warn(`[jarn-voice] stt ${text}`)

  const hedge = setTimeout(() => {
    warn(`attempt 1 has no answer after ${hedgeAfterMs}ms — starting attempt 2 beside it (first answer wins)`)
    void attempt()
  }, hedgeAfterMs)

  function end(result: SttResult) {
    clearTimeout(hedge)
    request.abort()
    resolve(result)
  }

  function retryOrEnd(number: number, reason: string) {
    if (request.signal.aborted) return
    failed += 1
    if (started === 1) {
      warn(`attempt ${number} ${reason}, retrying once`)
      clearTimeout(hedge)
      void attempt()
    } else if (failed < started) warn(`attempt ${number} ${reason}, waiting on the other attempt`)
    else {
      warn(`${reason} after ${started} attempt(s)`)
      end({ ...STT_FAILED, failure: UNREACHED_LINE })
    }
  }

  async function attempt() {
    const number = ++started
    const timeout = new AbortController()
    const timer = setTimeout(() => timeout.abort(), timeoutMs)
    try {
      const reply = await send(AbortSignal.any([request.signal, timeout.signal]))
      const body = await reply.json().catch(() => ({}))
      const failure = reply.ok ? undefined : lastingMessageOf(body)
      if (!reply.ok && !failure && sttShouldRetry(reply.status))
        return retryOrEnd(number, `failed (${reply.status})`)
      if (request.signal.aborted) return
      if (!reply.ok) warn(`failed (${reply.status}) after ${started} attempt(s)`)
      else if (started > 1) console.log(`[jarn-voice] stt answered by attempt ${number} of ${started}`)
      end(reply.ok ? resultOf(body) : { ...STT_FAILED, failure })
    } catch (error) {
      retryOrEnd(number, timeout.signal.aborted ? `timed out after ${timeoutMs}ms` : messageOf(error))
    } finally {
      clearTimeout(timer)
    }
  }

  void attempt()
  return promise
}
