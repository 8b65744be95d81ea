/** "done" and "awaiting_input" hold facts for the voice to put in its own words; the others hold the line itself. */
type BeatKind = 'reply' | 'outcome' | 'caption' | 'done' | 'awaiting_input'

export interface NewBeat {
  kind: BeatKind
  text: string
  /** The task or session that the beat is about. */
  key?: string
  /** The hub's operation whose outcome is the beat's card. */
  operationId?: string
  /** The beat asks the user something. */
  asks?: true
}

/** A result that waits for a free moment. */
export interface DeliveryBeat extends NewBeat {
  id: string
  /** When it was first parked. */
  at: number
  /** An outcome in the away list holds it. */
  carded?: true
  /** No outcome held it when a card was tried. It is not tried again. */
  cardTried?: true
  /** The live line refused it once. */
  refused?: true
}

export const isQuestion = (beat: DeliveryBeat): boolean => beat.kind === 'awaiting_input' || !!beat.asks

/** Such a beat is news only for a while. */
export const isMomentBeat = (beat: DeliveryBeat): boolean => isQuestion(beat) || beat.kind === 'caption'
