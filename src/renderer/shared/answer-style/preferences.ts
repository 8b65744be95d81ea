/*
 * Holds the known style values and turns a preference into the forms that others need: a sentence
 * to store, a label for replies and a key for comparison. Most dimensions take their values from a
 * fixed table. The stack has no rows there, because its value is a list built from known
 * technologies, so its sentence and label are made from the value itself. `parseStyleSentence`
 * undoes `styleSentence`, and the two must change together.
 */
import { listWords } from '../../../shared/util/words.ts'

export const DIMENSIONS = [
  'brevity',
  'explanation',
  'skill',
  'tone',
  'emoji',
  'dashes',
  'spelling',
  'stack',
] as const
export type Dimension = (typeof DIMENSIONS)[number]

export interface StylePref {
  dimension: Dimension
  /**
   * A value from the table or, for the stack, names joined by a comma and a space.
   */
  value: string
}

/**
 * Stored stack rows are recognised by this prefix, so they are no longer read once it changes.
 */
const STACK_PREFIX = 'Assume this stack unless told otherwise: '
const STACK_NAMES_MAX = 6

/** Memory stores the sentence and reads it back by equality, so a changed sentence loses the saved rows. */
const VALUES: [dimension: Dimension, value: string, label: string, sentence: string][] = [
  ['brevity', 'brief', 'brief answers', 'Keep answers brief.'],
  ['brevity', 'detailed', 'detailed answers', 'Give detailed answers.'],
  ['explanation', 'simple', 'simple explanations', 'Explain things simply, without jargon.'],
  ['explanation', 'technical', 'technical explanations', 'Give technical explanations and skip the basics.'],
  ['explanation', 'stepwise', 'step-by-step explanations', 'Explain things step by step.'],
  ['skill', 'beginner', 'beginner-level answers', 'Pitch answers at a beginner.'],
  ['skill', 'expert', 'expert-level answers', 'Pitch answers at an expert.'],
  ['tone', 'plain', 'a plain tone', 'Answer in a plain, matter-of-fact tone.'],
  ['tone', 'warm', 'a warm tone', 'Answer in a warm, friendly tone.'],
  ['emoji', 'none', 'no emojis', 'Leave emojis out of answers.'],
  ['dashes', 'none', 'no em dashes', 'Leave em dashes out of answers.'],
  ['spelling', 'british', 'British spelling', 'Write with British spelling.'],
  ['spelling', 'american', 'American spelling', 'Write with American spelling.'],
]

const KNOWN_TECH = new Map([
  ...`TypeScript JavaScript Python Go Rust Swift SwiftUI Kotlin Java Ruby PHP C# C++ Dart React Vue Svelte Angular Next.js
    Nuxt Astro Expo Flutter Node.js Deno Bun Django Flask FastAPI Rails Laravel Express Tailwind Vite Postgres MySQL
    SQLite MongoDB Redis Supabase Firebase Prisma Docker Kubernetes AWS Vercel`
    .split(/\s+/)
    .map((name) => [name.toLowerCase(), name] as const),
  ...Object.entries({
    'react native': 'React Native',
    node: 'Node.js',
    nodejs: 'Node.js',
    next: 'Next.js',
    nextjs: 'Next.js',
    postgresql: 'Postgres',
    golang: 'Go',
    'tailwind css': 'Tailwind',
  }),
])

/** The value of the stack dimension. Null unless every name is a known technology. */
export function stackValue(names: readonly string[]): string | null {
  // An unknown name adds nothing, so the lengths differ and the whole list is rejected. Duplicates
  // still count towards the limit, since they are removed only afterwards.
  const known = names.flatMap((name) => KNOWN_TECH.get(name.trim().toLowerCase()) ?? [])
  const isValid = known.length === names.length && known.length > 0 && known.length <= STACK_NAMES_MAX
  // Two spellings of one technology become one entry: "nextjs" and "Next.js" give "Next.js".
  return isValid ? [...new Set(known)].join(', ') : null
}

const rowOf = (pref: StylePref) =>
  VALUES.find(([dimension, value]) => dimension === pref.dimension && value === pref.value)

/**
 * A preference without a row is worded as a stack, so values of the other dimensions must come
 * from the table.
 */
export const styleSentence = (pref: StylePref): string => rowOf(pref)?.[3] ?? `${STACK_PREFIX}${pref.value}.`

/** The value that a stored sentence stands for. */
export function parseStyleSentence(dimension: Dimension, text: string): string | null {
  if (dimension !== 'stack') return VALUES.find((row) => row[0] === dimension && row[3] === text)?.[1] ?? null
  const isStack = text.startsWith(STACK_PREFIX) && text.endsWith('.')
  // The slice takes off the prefix and the final dot. "React, Go" then splits at the comma, and
  // `stackValue` trims the names and checks them again.
  return isStack ? stackValue(text.slice(STACK_PREFIX.length, -1).split(',')) : null
}

export const joinLabels = (prefs: readonly StylePref[]): string =>
  listWords(prefs.map((pref) => rowOf(pref)?.[2] ?? `examples for ${pref.value}`))

/** Equal for equal preferences in any order. */
export const offerKey = (prefs: readonly StylePref[]): string =>
  prefs
    .map(({ dimension, value }) => `${dimension}=${value}`)
    .sort()
    .join('|')

/**
 * True for an empty `prefs`. The value must match as well, so a held "brief" does not cover
 * "detailed".
 */
export const holdsAll = (held: readonly StylePref[], prefs: readonly StylePref[]): boolean =>
  prefs.every((pref) =>
    held.some(({ dimension, value }) => dimension === pref.dimension && value === pref.value),
  )
