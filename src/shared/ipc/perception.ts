import type { EffectWaitRequest } from '../effect-wait/request.ts'
import type { EffectWaitResult } from '../effect-wait/wait.ts'

export interface Takeover {
  at: number
  cause: 'front-app' | 'dialog' | 'window'
}

export type TakeoverWaitResult =
  ({ status: 'takeover' } & Takeover) | { status: 'none' | 'aborted' | 'unavailable' }

declare module './ipc.ts' {
  interface PlainChannels {
    'jarn:effectWait'(request: EffectWaitRequest & { requestId?: string }): EffectWaitResult
    'jarn:effectWait:cancel'(requestId: string): void
    'jarn:takeoverWait'(request: { after: number; maxMs?: number; requestId?: string }): TakeoverWaitResult
    'jarn:takeoverWait:cancel'(requestId: string): void
  }
}
