import type { SystemName } from '../../platform/operating-system.ts'

interface MicrophonePromptDeps {
  system: SystemName
  /** The system's word for the microphone: "granted", "denied", "not-determined" and so on. */
  status(): string
  /** Raises the system's prompt; resolves whether the microphone may be used. */
  ask(): Promise<boolean>
  /** Tells the rest of Jarn that the permission changed. */
  emitChange(grant: 'mic', value: 'granted' | 'denied'): void
}

export interface MicrophonePrompt {
  /** Asks for the microphone where the system still would; null when there is nothing to ask. */
  askMicOnUserGesture(source: string, options?: { suppressed?: boolean }): Promise<boolean> | null
  /** The answer that the user is about to give, or null. */
  pendingMicPrompt(): Promise<boolean> | null
}

/** macOS asks about the microphone once in an app's life, so Jarn spends the prompt only on a user's gesture. */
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
