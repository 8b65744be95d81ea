import { phoneticKey } from '../../../../shared/asks/corrections/sound-alike.ts'
import { wordCount } from '../../../../shared/speech/word-count.ts'
import { JARN_KEYTERMS } from '../../../../shared/voice/keyterms.ts'
import { englishAppForLocalized } from '../terms/localized-apps.ts'
import { normKey, tokensOf } from '../words.ts'
import { type Grounded, nameCandidates, type TranscriptContext } from './context.ts'
import { editDistance, soundsAlike } from './sounds.ts'

/** "Start", "run" and "show" are left out: their objects are seldom apps. */
const LAUNCH_HEAD_RE =
  /^((?:(?:hey|ok|okay|jarn|please|(?:can|could|would) you),?\s+)*)(open up|open|launch|switch to|bring up|pull up)\s+(.*[^.!?])([.!?]*)$/i
const TAIL_RE = /\s+(?:and|then|to|in|with|for)\s|,/i
const DETERMINER_LEAD_RE = /^(?:an?|the|my|our|your|this|that|these|those|some|another)\b/i
/** What users open without having an app for it, although it sounds like an app that many have. */
const NO_APPS = new Set(
  'art boots box calendly chase coursera honey lime luma mint scratch slate sora tabs trulia'.split(' '),
)
const MAX_EDITS = 3
const OTHER_SOUND_PENALTY = 2

type Candidate = ReturnType<typeof nameCandidates>[number]

/** The candidates that fit best, all equally well. */
function bestSounding(object: string, candidates: Candidate[]): string[] {
  const [letters, sound] = [normKey(object), phoneticKey(object)]
  if (sound.length < 2) return []
  const scored = candidates.flatMap(({ name, rank }) => {
    if (normKey(name)[0] !== letters[0]) return []
    const nameSound = phoneticKey(name)
    const edits = editDistance(letters, normKey(name), MAX_EDITS)
    if (edits > MAX_EDITS || !soundsAlike(sound, nameSound)) return []
    return { name, rank, score: edits + (nameSound === sound ? 0 : OTHER_SOUND_PENALTY) }
  })
  const [best] = scored.sort((a, b) => a.score - b.score || a.rank - b.rank)
  return scored
    .filter(({ score, rank }) => score === best?.score && rank === best.rank)
    .map(({ name }) => name)
}

/** Whether an app of the user has this name, in English or in another language. */
export function isAppName(said: string, context: TranscriptContext): boolean {
  const names = nameCandidates(context).map(({ name }) => name)
  return names.some((name) => normKey(name) === normKey(said)) || englishAppForLocalized(said, names) !== ''
}

/** Rewrites the object of a launch ask to the app that it sounds like, or offers one when several fit. */
export function groundLaunchObject(
  text: string,
  context: TranscriptContext,
): Grounded & { didYouMean?: string } {
  const unchanged = { text, corrections: [] }
  const [, lead, verb, rest = '', closing] = LAUNCH_HEAD_RE.exec(text.trim()) ?? []
  const head = rest.split(TAIL_RE)[0]!
  const object = head.replace(/\s+app(?:lication)?\s*$/i, '').trim()
  if (!object || wordCount(object) > 2 || DETERMINER_LEAD_RE.test(head)) return unchanged
  const candidates = nameCandidates(context)
  const names = candidates.map(({ name }) => name)
  const isObject = (name: string) => normKey(name) === normKey(object)
  if (names.some(isObject)) return unchanged

  const rewrite = (name: string, reason: string) => ({
    text: `${lead}${verb} ${name}${rest.slice(head.length)}${closing}`,
    corrections: [{ from: object, to: name, reason }],
  })
  const english = englishAppForLocalized(object, names)
  if (english) return rewrite(english, `localized name of "${english}"`)
  // "Word" is how people call Microsoft Word.
  const isShortName = (name: string) => tokensOf(name).some(isObject)
  const isNamedRight = [...JARN_KEYTERMS, ...names].some(isShortName) || NO_APPS.has(normKey(object))
  const [best, equal] = isNamedRight ? [] : bestSounding(object, candidates)
  if (equal) return { ...unchanged, didYouMean: `${verb} ${best}` }
  return best ? rewrite(best, `sounds like "${best}", which you have`) : unchanged
}
