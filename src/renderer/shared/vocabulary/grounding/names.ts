import { isExplicitCorrection } from '../learning/misheard.ts'
import { isCommonWord } from '../words.ts'
import {
  appAliases,
  type Grounded,
  type GroundingCorrection,
  namesKnown,
  type TranscriptContext,
} from './context.ts'
import { isSpellingOf } from './sounds.ts'

/** A capitalised word that does not begin a sentence. */
const HEARD_NAME_RE = /(?<=[^\s.!?] )[A-Z][a-z]{3,}(?![\p{L}\p{N}_/@-]|\.\w)/gu

/** Replaces each unknown capitalised word that is another spelling of exactly one of the names. */
function replaceNames(text: string, names: string[], context: TranscriptContext, where: string): Grounded {
  const corrections: GroundingCorrection[] = []
  // A user who corrects a name means both spellings as they are.
  if (isExplicitCorrection(text)) return { text, corrections }
  const known = new Set(namesKnown(context).flatMap((name) => name.toLowerCase().split(' ')))
  const replaced = text.replace(HEARD_NAME_RE, (heard) => {
    if (isCommonWord(heard) || known.has(heard.toLowerCase())) return heard
    const [name, another] = names.filter((each) => isSpellingOf(heard, each))
    if (!name || another) return heard
    corrections.push({ from: heard, to: name, reason: `sounds like "${name}", ${where}` })
    return name
  })
  return { text: replaced, corrections }
}

export const correctFromContext = (text: string, context: TranscriptContext): Grounded =>
  replaceNames(
    text,
    [...appAliases(context.front), ...(context.screenText ?? [])],
    context,
    'which is on screen',
  )

export const groundNames = (text: string, context: TranscriptContext): Grounded =>
  replaceNames(text, [...(context.people ?? []), ...(context.repos ?? [])], context, 'a name you use')
