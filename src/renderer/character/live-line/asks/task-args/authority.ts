/*
 * Settles the arguments with which a task is started when the user's words and the model's
 * paraphrase of them differ. The decision goes through a bound offer or correction, an insistence,
 * a yes to a proposal, a pending goal, and last the turn taken by itself. A step that applies
 * returns at once, so their order is part of the rule. Returning args keeps the model's reading,
 * whereas withUserWords replaces the ask and drops the model's app and url.
 */
import { VOICE_ENVELOPE_HEAD } from '../../../../../shared/asks/ask-turns.ts'
import { stripCorrectionLead } from '../../../../../shared/asks/corrections/leads.ts'
import { unwrapEnvelope } from '../../../../../shared/asks/envelope.ts'
import { offerNeedsConfirm } from '../../../../../shared/asks/offer-risk.ts'
import { wordCount } from '../../../../../shared/speech/word-count.ts'
import { parseJson, textOr } from '../../../../../shared/util/json.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'
import { dropComplaints } from '../../../spoken-turns/complaints.ts'
import { narrationImperative } from '../../../spoken-turns/narration.ts'
import { type Resolution, resolveCorrection } from '../../../spoken-turns/resolve-correction.ts'
import { isBareAssent, isCorrectionTurn, isDoInsist, refersBack } from '../../../spoken-turns/turn-kinds.ts'
import { isActionPushback } from '../turn-shapes.ts'
import {
  completesOffer,
  resolvedFromConversation,
  restatesLatestAsk,
  restatesUserWords,
} from './restatement.ts'
import { spokenDomainFromModel } from './spoken-domains.ts'

/** Marks a call that only acknowledges. Its value is the reason. */
export const NOOP_ARG = 'noop'

/** The arguments of the "start_task" tool. */
export type TaskArgs = Partial<
  Record<'ask' | 'task' | 'app' | 'url' | 'confirm' | 'said' | typeof NOOP_ARG, string>
>

interface AuthorityOptions {
  resolution?: Resolution
  priorAsk?: string
  knownApps?: readonly string[]
  conversation?: string
}

const MIN_FULL_ASK_WORDS = 3
const SCOPE_RE = phrase`\b(?:in|into|inside|within|from|at|to|on|using|with|instead|except|without|and|then)\b`
/**
 * Every part is optional, so "yes", "run it" and "ok, do the same" all match. The anchors keep out
 * a turn that says more, such as "run it in Safari".
 */
const GO_AHEAD_RE = phrase`
  ^(?:(?:yes|yeah|yep|okay|ok|sure|please)[, ]*)?
  (?:continue|go ahead|proceed|do (?:it|that|the same)|(?:run|use) (?:it|that)|same again)?[.!?]*$`
const PROPOSAL_LINE_RE = /^Jarn proposed[^:\n]*: *(.*)$/m
const REFERENT_LINE_RE = /^Jarn had just said\b/m

const askOf = ({ ask, task }: TaskArgs): string => ask?.trim() || task?.trim() || ''

/** The model sometimes passes what it is about to say ("I'll open Notes") as the ask. */
function withoutNarration(args: TaskArgs): TaskArgs {
  const imperative = narrationImperative(askOf(args))
  if (!imperative) return args
  const { task: _task, ...rest } = args
  return { ...rest, ask: imperative }
}

function withUserWords(args: TaskArgs, words: string, confirm = false): TaskArgs {
  const { ask, swaps } = spokenDomainFromModel(words, askOf(args))
  if (swaps.length > 0) {
    const listed = swaps.map(({ said, domain }) => `"${said}" → ${domain}`).join(', ')
    console.log(`[jarn-realtime] took the model's spelling of a domain the user said: ${listed}`)
  }
  // A `said` of the model's would be run in place of the user's words.
  const { app: _app, url: _url, task: _task, said: _said, ...rest } = args
  return { ...rest, ask, ...(confirm && { confirm: '1' }) }
}

function bindingOf(latest: string, pendingGoal: string | undefined, options: AuthorityOptions) {
  const { resolution, priorAsk, knownApps } = options
  if (resolution && resolution.kind !== 'none') return resolution
  // With a goal pending, a correction is not folded in here. The caller goes on to weigh the goal
  // against the model's ask instead.
  if (pendingGoal || !priorAsk || isBareAssent(latest) || !isCorrectionTurn(latest)) return undefined
  return resolveCorrection(priorAsk, latest, [], { status: 'ended' }, { knownApps })
}

/** Whether the model's ask may stand for an envelope of several turns. */
function standsForEnvelope(envelope: string, latest: string, modelAsk: string): boolean {
  if (!envelope.startsWith(VOICE_ENVELOPE_HEAD)) return false
  if (wordCount(modelAsk) < MIN_FULL_ASK_WORDS || isDoInsist(modelAsk)) return false
  // Without a referent line, the checks above are enough. With one, the user's turn pointed at
  // something, so the ask must also prove that it adds no unsaid name or place.
  if (!REFERENT_LINE_RE.test(envelope)) return true
  const turns = unwrapEnvelope(envelope)
  const userWords = [latest, turns?.original ?? '', ...(turns?.corrections ?? []), turns?.latest ?? ''].join(
    ' ',
  )
  return (
    restatesUserWords(userWords, modelAsk) || restatesLatestAsk(turns?.latest ?? latest, modelAsk, userWords)
  )
}

/** Whether a single turn leaves out what the task is, so that only the model's reading names it. */
function needsModelReading(latest: string, modelAsk: string): boolean {
  const modelWords = wordCount(modelAsk)
  const corrects = isCorrectionTurn(latest) && !isBareAssent(latest) && stripCorrectionLead(latest) !== latest
  // A pushback that contains a scope word brings details of its own, so being a pushback is not
  // enough to leave it to the model.
  return (
    (corrects && modelWords >= MIN_FULL_ASK_WORDS) ||
    (isActionPushback(latest) && !SCOPE_RE.test(latest)) ||
    GO_AHEAD_RE.test(latest) ||
    (refersBack(latest) && modelWords >= wordCount(latest) + 2)
  )
}

/**
 * Decides the arguments of a "start_task" call. The model paraphrases, so the user's own words replace its wording
 * unless they cannot be understood by themselves.
 */
export function authoritativeTaskArgs(
  modelArgs: TaskArgs,
  userTurn: { text: string; commitSeq: number } | null | undefined,
  currentCommitSeq: number,
  responseTurnSeq: number,
  pendingGoal: string | undefined,
  options: AuthorityOptions = {},
): TaskArgs {
  const args = withoutNarration(modelArgs)
  // The model may be answering a turn that a newer one has overtaken. Unless all three numbers
  // agree, latest stays empty and the model's arguments are returned, with only narration turned
  // into a command.
  const isAnsweredTurn = userTurn?.commitSeq === currentCommitSeq && currentCommitSeq === responseTurnSeq
  const latest = isAnsweredTurn ? userTurn.text.trim() : ''
  if (!latest) return args
  const modelAsk = askOf(args)
  const assents = isBareAssent(latest)

  const binding = bindingOf(latest, pendingGoal, options)
  if (binding?.kind === 'ack') return { ...args, [NOOP_ARG]: binding.reason }
  if (binding?.kind === 'ask') {
    const isOffer = binding.binds === 'offer'
    // For the offer "open a map", the model's "open a map of Lima" is used when Lima occurs in the
    // conversation. Adding "and delete the old one" fails the check, since delete was not offered,
    // and the bare offer is used.
    if (isOffer && completesOffer(binding.ask, modelAsk, options.conversation ?? ''))
      return withUserWords(args, modelAsk, binding.confirm)
    // An offer was put to the user, so a yes settles it. A bare yes bound to something else gets
    // confirm '1' when the ask is risky.
    const isUnconfirmed = assents && !isOffer && offerNeedsConfirm(binding.ask)
    return withUserWords(args, binding.ask, binding.confirm || isUnconfirmed)
  }
  if (isDoInsist(latest)) return pendingGoal ? withUserWords(args, pendingGoal) : args

  const proposalLine = PROPOSAL_LINE_RE.exec(pendingGoal ?? '')
  // A model ask under three words, such as "go on", is too short to name the task and falls
  // through. So does a goal without a proposal line, which the next step handles.
  if (assents && wordCount(modelAsk) >= MIN_FULL_ASK_WORDS && (!pendingGoal || proposalLine)) {
    // A yes to a question was itself the confirmation.
    const wasAsked = textOr(parseJson(proposalLine?.[1] ?? ''), '').includes('?')
    return offerNeedsConfirm(modelAsk) && !wasAsked ? { ...args, confirm: '1' } : args
  }

  if (pendingGoal)
    return standsForEnvelope(pendingGoal, latest, modelAsk) ? args : withUserWords(args, pendingGoal)
  if (needsModelReading(latest, modelAsk)) return args
  // The model's ask is kept, but the user's own words travel with it as said: "book a table"
  // beside "book a table at Luigi".
  if (options.conversation && resolvedFromConversation(latest, modelAsk, options.conversation))
    return { ...args, said: latest }
  return withUserWords(args, dropComplaints(latest))
}
