import { DURATION } from '../../../../shared/asks/times/duration.ts'
import type { ServiceRow } from '../../../../shared/loop/situation.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import type { ServiceCall, ServiceCallResult } from './service-tool.ts'
import type { SoundTools } from './sound.ts'
import type { TimerTools } from './timers.ts'

const AUDIO_WORD = phrase`\b(?:audio|sounds?|hear|listen|beat|music|synth|song|track|melody|drums?|tempo|bpm|volume|
  video|play(?:ing|back)?)\b`
/** "Pasta 11 min, eggs 7" sets timers without the word. */
const TIMER_WORD = phrase`\b(?:timers?|countdowns?|alarms?|${DURATION})\b`
const SOUND_WORD = phrase`\b(?:volume|sounds?|music|songs?|tracks?|loud(?:er)?|quiet(?:er)?|(?:un)?mute|skip|pause|resume|
  play(?:ing)?|turn (?:\S+ ){0,3}(?:up|down))\b`
const INPUTS = {
  web_search: '{query*: string}',
  listen_audio: '{seconds: number, focus: string}',
  timer_set: '{hours: number, minutes: number, seconds: number, label: string}',
  timer_extend: '{label: string, hours: number, minutes: number, seconds: number}',
  timers_left: '{}',
  timer_cancel: '{label: string, all: boolean}',
  volume_set: '{to: percent, by: percent, such as -15}',
  music_control: '{action*: next|previous|pause|play}',
}

type BuiltIn = (input: JsonObject, signal: AbortSignal) => Promise<string>

interface BuiltInsDeps {
  webSearch: BuiltIn
  /** Only where the system's sound can be recorded. */
  listenAudio?: BuiltIn
  timers: TimerTools
  hasRunningTimer(): boolean
  sound: Partial<SoundTools>
  /** Runs every other tool. */
  callConnected(call: ServiceCall): Promise<ServiceCallResult>
}

/** The service tools that need no connection. */
export function createBuiltIns({
  webSearch,
  listenAudio,
  timers,
  hasRunningTimer,
  sound,
  callConnected,
}: BuiltInsDeps) {
  const tools = new Map<string, BuiltIn | undefined>([
    ...Object.entries({ ...timers, ...sound }),
    ['web_search', webSearch],
    ['listen_audio', listenAudio],
  ])
  return {
    async call(call: ServiceCall): Promise<ServiceCallResult> {
      const name = tools.has(call.name) ? call.name : (call.actionFallback ?? '')
      const text = await tools.get(name)?.(call.input, call.signal)
      if (text === undefined) return callConnected(call)
      // These tools read what is there after the change.
      return name in timers || name in sound ? { text, readback: 'confirmed' } : { text }
    },

    /** How the Situation lists them. */
    row(said: string): ServiceRow {
      const hot = [
        'web_search',
        ...(listenAudio && AUDIO_WORD.test(said) ? ['listen_audio'] : []),
        ...(SOUND_WORD.test(said) ? Object.keys(sound) : []),
        ...(TIMER_WORD.test(said) || hasRunningTimer() ? Object.keys(timers) : []),
      ]
      const inputs = Object.fromEntries(Object.entries(INPUTS).filter(([name]) => hot.includes(name)))
      return { id: 'built_in', name: 'Built in', write: false, hot, inputs }
    },
  }
}
