import { webAddress } from '../../../../shared/answers/addresses.ts'
import { COPY_LABEL_MAX } from '../../../../shared/answers/copy-targets.ts'
import { ANSWER_TITLE_MAX, answerExtrasOf } from '../../../../shared/answers/extras.ts'
import type { AnswerExtras, AnswerNext } from '../../../../shared/answers/records.ts'
import { quoteToldBy } from '../../../../shared/answers/stock/found-quote.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { mapStrings } from '../../../../shared/loop/plan/references.ts'
import type { WireBeat } from '../../../../shared/overlay/beats.ts'
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { asksForUtc, localizeUtcTimes } from '../../loop/plan/local-times.ts'
import { answerCopies } from '../../loop/planner/stream/streamed-answer.ts'
import type { LoopTool, ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import { extractAutoCopyTargets } from './auto-copy-targets.ts'
import { mergeAutoLinks } from './auto-links.ts'
import { backfillCardImages } from './card-images.ts'
import { drawingOf } from './drawing.ts'

export interface AnswerDeps {
  /** Whether a picture at this address may load, and a link may lead there. It may hold text that was read. */
  mayOpen(askId: string, address: string): Promise<boolean>
  /** Whether a yes to this offer may run its ask, which can hold text that was read. */
  mayOffer(askId: string, offer: AnswerNext): Promise<boolean>
  /** Resolves to true when the text is on the clipboard. */
  copy?(text: string): Promise<boolean>
  readUses?(askId: string, uses: readonly string[]): Promise<string[]>
  readAskOutputs?(askId: string): Promise<string[]>
  readSearches?(askId: string): Promise<string[]>
  drawing?: { frontWindow(): Promise<Frame | null>; draw(askId: string, beats: WireBeat[]): void }
  show(askId: string, step: string, artifact: string, text: string, extras?: AnswerExtras): void
}

const NOT_AN_ANSWER =
  'write the answer itself from the read result (it is in the results now), not an instruction to answer'
const INSTRUCTION =
  /^(?:(?:answer|summari[sz]e|report|relay)\b|(?:tell|give|show)\s+the\s+user\b|(?:list|describe|explain|state)\s+(?:the|what|which|whether)\b)/i
const INSTRUCTION_MAX = 300
const LINK = /!?\[([^[\]\n]*)\]\(((?:[^()\n]|\([^()\n]*\))+)\)/g

/** An answer that uses a step of its own plan was written before that step's result existed. */
function isInstruction(text: string, { step, batch }: ToolRunContext): boolean {
  const writtenBlind = step.uses.some((id) => id !== step.id && batch.includes(id))
  return writtenBlind && text.length <= INSTRUCTION_MAX && INSTRUCTION.test(text.trim())
}

/** The text that the step puts on the clipboard; null when it copies nothing. */
function copyContentOf(
  step: Pick<LoopStep, 'input' | 'content_ref'>,
  interpretation: PlanInterpretation | undefined,
  text: string,
): string | null {
  if (!answerCopies(step.input)) return null
  const ref = step.content_ref?.trim()
  const referenced = ref && interpretation?.content?.find(({ id }) => id === ref)?.text
  const given = [step.input.copy, step.input.copy_text, referenced].map((value) => textOr(value, ''))
  // In a terminal, a line break at the end would run the text that is pasted.
  return trimEndChars(given.find((value) => value.trim()) ?? text, '\r\n')
}

/** The card loads the icon of a site that it only names, and a host's name can hold a text as well. */
const HOST = /^(?:[a-z\d-]+\.)+[a-z]{2,}$/i

/** Returns what `work` does with the addresses that it asks about. It runs twice: first to learn which they are. */
async function whereOpen<Result>(
  isOpen: (address: string) => Promise<boolean>,
  work: (mayOpen: (address: string) => boolean) => Result,
): Promise<Result> {
  const asked = new Set<string>()
  work((address) => Boolean(asked.add(address)))
  const open = new Map(
    await Promise.all([...asked].map(async (address) => [address, await isOpen(address)] as const)),
  )
  return work((address) => open.get(address) === true)
}

/** A link's label hides where it leads, so one that may not be opened leaves only its label. */
const withoutLinks = (text: string, mayOpen: (address: string) => boolean): string =>
  text.replace(LINK, (link, label: string, target: string) =>
    mayOpen(target.trim().replace(/^<(.*)>$|\s+["'].*$/, '$1')) ? link : label,
  )

async function orElse<Value>(work: () => Promise<Value> | undefined, fallback: Value): Promise<Value> {
  try {
    return (await work()) ?? fallback
  } catch {
    return fallback
  }
}

async function enrichedExtras(
  deps: AnswerDeps,
  { ask_id, step }: ToolRunContext,
  text: string,
  copyText: string | null,
): Promise<AnswerExtras> {
  const used = step.uses.length > 0 ? await orElse(() => deps.readUses?.(ask_id, step.uses), []) : []
  const isOpen = (address: string) => deps.mayOpen(ask_id, address)
  const given = await whereOpen(isOpen, (mayOpen) =>
    mapStrings(step.input, (value) => {
      const address = webAddress(value) || HOST.exec(value.trim())?.[0]
      return address && !mayOpen(address) ? '' : withoutLinks(value, mayOpen)
    }),
  )
  const base = answerExtrasOf({ title: step.target, ...given }) ?? {}
  if (base.next && !(await deps.mayOffer(ask_id, base.next))) delete base.next
  if (base.advice) {
    const { tryAsk = '', tryLabel = '', ...advice } = base.advice
    if (!(await deps.mayOffer(ask_id, { ask: tryAsk, line: tryLabel }))) base.advice = advice
  }
  let cards = base.cards ?? []
  if (cards.some(({ imageUrl }) => !imageUrl)) {
    cards = backfillCardImages(cards, [...used, ...(await orElse(() => deps.readAskOutputs?.(ask_id), []))])
  }
  const links = await whereOpen(isOpen, (mayOpen) =>
    mergeAutoLinks(base.links ?? [], cards, text, used).filter(({ url }) => mayOpen(url)),
  )
  const copyTargets = extractAutoCopyTargets(text, copyText, base.copyTargets)
  const searches = await orElse(() => deps.readSearches?.(ask_id), [])
  const stockToday = quoteToldBy(text, searches, Date.now())
  return { ...base, ...presentFields({ cards, links, copyTargets, stockToday }) }
}

function receiptOf(artifact: string, text: string, copyText: string | null, copied: boolean): ToolReceipt {
  if (copyText === null) return { ok: true, artifact, out: text }
  if (!copied) {
    const out = 'the answer is shown but could not be put on the clipboard'
    return { ok: false, error: 'copy_failed', artifact, out }
  }
  const out = copyText === text ? text : `${text}\n(on the clipboard: ${cutCharsSafe(copyText, 200)})`
  return { ok: true, artifact, data: { copied: true }, out }
}

/** Saves the planner's answer, copies the part that was asked for, and shows it. */
export function answerTool(deps: AnswerDeps): LoopTool {
  async function run(context: ToolRunContext): Promise<ToolReceipt> {
    const { ask_id, step, situation, signal, orders } = context
    const written = step.text ?? ''
    if (!written.trim()) return { ok: false, error: 'empty_text' }
    if (isInstruction(written, context)) return { ok: false, error: 'not_an_answer', out: NOT_AN_ANSWER }

    const linked = await whereOpen(
      (address) => deps.mayOpen(ask_id, address),
      (mayOpen) => withoutLinks(written, mayOpen),
    )
    const text = asksForUtc(situation.ask.said) ? linked : localizeUtcTimes(linked, situation)
    const title = trimmedText(step.target, ANSWER_TITLE_MAX) || 'answer'
    const artifact = await context.saveArtifact({ kind: 'text', title, text })
    const copyText = copyContentOf(step, context.interpretation, text)
    // Otherwise the text gets a copy button.
    const copies = copyText !== null && (await orders?.('copy')) === true
    const copied = copies && (await orElse(() => deps.copy?.(copyText), false))
    const extras = await enrichedExtras(deps, context, text, copyText)
    if (copied) {
      extras.copied = true
      extras.copiedLabel = trimmedText(step.input.copy_label, COPY_LABEL_MAX) || 'On clipboard'
    }
    const beats = deps.drawing ? await drawingOf(step.input.beats, deps.drawing.frontWindow) : []
    if (signal.aborted) return { ok: false, error: 'cancelled' }
    if (beats.length > 0) deps.drawing?.draw(ask_id, beats)
    deps.show(ask_id, step.id, artifact, text, Object.keys(extras).length > 0 ? extras : undefined)
    return receiptOf(artifact, text, copies ? copyText : null, copied)
  }

  return { lane: 'free', gate: 'none', run }
}
