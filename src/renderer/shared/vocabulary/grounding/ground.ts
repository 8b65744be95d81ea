/*
 * Runs a transcript through a fixed chain of passes and rates the outcome. Each pass reads the
 * text that the one before it returned: tidying, names on screen, names the user uses, the gloss
 * into English, then the app to launch. The gloss has to precede the launch pass, which knows only
 * English verbs. The corrections of the passes, the raw transcript and the language probability
 * together decide the confidence and whether another reading is offered.
 */
import { wordsOf } from '../../../../shared/speech/word-count.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { sentenceCase, tokensOf } from '../words.ts'
import type { Grounded, TranscriptContext } from './context.ts'
import { glossArithmetic, glossLaunch } from './glosses.ts'
import { groundLaunchObject, isAppName } from './launch-object.ts'
import { correctFromContext, groundNames } from './names.ts'
import { shapeTranscript } from './shape.ts'

const GROUNDING_CONFIDENCE_MIN = 0.5
const CORRECTED_CONFIDENCE = 0.8
const AMBIGUOUS_CONFIDENCE = 0.45
/** A shorter transcript says too little to be rated. */
const RATED_FROM_WORDS = 4

export interface RecognisedLanguage {
  language?: string
  languageProbability?: number
}

export interface TranscriptGrounding extends Grounded {
  heard: string
  language: string
  /** From 0 to 1. */
  confidence: number
  /** A reading to offer in place of sending the text. */
  didYouMean?: string
}

function wordConfidence(words: string[]): number {
  // Divides by the number of words, so the list must not be empty. The caller returns early for
  // fewer than four words.
  const share = (test: (word: string) => boolean) => words.filter(test).length / words.length
  const capitals = share((word) => word.length > 1 && /\p{Lu}/u.test(word) && word === word.toUpperCase())
  // Only the letters between the first and the last are searched, and "y" counts as a vowel.
  const vowelless = share(
    (word) => word.length >= 5 && /[a-z]/i.test(word) && !/[aeiouy]/i.test(word.slice(1, -1)),
  )
  const longCapitals = share((word) => /^[A-Z]{6,}$/.test(word))
  // The penalty for capitals is all or nothing, while the other two grow with their share up to
  // 0.3. Four ordinary words of six or more capitals give 1 - 0.4 - 0.3 = 0.3.
  return clamp(1 - (capitals >= 0.6 ? 0.4 : 0) - Math.min(0.3, vowelless) - Math.min(0.3, longCapitals), 0, 1)
}

function heardConfidence(heard: string, languageProbability = 1): number {
  const words = tokensOf(heard)
  if (words.length < RATED_FROM_WORDS) return 1
  // A missing probability defaults to 1 and a negative one is ignored. At 0.1 the cap is 0.4 +
  // 0.05 = 0.45, low enough to offer a reading; from 0.2 upwards it no longer is.
  const isUnsure = languageProbability >= 0 && languageProbability < 0.5
  return Math.min(wordConfidence(words), isUnsure ? 0.4 + languageProbability / 2 : 1)
}

function inEnglish(text: string, context: TranscriptContext): Grounded {
  const sum = glossArithmetic(text)
  if (sum)
    return { text: sum, corrections: [{ from: text, to: sum, reason: 'arithmetic in another language' }] }
  const launch = glossLaunch(text, (name) => isAppName(name, context))
  if (launch === text) return { text, corrections: [] }
  // Reports only the first word of each text, so an article that the gloss dropped does not show
  // in the correction.
  const [from = '', to = ''] = [text, launch].map((each) => wordsOf(each)[0])
  return { text: launch, corrections: [{ from, to, reason: 'launch verb in another language' }] }
}

/** Checks a transcript against what the user has, and rates how likely it is to be right. */
export function groundTranscript(
  heard: string,
  context: TranscriptContext,
  { language = '', languageProbability }: RecognisedLanguage = {},
): TranscriptGrounding {
  const shaped = shapeTranscript(heard, context)
  const onScreen = correctFromContext(shaped.text, context)
  const named = groundNames(onScreen.text, context)
  const glossed = inEnglish(named.text, context)
  const launch = groundLaunchObject(glossed.text, context)
  // The tidying corrections are kept out here and added to the result later, because they must not
  // raise the confidence.
  const corrections = [onScreen, named, glossed, launch].flatMap((pass) => pass.corrections)

  const least = corrections.length > 0 ? CORRECTED_CONFIDENCE : 0
  const most = launch.didYouMean ? AMBIGUOUS_CONFIDENCE : 1
  // The cap is applied last, so an ambiguous app stays at 0.45 even when another pass made a
  // correction. The rating reads the raw transcript, not the corrected text.
  const confidence = Math.min(most, Math.max(least, heardConfidence(heard, languageProbability)))
  // An ambiguous launch brings its own reading. Otherwise a low confidence offers the final text,
  // and a sufficient one gives false, which leaves the key out of the result.
  const didYouMean = launch.didYouMean ?? (confidence < GROUNDING_CONFIDENCE_MIN && sentenceCase(launch.text))
  return {
    text: launch.text,
    heard,
    corrections: [...shaped.corrections, ...corrections],
    language: language.toLowerCase().slice(0, 3),
    confidence,
    ...(didYouMean && { didYouMean }),
  }
}

export function logGrounding(grounding: TranscriptGrounding, languageProbability: number | undefined): void {
  const { corrections, language, confidence, didYouMean } = grounding
  for (const { from, to, reason } of corrections)
    console.log(`[jarn-transcript] corrected "${from}" → "${to}" (${reason})`)
  const probability = languageProbability === undefined ? '' : ` langP=${languageProbability.toFixed(2)}`
  console.log(
    `[jarn-transcript] grounded lang=${language || '?'}${probability} confidence=${confidence.toFixed(2)}${didYouMean ? ' did-you-mean' : ''}`,
  )
}
