import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { NarrateKind } from '../parts/output.ts'
import type { ActiveResponse } from '../state/response-slot.ts'

const REMEMBERED_RESPONSES = 16

/** A text that the line gives the voice to say. `text` is as the caller gave it. */
export type Script =
  | {
      kind: 'read-aloud'
      text: string
      ask?: string
      readInFull?: boolean
      /** The line only says that a task has started. */
      opening?: boolean
      /** The voice rewrote the line when it first got it. */
      retry?: boolean
    }
  | { kind: 'answer'; text: string; ask?: string }
  | { kind: 'beat'; text: string; style: NarrateKind }

/** One response of the service, from its creation until its audio has played. */
export interface VoiceResponse {
  readonly id: string
  /** Undefined for the voice model's own reply. */
  readonly script: Script | undefined
  itemId?: string
  transcript: string
  generating: boolean
  /** Its audio has ended, or will never play. */
  played: boolean
  /** A guard cut it, so the rest of its transcript is not heard. */
  cut: boolean
}

/** The service generates faster than it speaks, so the response that plays may be older than the newest one. */
export class VoiceResponses {
  readonly #scripts = new WeakMap<ActiveResponse, Script>()
  readonly #byId = new Map<string, VoiceResponse>()

  /** The responses whose audio is playing or still to come, oldest first. */
  get unplayed(): VoiceResponse[] {
    return [...this.#byId.values()].filter(
      ({ played, generating, transcript }) => !played && (generating || transcript),
    )
  }

  requested(request: ActiveResponse, script: Script): void {
    this.#scripts.set(request, script)
  }

  scriptOf(request: ActiveResponse | undefined): Script | undefined {
    return request && this.#scripts.get(request)
  }

  created(id: string, request: ActiveResponse | undefined): void {
    const response = {
      id,
      script: this.scriptOf(request),
      transcript: '',
      generating: true,
      played: false,
      cut: false,
    }
    setNewest(this.#byId, id, response, REMEMBERED_RESPONSES)
  }

  get(id: string | null | undefined): VoiceResponse | undefined {
    return this.#byId.get(id ?? '')
  }

  /** Audio plays in order, so everything before a response that plays has been played. */
  playing(response: VoiceResponse): void {
    response.played = false
    for (const earlier of this.#byId.values()) {
      if (earlier === response) return
      earlier.played = true
    }
  }

  /** The service's audio buffer was emptied. */
  cleared(): void {
    for (const response of this.#byId.values()) response.played = true
  }
}
