import type { EffectWaitRequest } from '../effect-wait/request.ts'
import type { EffectWaitResult } from '../effect-wait/wait.ts'

export const EFFECT_WAIT_CHANNEL = 'jarn:effectWait'
export const EFFECT_WAIT_CANCEL_CHANNEL = 'jarn:effectWait:cancel'

declare module './ipc.ts' {
  interface PlainChannels {
    'jarn:effectWait'(request: EffectWaitRequest & { requestId?: string }): EffectWaitResult
    'jarn:effectWait:cancel'(requestId: string): void
  }
}
