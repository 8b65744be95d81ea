import type { NextPrompt } from '../coding/prompt-guide.ts'
import type { IslandBackdrop, IslandPeek, PickedAttachment } from '../island/records.ts'
import type { IslandMode, IslandSafeArea } from '../island/sizes.ts'
import type { IslandState } from '../island/state.ts'

/** A point in a window's page, in logical pixels. */
export interface PagePoint {
  x: number
  y: number
}

export interface SetModeOptions {
  expanded?: boolean
  /** Lets the working strip replace a permission card that is still up. */
  forceSetupExit?: boolean
  /** A strip, which otherwise never takes the keyboard, has a text field. */
  takesText?: boolean
}

/** `ok` is false when the character page was not there to take the text. */
type HandOver = (text: string) => { ok: boolean }

declare module './ipc.ts' {
  interface IslandOps {
    /** The page has subscribed to the events. It is sent the safe area and the whole state, and may be shown. */
    'jarn:island:listening': () => void
    /** Returns the window's height, or undefined when the mode was refused. */
    'jarn:island:setMode': (
      mode: IslandMode,
      height?: number,
      width?: number,
      options?: SetModeOptions,
    ) => number | undefined
    'jarn:island:pointerOver': (over: boolean) => void
    /** True gives the island the keyboard; false returns it to the user's app. */
    'jarn:island:nudgeFocus': (on: boolean) => void
    /** `own` is what the user typed or accepted, where the ask holds more than that. */
    'jarn:island:submitAsk': (text: string, own?: string) => ReturnType<HandOver>
    'jarn:island:answer': HandOver
    /** The user is typing a reply to the question. */
    'jarn:island:replying': () => void
    'jarn:island:endVoice': HandOver
    'jarn:island:endRealtime': () => void
    'jarn:island:reconnectRealtime': () => void
    'jarn:island:toggleRealtimeMute': () => void
    /** With `closes`, the island leaves with what it shows; otherwise it returns to the resting panel. */
    'jarn:island:cancelTask': (options?: { userInitiated: boolean; closes?: boolean }) => void
    /**
     * With `unlessTyping`, an island in which the user may be typing, or which they have just opened, stays. So does the
     * question of a background task.
     */
    'jarn:island:dismiss': (options?: { unlessTyping: boolean }) => void
    'jarn:island:endPeek': () => void
    'jarn:island:captureBackdrop': () => IslandBackdrop | null
    'jarn:island:attachFiles': () => PickedAttachment[]

    /** Returns true when a hidden island starts to appear. */
    'jarn:island:show': () => boolean
    'jarn:island:update': (patch: IslandState) => void
    /**
     * With `unlessTyping`, as for a dismissal. With `ifEmpty`, an island stays too that has an answer, a permission card, a paused
     * task or a peek, or the pointer on it.
     */
    'jarn:island:hide': (options?: { unlessTyping: boolean; ifEmpty?: boolean }) => void
    /** A line that was shown shortly before is only repeated for another reason. */
    'jarn:island:peek': (line: string, reason?: string) => IslandPeek
    /** Whether the character page has a subscriber for "guide:ask". */
    'jarn:guide:listening': (listening: boolean) => void
    'jarn:guide:end': () => void
  }

  interface IslandEvents {
    'island:update': (patch: IslandState) => void
    /** A show begins. The window appears once the page has drawn its entry pose. */
    'island:opened': () => void
    /** The window is on screen: the page reveals the pill at once and calls off any exit. */
    'island:shown': () => void
    /** True when the exit starts, false once the window is hidden. */
    'island:leaving': (leaving: boolean, preserveView?: boolean) => void
    /** The user wants to type. With `toPanel`, an answer that is still up gives way to the panel. */
    'island:compose': (toPanel?: boolean) => void
    'island:expand': () => void
    'island:slim': () => void
    'island:safeArea': (safeArea: IslandSafeArea) => void
    /** Null when the pointer is no longer near. */
    'island:cursor': (point: PagePoint | null) => void
    /** The coding-agent sessions that need the user. */
    'island:attention': (sessionIds: string[]) => void

    'guide:start': () => void
    'guide:ask': (text: string, own?: string) => void
    /** The user wants the next prompt for a coding-agent session. */
    'guide:nextPrompt': (ask: string, next: NextPrompt) => void
    /** The user's reply to the held question. */
    'guide:answer': (text: string) => void
    'guide:replying': () => void
    /** The heard text, as the user sent it from the review field. */
    'guide:voiceEnd': (text: string) => void
    'notch:close': (options: { userInitiated: boolean }) => void
    /** The island leaves with what it showed, by itself or because the user closed it. */
    'guide:dismissed': () => void
    /** The user no longer sees the island, for example because they turned to another app. */
    'guide:hidden': () => void
  }
}
