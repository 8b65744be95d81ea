import type { ServiceRow } from '../../../../shared/loop/situation.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import type { ServiceCall, ServiceCallResult } from './service-tool.ts'
import type { TimerTools } from './timers.ts'

const AUDIO_WORD = phrase`\b(?:audio|sounds?|hear|listen|beat|music|synth|song|track|melody|drums?|tempo|bpm|volume|
  video|play(?:ing|back)?)\b`
const TIMER_WORD = phrase`\b(?:timers?|countdowns?|alarms?)\b`
const INPUTS = {
  web_search: '{query*: string}',
  listen_audio: '{seconds: number, focus: string}',
  timer_set: '{hours: number, minutes: number, seconds: number, label: string}',
  timers_left: '{}',
  timer_cancel: '{label: string, all: boolean}',
}

type BuiltIn = (input: JsonObject, signal: AbortSignal) => Promise<string>

interface BuiltInsDeps {
  webSearch: BuiltIn
  /** Only where the system's sound can be recorded. */
  listenAudio?: BuiltIn
  timers: TimerTools
  /** Runs every other tool. */
  callConnected(call: ServiceCall): Promise<ServiceCallResult>
}

/** The service tools that need no connection. */
export function createBuiltIns({ webSearch, listenAudio, timers, callConnected }: BuiltInsDeps) {
  const tools = new Map<string, BuiltIn | undefined>([
    ...Object.entries(timers),
    ['web_search', webSearch],
    ['listen_audio', listenAudio],
  ])
  return {
    async call(call: ServiceCall): Promise<ServiceCallResult> {
      const run = tools.get(call.name) ?? tools.get(call.actionFallback ?? '')
      return run ? { text: await run(call.input, call.signal) } : callConnected(call)
    },

    /** How the Situation lists them. */
    row: (said: string): ServiceRow => ({
      id: 'built_in',
      name: 'Built in',
      write: false,
      hot: [
        'web_search',
        ...(listenAudio && AUDIO_WORD.test(said) ? ['listen_audio'] : []),
        ...(TIMER_WORD.test(said) ? Object.keys(timers) : []),
      ],
      inputs: INPUTS,
    }),
  }
}
