import type { Effect } from './plan/vocabulary.ts'

/** Accepts a UUID and a short hexadecimal id. Artifact ids quote the first six characters, so those must vary. */
export const ASK_ID_RE = /^[A-Za-z0-9][\w-]{5,63}$/

export const PLACE_FROM = ['saved', 'dashboard', 'site', 'tool'] as const

export type AskVia = 'typed' | 'voice'

/** A named web address that the planner may open. */
export interface LoopPlace {
  name: string
  url: string
  from: (typeof PLACE_FROM)[number]
}

/** A confirm card of an earlier ask that was still open when the user asked again. */
export interface PendingConfirm {
  askId: string
  step: string
  preview: string
  question: string
  effect: Effect
  destination?: string
  resumeTurn?: number
}

/** An earlier ask that the page answered without the loop, such as a timer. `at` is in ms since the epoch. */
export interface PageAnswer {
  askId: string
  said: string
  answer: string
  /** What the answer's card listed beside the text, a line for each. */
  listed?: string
  at: number
}

/** What the page offered below the answer to an ask, such as "Want me to show you?". */
export interface PageOffer {
  askId: string
  line: string
}

/** One ask for the agent loop. */
export interface LoopRequest {
  ask_id: string
  said: string
  /**
   * What the user typed beside a text that they pasted, or what they accepted: the line of an offer, or the label of a
   * button. Absent where all of `said` is theirs. Only the user's own words can order something.
   */
  own?: string
  /** How the live voice line understood the ask. */
  reading?: string
  via: AskVia
  pointing?: true
  /** The id of the earlier ask that this one follows. */
  follows?: string
  /** The ids of earlier asks that were left undone, which this one may go on with. */
  unfinished?: string[]
  /** The ask replies to a question for a password, so it may be one. */
  secret?: true
  pending_confirm?: PendingConfirm
  places?: LoopPlace[]
  /** The answer style in force, such as "Keep answers brief." */
  style?: string[]
  /** Oldest first. */
  page_answers?: PageAnswer[]
  /** The offer that the ask may reply to. */
  offer?: PageOffer
  voice_line?: true
}
