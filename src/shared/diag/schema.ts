import { INTERACTION_STAGES } from './interaction-metrics.ts'
import { LEDGER_NUMBER_FIELDS, LEDGER_WORD_FIELDS } from './time-ledger.ts'

/** "enums" is a list of words that is left out when empty; "enums0" is written even then. */
export type DiagFieldKind = 'num' | 'bool' | 'enum' | 'enums' | 'enums0'

const each = <const Name extends string, const Kind extends DiagFieldKind>(
  names: readonly Name[],
  kind: Kind,
) => Object.fromEntries(names.map((name) => [name, kind])) as Record<Name, Kind>

/** What each kind of diagnostic event may carry, in the order in which it is written. */
export const SCHEMA = {
  'app.launch': { version: 'enum', build: 'enum', os: 'enum', displays: 'num', hasNotch: 'bool' },
  'ask.start': { id: 'enum', ask: 'enum', source: 'enum', chars: 'num', shapes: 'enums' },
  'ask.route': { id: 'enum', route: 'enum', reason: 'enum', verdictMs: 'num' },
  'ask.firstAction': { id: 'enum', ms: 'num', speculative: 'bool' },
  'ask.turn': { id: 'enum', n: 'num', edgeMs: 'num', payloadKB: 'num', actions: 'enums' },
  'ask.end': {
    id: 'enum',
    outcome: 'enum',
    turns: 'num',
    wallMs: 'num',
    clicks: 'num',
    shots: 'num',
    flags: 'enums0',
  },
  'ask.outcome': {
    id: 'enum',
    route: 'enum',
    reason_code: 'enum',
    outcome: 'enum',
    give_up_class: 'enum',
    guard_kind: 'enum',
    error_class: 'enum',
    lane: 'enum',
    turns: 'num',
    wall_ms: 'num',
    done_basis: 'enum',
  },
  speech: { id: 'enum', kind: 'enum', chars: 'num', viaRealtime: 'bool' },
  note: { id: 'enum', kind: 'enum', n: 'num' },
  'ia.end': {
    ia: 'enum',
    id: 'enum',
    kind: 'enum',
    cold: 'bool',
    gapMs: 'num',
    outcome: 'enum',
    totalMs: 'num',
    turns: 'num',
    samples: 'num',
    fallbacks: 'enums0',
    ...each(
      INTERACTION_STAGES.map((stage) => `${stage}Ms` as const),
      'num',
    ),
    ...each(['imageBytes', 'requestBytes', 'ipcBytes', 'audioBytes'], 'num'),
    ...each(['tokensIn', 'tokensOut', 'cacheRead', 'cacheWrite'], 'num'),
  },
  'ia.sample': { ia: 'enum', id: 'enum', m: 'enum', ms: 'num', n: 'num', ok: 'bool', cold: 'bool' },
  'run.ledger': { id: 'enum', ...each(LEDGER_WORD_FIELDS, 'enum'), ...each(LEDGER_NUMBER_FIELDS, 'num') },
} as const satisfies Record<string, Record<string, DiagFieldKind>>

export type DiagKind = keyof typeof SCHEMA
export type DiagFields<Kind extends DiagKind> = {
  [Field in keyof (typeof SCHEMA)[Kind]]?: unknown
} & {
  /** The ask's own words: the log gets a hash of them. */
  _t?: string
}
