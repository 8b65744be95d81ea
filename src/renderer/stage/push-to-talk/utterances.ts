import type { SceneId } from '../../../shared/setup/scenes.ts'

export interface Utterance {
  /** The scene in which the hold began. The words arrive later. */
  scene: SceneId | null
  /** Empty when nothing was heard. */
  text: string
  heldMs: number
  /** How long the user spoke. */
  voicedMs: number
  /** Whether anything was recorded. */
  mic: boolean
  /** The keys came up before the microphone was ready. */
  notReady?: true
}

/** Returns true to claim the utterance. */
type UtteranceListener = (utterance: Utterance) => boolean

export type Utterances = ReturnType<typeof createUtterances>

/** Passes what the user said to the scene that waits for it, or else to the question handler. */
export function createUtterances(onQuestion: (utterance: Utterance) => void) {
  let listeners: UtteranceListener[] = []

  function isClaimed(utterance: Utterance): boolean {
    return listeners.some((listener) => {
      try {
        return listener(utterance)
      } catch (error) {
        console.error('[jarn-stage] voice listener failed', error)
        return false
      }
    })
  }

  return {
    /** The newest listener is asked first. Returns an unsubscribe function. */
    onUtterance(listener: UtteranceListener): () => void {
      listeners = [listener, ...listeners]
      return () => {
        listeners = listeners.filter((each) => each !== listener)
      }
    },

    dispatchUtterance(utterance: Utterance): void {
      if (!isClaimed(utterance) && utterance.text.trim()) onQuestion(utterance)
    },
  }
}
