/*
 * Converts a small reply into a full wire plan of at most one step. The value is first validated
 * and cleaned, then refusalOf looks for a reason not to act on it, and stepOf builds the step when
 * there is none. A refusal is no error: it yields a plan without steps whose next is 'continue'
 * and whose reading names the reason. A malformed value throws instead.
 */
import { z } from 'zod'
import { FAST_STABLE_SOURCES, fastReplySchema } from '../../../../shared/loop/fast-reply.ts'
import { isFilePath, isUrl, isWebLink, isWorldId } from '../../../../shared/loop/plan/ids.ts'
import { isOneOf } from '../../../../shared/loop/plan/vocabulary.ts'
import {
  emptyInterpretation,
  type WirePlan,
  type WireStep,
  wirePlan,
  wireStep,
} from '../../../../shared/loop/plan/wire-plan.ts'
import { asObject, type JsonObject, parseJson } from '../../../../shared/util/json.ts'

const FAST_CITES_MAX = 8
const FAST_ANSWER_WORDS = 60
const FAST_SAY_WORDS = 12
const FAST_SERVICE_NAME = /^[a-z][\w.-]{0,63}$/i
const ADDRESS_MAX = 2000

/**
 * Trimming comes before the brackets are stripped, and the Set is built last, so ' [me1] ' and
 * 'me1' become one cite.
 */
const cleanCites = (cites: string[]) => [
  ...new Set(cites.map((cite) => cite.trim().replace(/^\[|\]$/g, '')).filter(Boolean)),
]

/**
 * Blank input becomes an empty object, while text that holds something other than a JSON object
 * fails the record check. Whitespace in say is collapsed before the limit of 600 applies, which
 * also lets later code count words by splitting at single spaces.
 */
const cleanedReplySchema = fastReplySchema.extend({
  target: z.string().trim().max(ADDRESS_MAX),
  input: z
    .string()
    .transform((text) => (text.trim() ? asObject(parseJson(text)) : {}))
    .pipe(z.record(z.string(), z.unknown())),
  expect: z.string().trim(),
  say: z
    .string()
    .transform((text) => text.replace(/\s+/g, ' ').trim())
    .pipe(z.string().max(600)),
  done: z.boolean().optional(),
  cites: z.array(z.string().max(120)).max(FAST_CITES_MAX).transform(cleanCites),
  form: z.unknown().optional(),
})
type CleanedReply = z.output<typeof cleanedReplySchema>

/** Names why a target needs a full plan: a file or another scheme can run a program when it is opened. */
function openRefusal(target: string): string | undefined {
  if (isFilePath(target)) return 'open_path'
  // The lookahead keeps a port from passing as a scheme: localhost:3000 has none, shortcuts:run
  // does.
  const hasScheme = isUrl(target) || /^[a-z][a-z0-9+.-]*:(?!\d+(?:\/|$))\S/i.test(target)
  return hasScheme && !isWebLink(target) && !isWorldId(target) ? 'open_scheme' : undefined
}

/** A fast answer may rest only on stable sources and on the user card, whose ids stand in square brackets. */
function fastAnswerRefusal(cites: readonly string[], input: JsonObject, card = ''): string | undefined {
  if (input.partial === true) return 'partial'
  if (cites.length === 0) return 'uncited'
  // The brackets make the id match as a whole: 'me' is not found in a card that holds [me1].
  const live = cites.find((cite) => !isOneOf(FAST_STABLE_SOURCES, cite) && !card.includes(`[${cite}]`))
  return live && `cites_live:${live.slice(0, 40)}`
}

/** The page is opened for the user to read. */
const isHandOff = ({ tool, intent }: CleanedReply) => tool === 'open' && intent === 'read'

function refusalOf(reply: CleanedReply, card: string | undefined): string | undefined {
  const { tool, intent, target, done, say } = reply
  if (reply.form === 'laid_out') return 'laid_out'
  // There is no refusal here, yet stepOf builds nothing for this tool, so the plan continues
  // without a step.
  if (tool === 'none') return undefined
  // This must come before the intent check, which would refuse an open with the intent 'read'. It
  // also spares the hand-off the done check.
  if (isHandOff(reply)) return openRefusal(target)
  if (intent !== (tool === 'open' ? 'navigate' : 'answer')) return `intent:${intent}`
  // A service returns before the done check, since its plan goes on to an answer anyway.
  if (tool === 'service') return FAST_SERVICE_NAME.test(target) ? undefined : 'service_name'
  if (done !== true) return 'not_done'
  if (tool === 'open') return openRefusal(target)
  return say.split(' ').length > FAST_ANSWER_WORDS
    ? 'too_long'
    : fastAnswerRefusal(reply.cites, reply.input, card)
}

function stepOf(reply: CleanedReply): WireStep | undefined {
  const { tool, target, say, expect } = reply
  const common = { id: 's1', tool, skill: '', content_ref: '' }
  const input = Object.keys(reply.input).length > 0 ? JSON.stringify(reply.input) : ''
  if (tool === 'answer' && say) return wireStep({ ...common, text: say, channel: 'local' })
  if (tool === 'service' && target) return wireStep({ ...common, target, input, channel: 'service' })
  if (tool !== 'open' || !target) return undefined
  const hasAddress = isWebLink(expect) && expect.length <= ADDRESS_MAX
  return wireStep({
    ...common,
    target,
    input,
    done_when: hasAddress ? [{ kind: 'url_is', target: 'front', value: expect }] : [],
    say: isHandOff(reply) ? '' : say.split(' ').slice(0, FAST_SAY_WORDS).join(' '),
    channel: isWebLink(target) ? 'link' : 'local',
  })
}

/** Turns the planner's one-step reply into a plan, which has no step when the reply is refused. Throws on a bad shape. */
export function fastPlanOf(value: unknown, { card }: { card?: string } = {}): WirePlan {
  const reply = cleanedReplySchema.safeParse(value).data
  if (!reply) throw new Error('Invalid plan')
  const refusal = refusalOf(reply, card)
  const step = refusal ? undefined : stepOf(reply)
  // Without a step, after a service or after a page opened for reading, the ask is not finished
  // yet.
  const continues = !step || step.tool === 'service' || isHandOff(reply)
  const answers = step && (step.tool === 'answer' || continues)
  const sources = reply.cites.length > 0 ? ` from ${reply.cites.slice(0, 4).join(', ')}` : ''
  const reading = `fast lane: ${step?.tool ?? 'none'} (${reply.intent}${sources})${refusal ? ` refused ${refusal}` : ''}`
  return wirePlan({
    reading: reading.slice(0, 300),
    why: 'fast lane: one step',
    interpretation: answers ? emptyInterpretation('answer', 'answer') : emptyInterpretation('do', 'result'),
    steps: step ? [step] : [],
    next: continues ? 'continue' : 'done',
    // biome-ignore lint/suspicious/noThenProperty: the wire format names this member
    then: step?.tool === 'service' ? ['answer'] : [],
  })
}
