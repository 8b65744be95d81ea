/*
 * Scores screen rows by how well their words match what the user and the current step ask for.
 * `buildQuery` turns the context into weighted stems, phrases, numbers and words; `lexicalScores`
 * then weighs each row's stems by match and rarity and adds bonuses for labels that stems alone
 * would miss.
 */
import { textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { ObservedRow } from '../input.ts'
import { narrowTokens, nearlyEqual, STOP, SYNONYM_STEMS } from './tokens.ts'

const TYPE_VERB = /\b(?:type|write|enter|fill|search|compose|reply|paste)\b/i
/**
 * Needs both a letter and a digit, so "1234567" and "defaced" are not taken for hashes.
 */
const HEX_HASH = /^(?=.*[a-f])(?=.*\d)[\da-f]{7,40}$/

export interface NarrowContext {
  ask?: string
  step?: { kind?: string; instruction?: string; target?: { by: string; value: string } }
  ledgerStep?: string
  candidateText?: string[]
  /** The indexes of rows that have just changed. */
  recentlyChanged?: ReadonlySet<number>
}

interface NarrowQuery {
  tokens: Map<string, number>
  phrases: string[]
  numbers: string[]
  words: Set<string>
  /**
   * Guessed from the verbs only when the step has no kind.
   */
  typing: boolean
}

const normalised = (text: string) => oneLine(text).toLowerCase()

export function buildQuery({ ask, step, ledgerStep, candidateText = [] }: NarrowContext): NarrowQuery {
  const sources = [
    { text: step?.target?.value, weight: 3 },
    { text: step?.instruction, weight: 2 },
    { text: ledgerStep, weight: 1.5 },
    ...[ask, ...candidateText].map((text) => ({ text, weight: 1 })),
  ]
  const tokens = new Map<string, number>()
  // The highest weight wins, not the sum: a word in both the target and the ask weighs 3, not 4.
  const raise = (token: string, weight: number) => tokens.set(token, Math.max(tokens.get(token) ?? 0, weight))
  for (const { text = '', weight } of sources) {
    for (const token of narrowTokens(text)) {
      raise(token, weight)
      // With "delete" in the target, "remove" gets 0.8 * 3 = 2.4.
      for (const synonym of SYNONYM_STEMS.get(token) ?? []) raise(synonym, 0.8 * weight)
    }
  }
  const phrases = sources.map(({ text = '' }) => normalised(text)).filter(Boolean)
  // The line breaks keep a number or word from running across two sources.
  const all = phrases.join('\n')
  return {
    tokens,
    phrases,
    numbers: all.match(/\d+(?:\.\d+)?/g) ?? [],
    words: new Set(all.match(/[a-z\d]{2,}/g)?.filter((word) => !STOP.has(word))),
    typing: !step?.kind && TYPE_VERB.test(all),
  }
}

function matchOf(token: string, { tokens }: NarrowQuery): number {
  const exact = tokens.get(token)
  if (exact !== undefined) return exact
  // Stops at the first near match in insertion order, which begins with the heaviest source.
  // "calendar" against "calender" of weight 1 gives 0.6.
  for (const [wanted, weight] of tokens) {
    const sharesStart =
      Math.min(wanted.length, token.length) >= 4 && (wanted.startsWith(token) || token.startsWith(wanted))
    if (sharesStart || nearlyEqual(wanted, token)) return 0.6 * weight
  }
  return 0
}

function labelBonus(label: string, { phrases, numbers, words, tokens }: NarrowQuery): number {
  // "pull requests" gives "pr", which matches the word "pr" in the ask.
  const initials = (label.match(/[a-z\d]+/g) ?? []).map((word) => word[0]).join('')
  let bonus = 0
  if (label.length >= 3 && phrases.some((phrase) => phrase.includes(label))) bonus += 4
  // Serves keypads: "7" gets the bonus when the ask contains 172.
  if (/^[\d.]{1,2}$/.test(label) && numbers.some((number) => number.includes(label))) bonus += 3
  if (initials.length <= 5 && words.has(initials)) bonus += 3
  if (HEX_HASH.test(label) && (tokens.has('commit') || tokens.has('sha'))) bonus += 6
  return bonus
}

function tokensOf({ label, value, id }: ObservedRow) {
  const inLabel = narrowTokens(label)
  const others = narrowTokens(`${textOr(value, '')} ${label.trim() ? '' : textOr(id, '')}`)
  // Words already in the label are dropped, so a row counts once for each token in `df` and is not
  // paid twice.
  return { inLabel: [...inLabel], inValue: [...others].filter((token) => !inLabel.has(token)) }
}

/** How well each row's words match the query, by row index. Rare words count more. */
export function lexicalScores(rows: readonly ObservedRow[], query: NarrowQuery): Map<number, number> {
  const tokenised = rows.map((row) => ({ row, ...tokensOf(row) }))
  const df = new Map<string, number>()
  for (const { inLabel, inValue } of tokenised)
    for (const token of [...inLabel, ...inValue]) df.set(token, (df.get(token) ?? 0) + 1)
  // Among 10 rows, a full match found in one row weighs ln(1 + 10/2), about 1.79; one found in all
  // ten weighs about 0.65.
  const weights = new Map(
    [...df].map(([token, count]) => [token, matchOf(token, query) * Math.log(1 + rows.length / (1 + count))]),
  )
  const sum = (tokens: string[]) => tokens.reduce((total, token) => total + weights.get(token)!, 0)

  return new Map(
    tokenised.map(({ row, inLabel, inValue }) => {
      const matched = inLabel.filter((token) => weights.get(token)! > 0).length
      // Runs from 0.5 to 1.5: one matched word of two gives 1, so a fully matched label beats a
      // long one with a chance hit.
      const coverage = inLabel.length > 0 ? 0.5 + matched / inLabel.length : 1
      return [row.i, (sum(inLabel) + sum(inValue) / 2) * coverage + labelBonus(normalised(row.label), query)]
    }),
  )
}
