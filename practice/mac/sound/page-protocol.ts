/** From the Mac to a page, as the detail of a "practice-sound" event. Samples are 16-bit PCM in base64. */
export interface SoundUpdate {
  headset: boolean
  utterances: { b64: string; startAt: number }[]
}

/** From a page to the Mac. */
export type SoundNews =
  | { kind: 'update-wanted' }
  | { kind: 'microphone'; open: boolean }
  | { kind: 'played'; b64: string; rate: number; at: number }

export type TellSound = (news: SoundNews) => void
