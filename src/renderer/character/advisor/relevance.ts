/*
 * Decides from the wording of an ask, and from the state of the conversation, whether an advisor
 * note may go with the answer. shouldSurfaceCtoGuidance first applies the vetoes that need no
 * text, then demands a minimum length, an ask that isMundaneOrDirectAsk does not catch, and a word
 * from the product or technology list.
 */
import { oneLine } from '../../../shared/util/one-line.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { MUNDANE_PATTERNS } from './mundane-asks.ts'

const EXPLICIT_OPT_OUT_RE = phrase`
  \b(?:(?:no|without|skip the|spare me the|don't (?:give me|want|need)(?: any)?) (?:advice|suggestions|tips|opinions?|lectures?|commentary)|
  just (?:answer|the answer|tell me|give me the))\b`
/**
 * A stated decision is matched anywhere in the ask, "just use" and the like only at its start.
 * This veto outranks the topic words, so "we've decided on redis" gets no note.
 */
const DIRECT_SETTLED_IMPERATIVE_RE = phrase`
  \b(?:(?:I|we)(?:'ve| have)? (?:already )?(?:decided|settled on|chosen)|(?:I'm|we're) (?:going|sticking) with)\b|^just (?:use|do|add|install|make)\b`
/**
 * At most four words may follow the verb: "run the tests again" is a bare command, while a longer
 * sentence is left to the other patterns.
 */
const BARE_COMMAND_IMPERATIVE_RE = phrase`
  ^(?:please )?(?:run|restart|stop|kill|commit|push|pull|rename|delete|save|undo|format|click|scroll)(?: \S+){0,4}$`

const PRODUCT_OR_TECH_SIGNAL_RE = phrase`
  \b(?:architect\w*|stack|frameworks?|librar(?:y|ies)|databases?|schemas?|migrations?|apis?|backend|frontend|servers?|
  serverless|deploy\w*|hosting|infra\w*|auth|authentication|oauth|cach(?:e|ing)|queues?|scal(?:e|ing)|latency|
  security|tests?|testing|ci|pipelines?|monorepo|repo|git|docker|kubernetes|react|typescript|javascript|python|node|
  postgres\w*|sql\w*|mongo\w*|redis|graphql|webhooks?|sdk|code|codebase|refactor\w*|mvp|saas|startup|onboarding|
  roadmap|analytics|pricing|(?:my|our) (?:app|product|site|website))\b`

const ADVISORY_ROUTES = ['teach', 'answer', 'explain', 'show_how', 'chat']
const MIN_ASK_CHARS = 6

export function isMundaneOrDirectAsk(ask: string): boolean {
  const line = oneLine(ask)
  const patterns = [
    EXPLICIT_OPT_OUT_RE,
    DIRECT_SETTLED_IMPERATIVE_RE,
    BARE_COMMAND_IMPERATIVE_RE,
    ...Object.values(MUNDANE_PATTERNS),
  ]
  // A blank ask counts as mundane.
  return !line || patterns.some((pattern) => pattern.test(line))
}

export interface GuidanceInput {
  ask: string
  route?: string
  brief?: boolean
  readInFull?: boolean
  /** The user declined the last offer. */
  declinedLast?: boolean
}

/** Whether an advisor note may be shown with the answer to this ask. */
export function shouldSurfaceCtoGuidance({
  ask,
  route,
  brief,
  readInFull,
  declinedLast,
}: GuidanceInput): boolean {
  // A missing or empty route vetoes nothing; only a named route outside the list does.
  if (declinedLast || brief || readInFull || (route && !ADVISORY_ROUTES.includes(route))) return false
  return (
    oneLine(ask).length >= MIN_ASK_CHARS && !isMundaneOrDirectAsk(ask) && PRODUCT_OR_TECH_SIGNAL_RE.test(ask)
  )
}
