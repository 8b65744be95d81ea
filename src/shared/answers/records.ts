import type { NotchEmbed } from './embeds/schemas.ts'
import type { StockQuote } from './stock/quote.ts'

export type { NotchEmbed }

/** Written by a model: every field beside `kind` and `title` is checked by the code that reads it. */
export interface AnswerVisual {
  title: string
  kind: string
  [field: string]: unknown
}

/** Has a text, a visual or both. */
export interface AnswerSection {
  text: string
  visual?: AnswerVisual
}

export interface ResultCard {
  kind: 'place' | 'product' | 'web'
  title: string
  /** An http or https address. */
  url: string
  subtitle?: string
  price?: string
  rating?: string
  badge?: string
  /** An https address. */
  imageUrl?: string
  actionLabel?: string
}

export interface CopyTarget {
  kind: 'value' | 'code' | 'table' | 'path' | 'command'
  label: string
  text: string
}

export interface AnswerLink {
  label: string
  /** An https address. */
  url: string
}

export interface AnswerDefinition {
  term: string
  definition: string
}

export interface AnswerNext {
  /** What is asked when the user takes the offer. */
  ask: string
  /** The offer as it is shown and spoken; ends in a question mark. */
  line: string
}

/** Advice on the software that the user builds, as the planner wrote it. */
export interface AnswerAdvice {
  kind: string
  insight: string
  question?: string
  /** What is asked when the user presses the button with the label. */
  tryAsk?: string
  tryLabel?: string
}

/** What an answer carries beside its text. A list is absent rather than empty. */
export interface AnswerExtras {
  title?: string
  sections?: AnswerSection[]
  cards?: ResultCard[]
  embeds?: NotchEmbed[]
  chips?: string[]
  links?: AnswerLink[]
  definitions?: AnswerDefinition[]
  more?: true
  next?: AnswerNext
  /** The answer explains what can be shown on the screen. */
  demo?: true
  advice?: AnswerAdvice
  copyTargets?: CopyTarget[]
  copied?: true
  copiedLabel?: string
  /** The quote of the day behind the price that the answer tells. */
  stockToday?: StockQuote
}
