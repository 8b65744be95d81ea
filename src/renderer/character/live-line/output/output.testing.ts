import { vi } from 'vitest'
import { createListeners } from '../../../../shared/util/listeners.ts'
import type { ResponseCreateEvent } from '../../../../shared/voice/realtime/client-events.ts'
import { fakeLine } from '../line.testing.ts'
import type { OutputServices } from '../parts/output.ts'
import { GreetingCadence } from './greeting-cadence.ts'
import { createLineOutput } from './line-output.ts'

/** A line with its real output, whose service and sound level the test plays. Needs fake timers. */
export function outputOnFakeLine() {
  const fake = fakeLine()
  const page = { askStartedAt: 1, narrating: false, muted: false, level: 0, held: [] as string[] }
  const muteChanges = createListeners<[]>('mute switch')
  const element = { addEventListener() {} } as unknown as HTMLAudioElement
  const services: OutputServices = {
    greetingCadence: new GreetingCadence(),
    outputPreparation: {
      acquire: () => ({ element, preparation: { status: 'miss', reason: 'cold', ageMs: null } }),
      release: vi.fn(),
    },
    lastAskStartedAt: () => page.askStartedAt,
    taskNarrationEnabled: () => page.narrating,
    isMuted: () => page.muted,
    onMuteChange: muteChanges.add,
    handOffHeldLine: (line) => page.held.push(line) > 0,
  }
  fake.line.input.audioContext = {
    state: 'running',
    createAnalyser: () => ({ getFloatTimeDomainData: (samples: Float32Array) => samples.fill(page.level) }),
    createMediaStreamSource: () => ({ connect() {}, disconnect() {} }),
  } as unknown as AudioContext
  const output = fake.use('output', createLineOutput(fake.line, services))
  output.attach({} as MediaStream)

  let responses = 0
  /** Acknowledges the pending request and returns the later steps of that response. */
  function respond() {
    responses += 1
    const ids = { response_id: `response-${responses}`, item_id: `item-${responses}` }
    const response = { id: ids.response_id }
    fake.receive({ type: 'response.created', response })
    const step =
      <Args extends unknown[]>(event: (...args: Args) => Parameters<typeof fake.receive>[0]) =>
      (...args: Args) => {
        fake.receive(event(...args))
        return steps
      }
    const steps: ResponseSteps = {
      start: step(() => ({ type: 'output_audio_buffer.started', ...ids })),
      say: step((delta: string) => ({ type: 'response.output_audio_transcript.delta', ...ids, delta })),
      call: step((name: string) => ({
        type: 'response.function_call_arguments.done',
        ...ids,
        name,
        call_id: 'call',
        arguments: '{}',
      })),
      done: step((status: string = 'completed') => ({
        type: 'response.done',
        response: { ...response, status },
      })),
      stop: step(() => ({ type: 'output_audio_buffer.stopped', ...ids })),
    }
    return steps
  }

  return {
    ...fake,
    page,
    element,
    services,
    output,
    respond,
    /** The input of each requested response; "reply" for the voice model's own. */
    requests: () =>
      fake.sent
        .filter((event): event is ResponseCreateEvent => event.type === 'response.create')
        .map(({ response }) => {
          const part = response?.input?.[0]?.content[0]
          return part && 'text' in part ? part.text.replace(/<\/?read_aloud>/g, '').trim() : 'reply'
        }),
    mute(muted: boolean): void {
      page.muted = muted
      muteChanges.emit()
    },
    hear(level: number, ms: number): void {
      page.level = level
      vi.advanceTimersByTime(ms)
    },
  }
}

interface ResponseSteps {
  start(): ResponseSteps
  say(delta: string): ResponseSteps
  call(name: string): ResponseSteps
  done(status?: string): ResponseSteps
  stop(): ResponseSteps
}
