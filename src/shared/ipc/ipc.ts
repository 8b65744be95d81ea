// biome-ignore-all lint/suspicious/noEmptyInterface: the areas fill the tables by declaration merging

/** One channel for each domain, shared by all its ops and events. */
export const IPC_DOMAIN = {
  settings: 'jarn:domain:settings',
  workspaces: 'jarn:domain:workspaces',
  setup: 'jarn:domain:setup',
  stage: 'jarn:domain:stage',
  overlay: 'jarn:domain:overlay',
  island: 'jarn:domain:island',
  onboarding: 'jarn:domain:onboarding',
  ptt: 'jarn:domain:ptt',
  voice: 'jarn:domain:voice',
  background: 'jarn:domain:background',
  connectors: 'jarn:domain:connectors',
  loop: 'jarn:domain:loop',
  memory: 'jarn:domain:memory',
  permissions: 'jarn:domain:permissions',
  auth: 'jarn:domain:auth',
} as const

export type DomainChannel = (typeof IPC_DOMAIN)[keyof typeof IPC_DOMAIN]

/** The ask and the open span that the current work belongs to. */
export interface TraceContext {
  askId: string
  spanId: string
}

/** What a page sends on a domain channel. */
export interface DomainEnvelope {
  op: string
  args: unknown[]
  _trace?: TraceContext
}

/** What the main process sends on a domain channel. */
export interface DomainEventPayload {
  ev: string
  /** Absent when the event carries none. */
  args?: unknown[]
}

// Each domain has a table of ops (name to function from arguments to result) and a table of events (name to
// function of the event's arguments). An area adds its entries from a file beside this one:
// `declare module './ipc.ts' { interface IslandOps { … } }`. A name without an entry does not compile.
export interface SettingsOps {}
export interface SettingsEvents {}
export interface WorkspacesOps {}
export interface WorkspacesEvents {}
export interface SetupOps {}
export interface SetupEvents {}
export interface StageOps {}
export interface StageEvents {}
export interface OverlayOps {}
export interface OverlayEvents {}
export interface IslandOps {}
export interface IslandEvents {}
export interface OnboardingOps {}
export interface OnboardingEvents {}
export interface PttOps {}
export interface PttEvents {}
export interface VoiceOps {}
export interface VoiceEvents {}
export interface BackgroundOps {}
export interface BackgroundEvents {}
export interface ConnectorsOps {}
export interface ConnectorsEvents {}
export interface LoopOps {}
export interface LoopEvents {}
export interface MemoryOps {}
export interface MemoryEvents {}
export interface PermissionsOps {}
export interface PermissionsEvents {}
export interface AuthOps {}
export interface AuthEvents {}

/** The channels beside the domain channels that pages invoke; filled like the tables of ops. */
export interface PlainChannels {}

interface DomainTables {
  [IPC_DOMAIN.settings]: { ops: SettingsOps; events: SettingsEvents }
  [IPC_DOMAIN.workspaces]: { ops: WorkspacesOps; events: WorkspacesEvents }
  [IPC_DOMAIN.setup]: { ops: SetupOps; events: SetupEvents }
  [IPC_DOMAIN.stage]: { ops: StageOps; events: StageEvents }
  [IPC_DOMAIN.overlay]: { ops: OverlayOps; events: OverlayEvents }
  [IPC_DOMAIN.island]: { ops: IslandOps; events: IslandEvents }
  [IPC_DOMAIN.onboarding]: { ops: OnboardingOps; events: OnboardingEvents }
  [IPC_DOMAIN.ptt]: { ops: PttOps; events: PttEvents }
  [IPC_DOMAIN.voice]: { ops: VoiceOps; events: VoiceEvents }
  [IPC_DOMAIN.background]: { ops: BackgroundOps; events: BackgroundEvents }
  [IPC_DOMAIN.connectors]: { ops: ConnectorsOps; events: ConnectorsEvents }
  [IPC_DOMAIN.loop]: { ops: LoopOps; events: LoopEvents }
  [IPC_DOMAIN.memory]: { ops: MemoryOps; events: MemoryEvents }
  [IPC_DOMAIN.permissions]: { ops: PermissionsOps; events: PermissionsEvents }
  [IPC_DOMAIN.auth]: { ops: AuthOps; events: AuthEvents }
}

export type DomainOps<Channel extends DomainChannel> = DomainTables[Channel]['ops']
export type DomainEvents<Channel extends DomainChannel> = DomainTables[Channel]['events']
export type OpName<Channel extends DomainChannel> = keyof DomainOps<Channel> & string
export type EventName<Channel extends DomainChannel> = keyof DomainEvents<Channel> & string

/** The parameters and the result of a table's entry. */
export type ArgumentsOf<Entry> = Entry extends (...args: infer Arguments) => unknown ? Arguments : never
export type ResultOf<Entry> = Entry extends (...args: never[]) => infer Result ? Result : never
