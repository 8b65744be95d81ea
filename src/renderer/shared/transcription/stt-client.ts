import type { SttRequest } from '../../../shared/ipc/backend.ts'
import { runSttAttempts, STT_FAILED, type SttReply, type SttResult } from './attempts.ts'

const STT_WARM_MIN_GAP_MS = 30_000
const HEDGE_BASE_MS = 2500
const HEDGE_MAX_MS = 10_000
/** A longer recording takes longer to upload and to transcribe. */
const HEDGE_BYTES_PER_MS = 200

export type SttEdge = Partial<Pick<Window['jarn']['edge'], 'stt' | 'warmStt'>>

const sttHedgeAfterMs = (bytes: number) =>
  Math.min(HEDGE_MAX_MS, HEDGE_BASE_MS + Math.round(bytes / HEDGE_BYTES_PER_MS))

/** The page's calls to the backend's speech-to-text function. */
export function createSttClient({ stt, warmStt }: SttEdge) {
  let sttOptionalHeadersRefused = false
  let sttWarmedAt = 0

  return {
    async callStt(request: Omit<SttRequest, 'withOptional'>): Promise<SttResult> {
      if (!stt) return STT_FAILED
      const send = async (signal: AbortSignal): Promise<SttReply> => {
        const withOptional = !sttOptionalHeadersRefused
        const { ok, status, bodyText, noResponse } = await stt({ ...request, withOptional })
        if (!noResponse) return { ok, status, json: async () => JSON.parse(bodyText || '{}') }
        if (withOptional && !signal.aborted) {
          sttOptionalHeadersRefused = true
          console.warn(
            '[jarn-voice] stt request failed with no response; later attempts go without the locale header',
          )
        }
        throw new Error('stt no response')
      }
      return runSttAttempts(send, { hedgeAfterMs: sttHedgeAfterMs(request.audio.length) })
    },

    /** Returns false when the function was warmed a moment ago. */
    warmSttEdge(reason: string, now = Date.now()): boolean {
      if (sttWarmedAt > 0 && now - sttWarmedAt < STT_WARM_MIN_GAP_MS) return false
      sttWarmedAt = now
      warmStt?.().then(
        (warmed) =>
          warmed && console.log(`[jarn-latency] stt edge warmed in ${Date.now() - now}ms (${reason})`),
        () => {},
      )
      return true
    },
  }
}
