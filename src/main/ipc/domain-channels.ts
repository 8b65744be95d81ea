import type { MessageEndpoint, MessageHandler, MessageListener } from '../../platform/messages.ts'
import type { DomainChannel, DomainEnvelope, DomainOps, OpName } from '../../shared/ipc/ipc.ts'
import {
  forCallers,
  forSenders,
  type ListenerRule,
  type OpHandler,
  type OpListener,
  type OpRule,
  type SchemasOf,
  withArguments,
} from './op-rule.ts'

interface Op {
  /** Checks the arguments. */
  handler: MessageHandler
  /** Also checks the caller. */
  forPages: MessageHandler
}

interface InvokeChannel {
  ops: Map<string, Op>
  dispatch: MessageHandler
  /** The endpoint's `handle` at the time when the dispatcher was bound. */
  boundThrough?: MessageEndpoint['handle']
}

interface Registry {
  invokes: Map<string, InvokeChannel>
  sends: Map<string, Map<string, MessageListener>>
}

const registries = new WeakMap<MessageEndpoint, Registry>()

function registryOf(endpoint: MessageEndpoint): Registry {
  let registry = registries.get(endpoint)
  if (!registry) {
    registry = { invokes: new Map(), sends: new Map() }
    registries.set(endpoint, registry)
  }
  return registry
}

function readEnvelope(value: unknown): DomainEnvelope | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const { op, args } = value as Partial<DomainEnvelope>
  return typeof op === 'string' && Array.isArray(args) ? { op, args } : undefined
}

function createInvokeChannel(channel: string): InvokeChannel {
  const ops = new Map<string, Op>()
  return {
    ops,
    dispatch(event, request) {
      const envelope = readEnvelope(request)
      if (!envelope) throw new Error(`Invalid IPC domain request on ${channel}`)
      const op = ops.get(envelope.op)
      if (!op) throw new Error(`Unknown IPC op ${envelope.op} on ${channel}`)
      return op.forPages(event, ...envelope.args)
    },
  }
}

function bind(endpoint: MessageEndpoint, channel: string, entry: InvokeChannel): void {
  if (entry.boundThrough === endpoint.handle) return
  if (entry.boundThrough) {
    try {
      endpoint.removeHandler(channel)
    } catch {
      // The new binding replaces whatever is left of the old one.
    }
  }
  entry.boundThrough = endpoint.handle
  endpoint.handle(channel, entry.dispatch)
}

/**
 * Registers the handler for the `invokeOp` of the pages that the rule names. A second registration of the op
 * replaces the first.
 */
export function registerDomainOp<
  Channel extends DomainChannel,
  Op extends OpName<Channel>,
  Schemas extends SchemasOf<DomainOps<Channel>[Op]> | undefined = undefined,
>(
  endpoint: MessageEndpoint,
  channel: Channel,
  op: Op,
  rule: OpRule<DomainOps<Channel>[Op], Schemas>,
  handler: NoInfer<OpHandler<DomainOps<Channel>[Op], Schemas>>,
): void {
  const { invokes } = registryOf(endpoint)
  let entry = invokes.get(channel)
  if (!entry) {
    entry = createInvokeChannel(channel)
    invokes.set(channel, entry)
  }
  const answer = handler as MessageHandler
  entry.ops.set(op, { handler: withArguments(op, rule, answer), forPages: forCallers(op, rule, answer) })
  bind(endpoint, channel, entry)
}

/**
 * Registers the listener for the `sendOp` of the pages that the rule names. A second registration of the op
 * replaces the first.
 */
export function registerDomainOn<
  Channel extends DomainChannel,
  Op extends OpName<Channel>,
  Schemas extends SchemasOf<DomainOps<Channel>[Op]> | undefined = undefined,
>(
  endpoint: MessageEndpoint,
  channel: Channel,
  op: Op,
  rule: ListenerRule<DomainOps<Channel>[Op], Schemas>,
  listener: NoInfer<OpListener<Schemas>>,
): void {
  const { sends } = registryOf(endpoint)
  let ops = sends.get(channel)
  if (!ops) {
    const listeners = new Map<string, MessageListener>()
    sends.set(channel, listeners)
    endpoint.on(channel, (event, message) => {
      const envelope = readEnvelope(message)
      if (envelope) listeners.get(envelope.op)?.(event, ...envelope.args)
    })
    ops = listeners
  }
  ops.set(op, forSenders(op, rule, listener as MessageListener))
}

/** Rebinds the bound channels after a wrapper has replaced the endpoint's `handle`. */
export function rebindDomainChannels(endpoint: MessageEndpoint): void {
  for (const [channel, entry] of registries.get(endpoint)?.invokes ?? []) bind(endpoint, channel, entry)
}

/** Returns the registration functions bound to one domain channel. */
export function createDomainIpcShim<Channel extends DomainChannel>(
  endpoint: MessageEndpoint,
  channel: Channel,
) {
  return {
    handle<
      Op extends OpName<Channel>,
      Schemas extends SchemasOf<DomainOps<Channel>[Op]> | undefined = undefined,
    >(
      op: Op,
      rule: OpRule<DomainOps<Channel>[Op], Schemas>,
      handler: NoInfer<OpHandler<DomainOps<Channel>[Op], Schemas>>,
    ): void {
      registerDomainOp(endpoint, channel, op, rule, handler)
    },
    on<Op extends OpName<Channel>, Schemas extends SchemasOf<DomainOps<Channel>[Op]> | undefined = undefined>(
      op: Op,
      rule: ListenerRule<DomainOps<Channel>[Op], Schemas>,
      listener: NoInfer<OpListener<Schemas>>,
    ): void {
      registerDomainOn(endpoint, channel, op, rule, listener)
    },
    removeHandler(op: OpName<Channel>): void {
      registries.get(endpoint)?.invokes.get(channel)?.ops.delete(op)
    },
  }
}

/** The handler of a page's op, for main-process code that acts on a page's behalf. */
export function getDomainOpHandler<Channel extends DomainChannel>(
  endpoint: MessageEndpoint,
  channel: Channel,
  op: OpName<Channel>,
): MessageHandler | undefined {
  return registries.get(endpoint)?.invokes.get(channel)?.ops.get(op)?.handler
}

/** Lists the registered ops as "channel op": those that answer calls, and those that take one-way messages. */
export function listDomainOps(endpoint: MessageEndpoint): { calls: string[]; messages: string[] } {
  const { invokes, sends } = registryOf(endpoint)
  const names = (channel: string, ops: Map<string, unknown>) =>
    [...ops.keys()].map((op) => `${channel} ${op}`)
  return {
    calls: [...invokes].flatMap(([channel, { ops }]) => names(channel, ops)),
    messages: [...sends].flatMap(([channel, ops]) => names(channel, ops)),
  }
}
