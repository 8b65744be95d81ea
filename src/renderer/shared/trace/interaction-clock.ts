import { emitDiag } from '../../../shared/diag/diag.ts'
import {
  INTERACTION_METRICS,
  INTERACTION_STAGES,
  type InteractionMetric,
  type InteractionStage,
} from '../../../shared/diag/interaction-metrics.ts'
import { textOr } from '../../../shared/util/json.ts'

/** After a pause this long, an exchange counts as a cold start. */
const INTERACTION_COLD_GAP_MS = 5 * 60_000
const INTERACTION_MAX_MS = 15 * 60_000
/** How long a finished capture may take to become an ask. */
const INTERACTION_ASK_WAIT_MS = 20_000
/** The answer's voice may begin a little after the ask has ended. */
const CLOSE_SETTLE_MS = 1500
const CAP_OUTCOME = 24

const INTERACTION_KINDS = ['mic', 'typed', 'live', 'click']
const SOURCE_KIND: Readonly<Record<string, string>> = {
  voice: 'mic',
  typed: 'typed',
  'realtime-tool': 'live',
  notch: 'click',
  chip: 'click',
  example: 'click',
}
/** Asks that a capture led to. */
const CAPTURE_SOURCES: ReadonlySet<unknown> = new Set(['voice', 'realtime-tool'])
const CAPTURE_END_STAGES: ReadonlySet<InteractionStage> = new Set(['captureStop', 'asrCommit', 'asrFinal'])

type ByteKind = 'image' | 'request' | 'ipc' | 'audio'
type TokenKind = 'input' | 'output' | 'cacheRead' | 'cacheWrite'
type Timer = ReturnType<typeof setTimeout>

interface Interaction {
  ia: string
  kind: string
  t0: number
  cold: boolean
  gapMs?: number
  askId?: string
  /** Offsets from `t0`. */
  stages: Map<InteractionStage, number>
  fallbacks: Set<string>
  bytes: Record<ByteKind, number>
  tokens: Record<TokenKind, number>
  turns: number
  samples: number
  askEnded: boolean
  speaking: boolean
  outcome?: string
  closeTimer?: Timer
  maxTimer?: Timer
}

const knownKind = (kind: string) => (INTERACTION_KINDS.includes(kind) ? kind : 'other')

/** Times one exchange as the user experiences it, from the key press to the end of the answer. */
export function createInteractionClock() {
  let open: Interaction | undefined
  let lastEndedAt: number | undefined
  let openAskId: string | undefined

  /** Opens an interaction and returns its id. */
  function interactionBegin(kind: string, at = Date.now()): string {
    if (open) {
      open.fallbacks.add('superseded')
      finish(open, 'superseded')
    }
    const gapMs = lastEndedAt === undefined ? undefined : Math.max(0, at - lastEndedAt)
    const interaction: Interaction = {
      ia: crypto.randomUUID().replace('-', '').slice(0, 9),
      kind: knownKind(kind),
      t0: at,
      cold: gapMs === undefined || gapMs > INTERACTION_COLD_GAP_MS,
      gapMs,
      stages: new Map([['press', 0]]),
      fallbacks: new Set(),
      bytes: { image: 0, request: 0, ipc: 0, audio: 0 },
      tokens: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
      turns: 0,
      samples: 0,
      askEnded: false,
      speaking: false,
    }
    interaction.maxTimer = setTimeout(() => finish(interaction, 'timeout'), INTERACTION_MAX_MS)
    open = interaction
    return interaction.ia
  }

  function finish(interaction: Interaction, outcome: string, endOffsetMs?: number): void {
    if (interaction !== open) return
    clearTimeout(interaction.closeTimer)
    clearTimeout(interaction.maxTimer)
    open = undefined
    lastEndedAt = Date.now()
    const { stages, bytes, tokens } = interaction
    const counted = (count: number) => (count > 0 ? count : undefined)
    emitDiag('ia.end', {
      ia: interaction.ia,
      id: interaction.askId,
      kind: interaction.kind,
      cold: interaction.cold,
      gapMs: interaction.gapMs,
      outcome: interaction.outcome ?? outcome,
      totalMs: endOffsetMs ?? lastEndedAt - interaction.t0,
      turns: interaction.turns,
      samples: interaction.samples,
      fallbacks: [...interaction.fallbacks],
      ...Object.fromEntries(INTERACTION_STAGES.map((stage) => [`${stage}Ms`, stages.get(stage)])),
      imageBytes: counted(bytes.image),
      requestBytes: counted(bytes.request),
      ipcBytes: counted(bytes.ipc),
      audioBytes: counted(bytes.audio),
      ...((tokens.input > 0 || tokens.output > 0) && {
        tokensIn: tokens.input,
        tokensOut: tokens.output,
        cacheRead: tokens.cacheRead,
        cacheWrite: tokens.cacheWrite,
      }),
    })
  }

  function armClose(interaction: Interaction, ms: number, close: () => void): void {
    clearTimeout(interaction.closeTimer)
    interaction.closeTimer = setTimeout(() => {
      interaction.closeTimer = undefined
      // The end of the output schedules the close again.
      if (!interaction.speaking) close()
    }, ms)
  }

  /** Closes the exchange unless the answer is still being spoken. It ends at its last stage. */
  function closeSoon(interaction: Interaction): void {
    armClose(interaction, CLOSE_SETTLE_MS, () => {
      const { askEnd = 0, outputEnd = 0 } = Object.fromEntries(interaction.stages)
      finish(interaction, interaction.askId === undefined ? 'answered' : 'done', Math.max(askEnd, outputEnd))
    })
  }

  /** Marks a stage of the open interaction. Returns false when there is none or the stage is already marked. */
  function interactionMark(stage: InteractionStage, at = Date.now()): boolean {
    if (!open || !INTERACTION_STAGES.includes(stage)) return false
    const interaction = open
    if (stage === 'firstAudible') {
      interaction.speaking = true
      if (interaction.askEnded) closeSoon(interaction)
    }
    if (stage === 'outputEnd') interaction.speaking = false
    if (stage !== 'outputEnd' && interaction.stages.has(stage)) return false
    interaction.stages.set(stage, Math.max(0, at - interaction.t0))

    const { askId, askEnded, closeTimer } = interaction
    if (stage === 'outputEnd' && (askEnded || askId === undefined)) closeSoon(interaction)
    if (CAPTURE_END_STAGES.has(stage) && askId === undefined && !askEnded && closeTimer === undefined) {
      armClose(interaction, INTERACTION_ASK_WAIT_MS, () => {
        if (interaction.askId === undefined) finish(interaction, 'no-ask')
      })
    }
    return true
  }

  /** Writes a single measurement; `n` is a count or size. */
  function interactionSample(
    metric: InteractionMetric,
    ms: number,
    { n, ok }: { n?: number; ok?: boolean } = {},
  ): boolean {
    if (!INTERACTION_METRICS.includes(metric) || !Number.isFinite(ms)) return false
    if (open) open.samples += 1
    emitDiag('ia.sample', {
      ia: open?.ia,
      id: open?.askId ?? openAskId,
      m: metric,
      ms: Math.max(0, Math.round(ms)),
      n: Number.isFinite(n) ? n : undefined,
      ok: typeof ok === 'boolean' ? ok : undefined,
      cold: open?.cold,
    })
    return true
  }

  function joinAsk(id: string | undefined, source: unknown): void {
    openAskId = id
    if (open && open.askId === undefined && !CAPTURE_SOURCES.has(source)) finish(open, 'no-ask')
    if (!open || open.askId !== undefined) interactionBegin(SOURCE_KIND[String(source)] ?? 'other')
    if (!open) return
    open.askId = id
    clearTimeout(open.closeTimer)
    open.closeTimer = undefined
    open.askEnded = false
    open.outcome = undefined
    open.stages.delete('askEnd')
    interactionMark('askStart')
  }

  /** Follows the asks through the diagnostic events that this page emits. */
  function onAskEvent(kind: string, fields: Readonly<Record<string, unknown>>): void {
    const id = textOr(fields.id, undefined)
    if (kind === 'ask.end' && id === openAskId) openAskId = undefined
    if (kind === 'ask.start') {
      joinAsk(id, fields.source)
      return
    }
    if (!open || (id !== undefined && id !== open.askId)) return
    if (kind === 'ask.route') interactionMark('route')
    else if (kind === 'ask.firstAction') interactionMark('firstAction')
    else if (kind === 'note' && fields.kind === 'voice.output.muted') open.fallbacks.add('output-muted')
    else if (kind === 'ask.end') {
      interactionMark('askEnd')
      open.askEnded = true
      open.outcome = textOr(fields.outcome, undefined)?.slice(0, CAP_OUTCOME)
      if (typeof fields.turns === 'number') open.turns = fields.turns
      closeSoon(open)
    }
  }

  return {
    interactionBegin,
    interactionMark,
    interactionSample,
    onAskEvent,
    /** Records that a fallback was used. */
    interactionFallback(name: string): void {
      open?.fallbacks.add(name)
    },
    interactionBytes(kind: ByteKind, n: number): void {
      if (open) open.bytes[kind] += n
    },
    interactionTokens(counts: Partial<Record<TokenKind, number>>): void {
      if (!open) return
      for (const kind of Object.keys(open.tokens) as TokenKind[]) open.tokens[kind] += counts[kind] ?? 0
    },
    interactionEnd(outcome: string): void {
      if (open) finish(open, outcome)
    },
    /** Abandons a capture without a result. An interaction that already has its ask continues. */
    interactionAbandon(reason: string): void {
      if (open && open.askId === undefined) finish(open, reason)
    },
    interactionSetKind(kind: string): void {
      if (open) open.kind = knownKind(kind)
    },
    /** Whether output that started then answers the open interaction. */
    interactionOwnsOutput(startedAt: number): boolean {
      return open !== undefined && startedAt >= open.t0
    },
  }
}

export const {
  interactionBegin,
  interactionMark,
  interactionSample,
  onAskEvent,
  interactionFallback,
  interactionBytes,
  interactionEnd,
  interactionAbandon,
  interactionSetKind,
  interactionOwnsOutput,
} = createInteractionClock()
