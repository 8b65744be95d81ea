/** One channel a domain, whatever the number of its ops and events. */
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

/**
 * What pages invoke, by the name of the op or plain channel, as functions from arguments to result. Each area
 * adds its own from a file beside this one: `declare module './ipc.ts' { interface IpcOps { … } }`. An op
 * without an entry takes and gives `unknown`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: the areas fill it
export interface IpcOps {}

/** The events that the main process pushes, as functions of what they carry; filled like `IpcOps`. */
// biome-ignore lint/suspicious/noEmptyInterface: the areas fill it
export interface IpcEvents {}

type Signature = (...args: never[]) => unknown
type Entry<Table, Name> = Name extends keyof Table ? Extract<Table[Name], Signature> : never

export type OpArguments<Op extends string> = [Entry<IpcOps, Op>] extends [never]
  ? unknown[]
  : Parameters<Entry<IpcOps, Op>>
export type OpResult<Op extends string> = [Entry<IpcOps, Op>] extends [never]
  ? unknown
  : ReturnType<Entry<IpcOps, Op>>
export type EventArguments<Ev extends string> = [Entry<IpcEvents, Ev>] extends [never]
  ? unknown[]
  : Parameters<Entry<IpcEvents, Ev>>
