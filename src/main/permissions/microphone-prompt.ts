import type { SystemName } from '../../platform/operating-system.ts'

interface MicrophonePromptDeps {
  system: SystemName
  /** The system's microphone status: "granted", "denied", "not-determined" and so on. */
  status(): string
  /** Raises the system's prompt; resolves whether the microphone may be used. */
  ask(): Promise<boolean>
  /** Tells the rest of Jarn that the permission changed. */
  emitChange(grant: 'mic', value: 'granted' | 'denied'): void
}

export interface MicrophonePrompt {
  /** Raises the microphone prompt if the system would still show it. Returns null otherwise. */
  askMicOnUserGesture(source: string, options?: { suppressed?: boolean }): Promise<boolean> | null
  /** Returns the answer of the prompt that is open, or null. */
  pendingMicPrompt(): Promise<boolean> | null
}

/** macOS shows the microphone prompt only once for an app, so Jarn raises it only after a user gesture. */
export function createMicrophonePrompt(deps: MicrophonePromptDeps): MicrophonePrompt {
  let pending: Promise<boolean> | null = null

  function neverAsked(): boolean {
    try {
      return deps.status() === 'not-determined'
    } catch {
      return false
    }
  }

  return {
    askMicOnUserGesture(source, { suppressed = false } = {}) {
      if (deps.system !== 'darwin' || suppressed) return null
      if (pending !== null) return pending
      if (!neverAsked()) return null
      console.log(`[jarn-desktop] mic: macOS has never been asked; raising its prompt from a user ${source}`)
      pending = Promise.resolve()
        .then(deps.ask)
        .then(
          (granted) => {
            console.log(`[jarn-desktop] mic: prompt answered granted=${granted}`)
            deps.emitChange('mic', granted ? 'granted' : 'denied')
            return granted
          },
          () => false,
        )
        .finally(() => {
          pending = null
        })
      return pending
    },
    pendingMicPrompt: () => pending,
  }
}
