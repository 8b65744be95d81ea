/*
 * Converts the outcome of a memory command or an evidence lookup into one reply shape, as plain
 * data without side effects. Command replies go through `replyOf`, which shows the same memories
 * both as timeline entries and as chips. Evidence replies build their own timeline and leave the
 * chips empty. Titles and labels come from lookup tables, and optional flags are left out rather
 * than set to false.
 */
import type { AnswerTimelineEntry, ContextChip } from '../../../shared/island/records.ts'
import type { EvidenceKind, MemoryEvidenceResult } from '../../../shared/memory/evidence.ts'
import { isStatement, type MemoryItem } from '../../../shared/memory/item.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import type { About } from '../../shared/conversation/transcript.ts'
import type { CommandResult } from './commands/memory-commands.ts'

export interface PersonalMemoryReply {
  title: string
  text: string
  timeline: AnswerTimelineEntry[]
  chips: ContextChip[]
  followUps?: string[]
  /** Whether a memory command took effect. */
  ok?: boolean
  /**
   * `commandReply` sets it only for a saved or corrected note, taken from the first memory of the
   * result.
   */
  about?: About
  /** Notes were forgotten, so earlier asks must not repeat them either. */
  forgot?: true
  noEvidence?: true
  routeReason?: string
  /** An ask that lets the agent answer from `handoffUrl`, because the history could not be read. */
  handoffAsk?: string
  /**
   * `evidenceReply` sets it together with `handoffAsk`, so neither appears without the other.
   */
  handoffUrl?: string
}

/**
 * An item that is not a statement gets an empty `text`, while `detail` still holds its full
 * wording.
 */
export const memoryChip = (item: MemoryItem): ContextChip => ({
  id: item.id,
  kind: 'memory',
  text: isStatement(item) ? oneLine(item.text) : '',
  detail: item.text,
  source: item.sourceLabel || item.source,
  occurredAt: item.createdAt,
  project: item.entities.project,
})

/**
 * A correction is recognised only by the word "corrected" in the source label, so changing that
 * label's wording changes the entry's kind and status.
 */
const timelineEntry = ({ id, text, createdAt, entities, sourceLabel }: MemoryItem): AnswerTimelineEntry => ({
  id,
  ...(sourceLabel?.includes('corrected') ? { kind: 'correction', status: 'Updated' } : { kind: 'memory' }),
  title: text,
  timestamp: createdAt,
  project: entities.project,
  source: sourceLabel || 'Saved memory',
})

export const replyOf = (
  title: string,
  text: string,
  memories: readonly MemoryItem[] = [],
): PersonalMemoryReply => ({
  title,
  text,
  timeline: memories.map(timelineEntry),
  chips: memories.map(memoryChip),
})

/**
 * A status without an entry here counts as not done: the reply is titled "Memory" and `ok` is
 * false. An entry without `line` keeps the command's own text.
 */
const DONE: Partial<Record<CommandResult['status'], { title: string; line?: string }>> = {
  corrected: {
    title: 'Memory updated',
    line: 'Updated in memory. The previous value is retained as history.',
  },
  saved: { title: 'Saved in memory', line: 'Saved in memory.' },
  forgotten: { title: 'Memory forgotten' },
  answered: { title: 'What Jarn has learned' },
}

export function commandReply({ status, text, notice, memories }: CommandResult): PersonalMemoryReply {
  const done = DONE[status]
  // For other statuses the empty array leaves `saved` undefined, and spreading that below adds no
  // `about`.
  const [saved] = status === 'saved' || status === 'corrected' ? memories : []
  return {
    ...replyOf(done?.title ?? 'Memory', [done?.line ?? text, notice].filter(Boolean).join(' '), memories),
    ok: done !== undefined,
    ...(saved && { about: { kind: 'note', id: saved.id, isNew: true } }),
    ...(status === 'forgotten' && { forgot: true }),
    ...(status === 'confirm' && { followUps: ['Yes', 'No'] }),
  }
}

/**
 * The full `Record` makes the type check fail when a new evidence kind has no title. `entry` is
 * only the default for items without a kind of their own.
 */
const EVIDENCE: Record<EvidenceKind, { title: string; entry: AnswerTimelineEntry['kind'] }> = {
  audit: { title: 'Audit history', entry: 'audit' },
  'pull-request': { title: 'Pull requests', entry: 'pull-request' },
  greptile: { title: 'Greptile activity', entry: 'pull-request' },
  'git-history': { title: 'Project timeline', entry: 'commit' },
}
const SOURCES = { git: 'Local Git', github: 'GitHub', 'background-task': 'Jarn task history' }
const PULL_LIST_RE = /^https:\/\/(github\.com\/[\w.-]+\/[\w.-]+\/pulls)$/

const paragraphs = (...texts: (string | undefined)[]) => texts.filter(Boolean).join('\n\n')

/**
 * An "ok" result without evidence still counts as found when it has an answer; any other status
 * sets `noEvidence`. The handoff depends only on the fallback address, whatever the status.
 * Limitations appear in the text and again in the detail of the first timeline entry.
 */
export function evidenceReply(result: MemoryEvidenceResult, ask: string): PersonalMemoryReply {
  const { status, kind, answer, evidence, limitations, fallbackUrl } = result
  const page = PULL_LIST_RE.exec(fallbackUrl ?? '')?.[1]
  return {
    title: EVIDENCE[kind].title,
    text: paragraphs(answer, ...limitations),
    chips: [],
    timeline: evidence.map((item, at) => ({
      id: item.id,
      kind: item.kind ?? EVIDENCE[kind].entry,
      title: item.label,
      detail: paragraphs(item.detail, at === 0 ? limitations.join('\n') : ''),
      timestamp: item.eventAt ?? item.observedAt,
      project: item.project ?? result.project?.name,
      revision: item.revision,
      status: item.status,
      url: item.url,
      source: SOURCES[item.source],
    })),
    routeReason: `memory-${kind}`,
    ...((status !== 'ok' || (evidence.length === 0 && !answer)) && { noEvidence: true }),
    ...(page && {
      handoffAsk: `Open ${page} and answer from that page: ${oneLine(ask, 300)}`,
      handoffUrl: fallbackUrl,
    }),
  }
}
