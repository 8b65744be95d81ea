import { type Mock, vi } from 'vitest'
import type { ClientEvent } from '../../../shared/voice/realtime/client-events.ts'
import type { ServerEvent } from '../../../shared/voice/realtime/server-events.ts'
import { dispatchMessage } from './connection/dispatch.ts'
import type { Line } from './line.ts'
import type { RealtimeCallbacks, RealtimeOptions } from './session.ts'
import { createLineState } from './state/line-state.ts'
import { RecordStore } from './state/record-store.ts'

/** Methods become mocks and properties become writable. */
type Fake<Part> = {
  -readonly [Key in keyof Part]-?: NonNullable<Part[Key]> extends (...args: infer Args) => infer Result
    ? Mock<(...args: Args) => Result>
    : Part[Key]
}

/** Every member that `values` lacks is a mock that returns undefined. */
function fake<Part extends object>(values: Partial<Fake<Part>>): Fake<Part> {
  return new Proxy(values as Record<PropertyKey, unknown>, {
    get(members, name) {
      if (!(name in members) && name !== 'then') members[name] = vi.fn()
      return members[name]
    },
  }) as Fake<Part>
}

export function memoryStorage() {
  const items = new Map<string, string>()
  return {
    items,
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
    removeItem: (key: string) => void items.delete(key),
  }
}

/**
 * A line with its real state and dispatcher, an open channel, and mocks for the parts and the owner's callbacks.
 * The line reads `Date.now()` and the global timers, so `vi.useFakeTimers()` is its clock.
 *
 * To test a part, build it and put it on the line: `const output = use('output', createLineOutput(line, …))`.
 */
export function fakeLine(options: Partial<RealtimeOptions> = {}) {
  const sent: ClientEvent[] = []
  const dataChannel = {
    readyState: 'open' as RTCDataChannelState,
    send: (message: unknown) => void sent.push(JSON.parse(String(message))),
  }
  const callbacks = fake<RealtimeCallbacks>({
    onToolCall: vi.fn(async ({ args }) => `started: ${args.ask}`),
    interceptUserAsk: vi.fn(async () => false),
  })
  const storage = memoryStorage()
  const line = {
    ...createLineState(new RecordStore(storage), { pttMode: true, ...options }, callbacks),
    output: fake<Line['output']>({
      speaking: false,
      audible: false,
      playing: false,
      lineInProgress: '',
      unheardLines: [],
    }),
    input: fake<Line['input']>({
      capturing: false,
      muted: false,
      deviceOpen: true,
      bluetoothOutput: false,
      gateArmed: false,
      audioContext: undefined,
    }),
    asks: fake<Line['asks']>({ taskActive: false, userSpokeSinceLastTask: false }),
    context: fake<Line['context']>({ screenApps: [] }),
    window: fake<Line['window']>({ isOpen: false }),
    closing: fake<Line['closing']>({ closedByUser: false }),
    life: fake<Line['life']>({ closed: false, inDropGrace: false }),
    interrupt: vi.fn<Line['interrupt']>(),
  }
  line.channel.attach(dataChannel)

  return {
    line,
    callbacks,
    dataChannel,
    storage,
    sent,
    sentTypes: () => sent.map(({ type }) => type),
    /** Delivers events of the service. */
    receive(...events: ServerEvent[]): void {
      for (const event of events) dispatchMessage(line, JSON.stringify(event))
    },
    /** Replaces a mock with the real part. */
    use<Name extends keyof Line, Part extends Line[Name]>(name: Name, part: Part): Part {
      Object.assign(line, { [name]: part })
      return part
    },
  }
}
