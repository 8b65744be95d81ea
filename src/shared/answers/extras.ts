/*
 * Turns the loosely typed input of an answer step into the extras that can be shown. Each field
 * goes through its own normalizer, which returns an empty value for unusable input, and
 * `presentFields` then leaves the empty ones out. The lists built here are cut to their maximum
 * only after unusable entries are gone, so a bad entry never takes the place of a good one.
 */
import { shortChoiceLabel } from '../replies/choices.ts'
import { trimmedText } from '../util/cut-text.ts'
import { asObject } from '../util/json.ts'
import { objectsOf, presentFields } from '../util/present.ts'
import { siteHost } from '../util/site-host.ts'
import { secureAddress } from './addresses.ts'
import { normalizeAnswerCards } from './cards.ts'
import { offerable, offerableChipAsks } from './chips.ts'
import { normalizeCopyTargets } from './copy-targets.ts'
import { sanitizeNotchEmbeds } from './embeds/sanitize.ts'
import type { AnswerAdvice, AnswerDefinition, AnswerExtras, AnswerLink, AnswerNext } from './records.ts'
import { normalizeAnswerSections } from './sections.ts'
import { cellText, labelText } from './visuals/fields.ts'

export const ANSWER_TITLE_MAX = 80
export const ANSWER_LINKS_MAX = 3
const EMBEDS_MAX = 3
const CHIPS_MAX = 4
/** A chip is submitted as it reads, so a shorter limit would cut the question that it asks. */
const CHIP_MAX_CHARS = 80
const DEFINITIONS_MAX = 6
const BARE_ADDRESS = /^(?:https?:\/\/|www\.)\S+$/i

function chipsOf(raw: unknown): string[] {
  // Addresses are filtered out before the final shortening, while the text is still close to what
  // was written.
  return offerableChipAsks(raw)
    .map((ask) => trimmedText(ask, 120))
    .filter((ask) => !BARE_ADDRESS.test(ask))
    .map((ask) => shortChoiceLabel(ask, CHIP_MAX_CHARS))
    .filter(Boolean)
    .slice(0, CHIPS_MAX)
}

function linksOf(raw: unknown): AnswerLink[] {
  return objectsOf(raw)
    .flatMap((entry) => {
      const url = secureAddress(entry.url)
      if (!url) return []
      return { label: labelText(entry.label ?? entry.title, 60) || siteHost(url), url }
    })
    .slice(0, ANSWER_LINKS_MAX)
}

function definitionsOf(raw: unknown): AnswerDefinition[] {
  return objectsOf(raw)
    .map((entry) => ({ term: trimmedText(entry.term, 60), definition: cellText(entry.definition, 400) }))
    .filter(({ term, definition }) => term && definition)
    .slice(0, DEFINITIONS_MAX)
}

/**
 * A next step needs an ask of at least 3 characters, a line that ends in a question mark, and an
 * effect that may be offered. If one is missing, there is no next step at all.
 */
function nextOf(raw: unknown): AnswerNext | undefined {
  const next = asObject(raw) ?? {}
  const ask = trimmedText(next.ask, 200)
  const line = trimmedText(next.line, 120)
  return ask.length >= 3 && line.endsWith('?') && offerable(next.effect) ? { ask, line } : undefined
}

function adviceOf(raw: unknown): AnswerAdvice | undefined {
  const { kind, insight, question, tryAsk, tryLabel } = asObject(raw) ?? {}
  const [kindOf, text] = [trimmedText(kind, 40), trimmedText(insight, 600)]
  if (!kindOf || !text) return undefined
  const label = trimmedText(tryLabel, 60)
  // Kind and insight are required, the rest is optional. Without a label `tryAsk` becomes an empty
  // text too and is left out.
  return {
    kind: kindOf,
    insight: text,
    ...presentFields({
      question: trimmedText(question, 300),
      tryAsk: label && trimmedText(tryAsk, 200),
      tryLabel: label,
    }),
  }
}

/** The usable extras in an answer step's input; undefined when there are none. Never throws. */
export function answerExtrasOf(input: unknown): AnswerExtras | undefined {
  // Input that isn't a record is treated as an empty one, so every field below comes out empty and
  // the result is undefined.
  const given = asObject(input) ?? {}
  const extras = presentFields({
    title: labelText(given.title, ANSWER_TITLE_MAX),
    sections: normalizeAnswerSections(given.sections),
    cards: normalizeAnswerCards(given.cards),
    embeds: sanitizeNotchEmbeds(given.embeds, EMBEDS_MAX),
    chips: chipsOf(given.chips),
    links: linksOf(given.links),
    definitions: definitionsOf(given.definitions),
    more: given.more === true,
    next: nextOf(given.next),
    demo: given.demo === true,
    advice: adviceOf(given.advice),
    copyTargets: normalizeCopyTargets(given.copyTargets),
  })
  return Object.keys(extras).length > 0 ? extras : undefined
}
