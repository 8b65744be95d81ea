/*
 * Decides which details of an ask go into a problem report. flaggedAskIds picks the asks,
 * contentItemsFor turns their details into items to tick, applyIncludes keeps and masks what was
 * ticked, and attachDetails puts the result on the events. The item ids tie the steps together:
 * itemsOf builds them from ask id, colon and kind, and applyIncludes looks for the same string, so
 * both have to change together.
 */
import type { AskDetail, DiagReportItem } from '../../../shared/ipc/diagnostics.ts'
import { maskToldSecrets } from '../../../shared/memory/looks-secret.ts'
import { REDACTED } from '../../../shared/redaction/redact.ts'
import { isSecretName, redactSecretShapes } from '../../../shared/redaction/scrub/shapes.ts'
import { countOf } from '../../../shared/util/words.ts'
import type { DiagEvent } from '../../telemetry/diag/scrub-event.ts'
import type { AskDetails } from './ask-details.ts'
import { askEnds } from './ask-ends.ts'

export const USER_SAID_ID = 'report:user-said'

type KeptDetail = Partial<Omit<AskDetail, 'askId' | 'at' | 'source' | 'route'>>
type KeptDetails = Readonly<Record<string, KeptDetail>>

/** The asks in which something went wrong. */
export function flaggedAskIds(events: readonly DiagEvent[]): string[] {
  const flagged = events.filter(
    ({ e, id, flags }) => e === 'ask.end' && id && Array.isArray(flags) && flags.length > 0,
  )
  // The Set gives an ask with several flagged ends one entry, in order of first appearance.
  return [...new Set(flagged.map(({ id }) => String(id)))]
}

const clockTime = (at: number) =>
  new Date(at).toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })

const hasTrace = ({ trace, context, frontmostByTurn, preActivation }: AskDetail) =>
  trace.length > 0 || frontmostByTurn.length > 0 || Boolean(context ?? preActivation)

function itemsOf(detail: AskDetail): DiagReportItem[] {
  const { askId, source, askText, spoken, frontmostByTurn, context, screenshot } = detail
  const time = clockTime(detail.at)
  // The first source that is not empty wins. It takes || here, as join gives an empty string, not
  // null, for an empty list.
  const apps = frontmostByTurn.join(', ') || context?.frontmost || 'no app'
  // A screenshot starts unticked. toISOString throws on a time beyond the range of Date, so
  // detail.at has to be valid by now.
  const item = (kind: DiagReportItem['kind'], label: string): DiagReportItem => ({
    id: `${askId}:${kind}`,
    kind,
    label,
    at: new Date(detail.at).toISOString(),
    askId,
    defaultOn: kind !== 'screenshot',
  })
  const items: DiagReportItem[] = []
  if (askText) items.push(item('ask-text', `What you ${source === 'typed' ? 'typed' : 'said'} at ${time}`))
  if (spoken.length > 0) {
    const lines = countOf(spoken.length, 'line')
    items.push(item('spoken', `The ${lines} Jarn spoke at ${time}`))
  }
  if (hasTrace(detail))
    items.push(item('trace', `What Jarn clicked and typed at ${time}, and the apps it was in (${apps})`))
  if (screenshot)
    items.push({ ...item('screenshot', `One picture of your screen from ${time}`), thumbnail: screenshot })
  return items
}

/** Lists the items that the user can select, for each ask. */
export function contentItemsFor(details: AskDetails, order: readonly string[]): DiagReportItem[] {
  const items = order.flatMap((askId) => (details[askId] ? itemsOf(details[askId]) : []))
  // The correction belongs to no single ask, so it borrows the time and ask id of the first item.
  // Without any item it is not offered.
  const [first] = items
  if (first)
    items.push({
      id: USER_SAID_ID,
      kind: 'user-said',
      label: 'The correction you type below (what you meant instead)',
      at: first.at,
      askId: first.askId,
      defaultOn: true,
    })
  return items
}

/**
 * Zero, false and empty objects count as present.
 */
const isPresent = (value: unknown) =>
  value !== undefined && value !== null && value !== '' && !(Array.isArray(value) && value.length === 0)

/** Masks keys and tokens, and the passwords that people tell in a sentence. */
export const maskReportText = (text: string): string => redactSecretShapes(maskToldSecrets(text))

/** Masks secrets that may have been said or typed. Pictures are not text and are left unchanged. */
const withoutSecrets = <T>(value: T): T =>
  JSON.parse(JSON.stringify(value), (key, part) => {
    if (typeof part !== 'string' || key === 'screenshot') return part
    // The name decides first: a non-empty string under a key such as password is replaced whole,
    // while text under another key loses just the parts that look secret.
    return part && isSecretName(key) ? REDACTED : maskReportText(part)
  })

/** Keeps only the details that the user selected. */
export function applyIncludes(details: AskDetails, include: readonly string[]): KeptDetails {
  const kept: Record<string, KeptDetail> = {}
  for (const [askId, detail] of Object.entries(details)) {
    const ticked = (kind: string) => include.includes(`${askId}:${kind}`)
    const { askText, spoken, trace, frontmostByTurn, preActivation, routeReason, context, screenshot } =
      detail
    // Spreading false adds nothing, so an unticked part leaves no key. Ticking the trace brings
    // the context along, and the context can also be selected by itself.
    const parts: KeptDetail = {
      ...(ticked('ask-text') && { askText }),
      ...(ticked('spoken') && { spoken }),
      ...(ticked('trace') && { trace, frontmostByTurn, preActivation, routeReason, context }),
      ...(ticked('context') && { context }),
      ...(ticked('screenshot') && { screenshot }),
    }
    const present = Object.entries(parts).filter(([, value]) => isPresent(value))
    // An ask whose ticked parts are all empty gets no entry. This matters because assembleReport
    // derives the tier from the number of entries.
    if (present.length > 0) kept[askId] = withoutSecrets(Object.fromEntries(present))
  }
  return kept
}

export type ReportEvent = DiagEvent & { detail?: KeptDetail }

/** Attaches each ask's details to its end event. */
export function attachDetails(events: readonly DiagEvent[], details: KeptDetails): ReportEvent[] {
  // The map is keyed by the event object itself, so askEnds has to return the very objects in
  // events, not copies. An ask with several ends gets its details on one of them.
  const ends = new Map(Array.from(askEnds(events), ([id, end]) => [end, details[id]] as const))
  return events.map((event) => {
    const detail = ends.get(event)
    // Copies the event, so the bundle's own events stay without details.
    return detail ? { ...event, detail } : event
  })
}
