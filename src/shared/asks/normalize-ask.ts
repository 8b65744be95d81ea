import { plainReply } from '../replies/plain-reply.ts'
import { wordCount } from '../speech/word-count.ts'
import { phrase } from '../util/phrase-pattern.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { isTaskLike } from './ask-shapes.ts'
import { foldCorrection, onlyPointsBack } from './corrections/fold.ts'
import {
  CORRECTION_LEAD_RE,
  DO_INSIST_RE,
  REJECTION_ONLY_RE,
  stripCorrectionLead,
  stripDoInsist,
} from './corrections/leads.ts'
import { mergeWithOriginal } from './corrections/merge.ts'
import type { CorrectionOptions } from './corrections/replace-object.ts'
import { destinationOf } from './destination.ts'
import { unwrapEnvelope } from './envelope.ts'
import { imperativeOf } from './imperative.ts'
import { stripLeadFiller, stripRoutingFiller } from './lead-ins.ts'
import { offerTaskOf } from './offer-task.ts'
import { hasVerbHead } from './verbs.ts'

export interface NormalizedAsk {
  /** The ask to route: `effective`, without filler unless it was built from an earlier turn. */
  routed: string
  raw: string
  /** The envelope's latest turn, or the whole input. */
  latest: string
  original?: string
  corrections: string[]
  correction: boolean
  doInsist: boolean
  /** The ask to act on. */
  effective: string
  envelope: boolean
  /** The original, when a standalone reading was asked for and `latest` only points back at it. */
  restates?: string
  answersQuestion: boolean
  /** The offer that a bare reply accepted. */
  boundOffer?: string
  rejection: boolean
}

export interface NormalizeOptions extends CorrectionOptions {
  /** The original ask of a pending spoken goal. An envelope's own original comes first. */
  pendingOriginal?: string
  /** Reads the latest turn on its own. */
  standalone?: boolean
  /** The question or offer that Jarn last put to the user. */
  pendingQuestion?: string
}

const MAX_INSIST_WORDS = 16
const MAX_ANSWER_WORDS = 10
const LEARN_RE = phrase`\b(?:remember|memori[sz]e|learn|keep in mind|from now on|don't forget)\b`
const LIGHT_VERB_RE = phrase`^(?:do|use|go with|take|pick|choose|try|make it)\b`
const LINK_QUESTION_RE = phrase`^(?:what(?:'s| is)|where(?:'s| is)|do you have) the (?:link|url) (?:to|for|of) (.{1,120}?)[?.!]*$`

function linkQuestionOpen(text: string): string | undefined {
  const target = LINK_QUESTION_RE.exec(stripLeadFiller(text))?.[1]
  return target && `open ${target}`
}

function insistedAsk(original: string, afterInsist: string): string {
  const extra = hasVerbHead(afterInsist) ? imperativeOf(afterInsist) : ''
  if (!extra) return imperativeOf(original)
  return isTaskLike(original) ? mergeWithOriginal(extra, original) : extra
}

/** Attaches a short answer to the goal that Jarn's question was about. */
function answeredGoal(latest: string, original: string, question: string): string | undefined {
  if (wordCount(latest) > MAX_ANSWER_WORDS || destinationOf(latest) || LEARN_RE.test(latest)) return undefined
  const reply = trimEndChars(stripLeadFiller(latest), ' .!?')
  const isLight = !hasVerbHead(reply) || LIGHT_VERB_RE.test(imperativeOf(reply))
  const wasAsked = question.trim().endsWith('?') || offerTaskOf(question) !== null
  const goal = imperativeOf(original)
  return wasAsked && isLight && reply && goal ? `${goal} (${reply})` : undefined
}

/** Reads an ask against the ones before it: unwraps the envelope, folds corrections in and binds short replies. */
export function normalizeAsk(raw: string, options: NormalizeOptions = {}): NormalizedAsk {
  const envelope = unwrapEnvelope(raw)
  const latest = (envelope?.latest ?? raw).trim()
  const reported = (envelope?.original ?? options.pendingOriginal)?.trim() || undefined
  const original = options.standalone ? undefined : reported

  const doInsist = DO_INSIST_RE.test(latest) && wordCount(latest) <= MAX_INSIST_WORDS
  const bareReply = !doInsist && plainReply(latest) === 'yes'
  const correction = !bareReply && CORRECTION_LEAD_RE.test(latest)
  const stripped = stripCorrectionLead(latest)
  const afterInsist = doInsist ? stripDoInsist(latest) : ''

  let folded: string | undefined
  if (original && doInsist) folded = insistedAsk(original, afterInsist)
  else if (original && correction) folded = foldCorrection(original, stripped, options)
  else if (!correction && !doInsist) folded = linkQuestionOpen(latest)
  const rejection = Boolean(original) && correction && !doInsist && REJECTION_ONLY_RE.test(stripped)

  const question = envelope || doInsist || correction ? undefined : options.pendingQuestion
  const offered = question && bareReply ? offerTaskOf(question) : undefined
  const answered = question && original && !bareReply ? answeredGoal(latest, original, question) : undefined
  const answersQuestion = Boolean(offered || answered)

  const effective = (offered || answered || folded || stripped).trim() || latest
  const pointsBack = doInsist ? !hasVerbHead(afterInsist) : correction && onlyPointsBack(stripped)
  return {
    routed: correction || doInsist || answersQuestion ? effective : stripRoutingFiller(effective),
    raw,
    latest,
    ...(reported && { original: reported }),
    corrections: envelope?.corrections ?? [],
    correction,
    doInsist,
    effective,
    envelope: envelope !== null,
    ...(reported && options.standalone && pointsBack && { restates: reported }),
    answersQuestion,
    ...(offered && { boundOffer: question }),
    rejection,
  }
}
