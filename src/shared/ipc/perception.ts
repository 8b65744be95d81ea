/*
 * Types the calls that picture the screen for an ask, read and mark the screen timeline, and wait
 * for an effect or a takeover. Nothing here exists at run time: the declarations merge into the
 * interfaces of `ipc.ts`. A wait that was given a `requestId` can be ended early by passing the
 * same id to its cancel channel.
 */
import type { ScreenTimelineEntry, TimelineMark, TimelineSettings } from '../desktop/screen-timeline.ts'
import type { EffectWaitRequest } from '../effect-wait/request.ts'
import type { EffectWaitResult } from '../effect-wait/wait.ts'

export interface Takeover {
  at: number
  cause: 'front-app' | 'dialog' | 'window'
}

/**
 * Check `status` first: `at` and `cause` exist only on "takeover".
 */
export type TakeoverWaitResult =
  ({ status: 'takeover' } & Takeover) | { status: 'none' | 'aborted' | 'unavailable' }

/** Describes the picture that was taken for an ask. Its numbers are 0 when there is none. */
export interface AskScreenMeta {
  at: number
  /** The active display's position in the picture, from 1. */
  display: number
  displays: number
  width: number
  height: number
  kb: number
  app: string
  title: string
  url: string
  via: 'context' | 'fallback' | 'none'
}

/**
 * `meta` is there even without a picture, so test `screenshot` before using its numbers.
 */
export interface AskScreen {
  /** A JPEG data URL. */
  screenshot?: string
  meta: AskScreenMeta
}

interface TimelineStatus {
  enabled: boolean
  /** The main process's clock. */
  now: number
}

/**
 * `mark` and `entry` are optional independently, so finding one does not prove the other.
 */
type MarkedState = TimelineStatus & { mark?: TimelineMark; entry?: ScreenTimelineEntry }

declare module './ipc.ts' {
  interface MemoryOps {
    'jarn:screenTimeline:configure': (
      settings: Partial<TimelineSettings>,
    ) => TimelineSettings & { entries: number }
    'jarn:screenTimeline:thumbnail': (
      id: string,
    ) => { ok: true; image: string; mediaType: 'image/jpeg' } | { ok: false }
    'jarn:screenTimeline:stateAt': (time: number) => TimelineStatus & { entry?: ScreenTimelineEntry }
    'jarn:screenTimeline:lastTaskEnd': () => MarkedState
    'jarn:screenTimeline:taskStart': (taskId: string) => MarkedState
    'jarn:screenTimeline:mark': (kind: TimelineMark['kind'], taskId: string) => TimelineMark | undefined
    'jarn:screenTimeline:clear': () => { ok: true }
  }

  // These are methods, not properties, so a second declaration of the same name would merge as an
  // overload instead of failing to compile.
  interface PlainChannels {
    'jarn:captureScreen'(): AskScreen
    'jarn:userWindowIsPrivate'(): boolean
    'jarn:effectWait'(request: EffectWaitRequest & { requestId?: string }): EffectWaitResult
    'jarn:effectWait:cancel'(requestId: string): void
    'jarn:takeoverWait'(request: { after: number; maxMs?: number; requestId?: string }): TakeoverWaitResult
    'jarn:takeoverWait:cancel'(requestId: string): void
  }
}
