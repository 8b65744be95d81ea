import { DURATION } from '../../../../shared/asks/times/duration.ts'
import type { ServiceRow } from '../../../../shared/loop/situation.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import type { ReminderTools } from './reminders.ts'
import type { ServiceCall, ServiceCallResult } from './service-tool.ts'
import type { SoundTools } from './sound.ts'
import type { TimerTools } from './timers.ts'

const AUDIO_WORD = phrase`\b(?:audio|sounds?|hear|listen|beat|music|synth|song|track|melody|drums?|tempo|bpm|volume|
  video|play(?:ing|back)?)\b`
/** "Pasta 11 min, eggs 7" sets timers without the word. */
const TIMER_WORD = phrase`\b(?:timers?|countdowns?|alarms?|${DURATION}|wecker|minuteur|temporizador|
  \d+ ?(?:sekunden?|minuten?|stunden?|secondes?|heures?|(?:segund|minut)os?|horas?|(?:second|minut)[oi]|or[ae]))\b`
const REMINDER_WORD = phrase`\b(?:remind(?:er)?s?|(?:don't|do not) (?:let me )?forget|remember to|wake me|erinner\w*|weck|
  vergiss|vergessen|rappel\w*|oubli|recu[ée]rda\w*|recordatorio|olvid|ricorda\w*|promemoria|lembr\w*)`
const SOUND_WORD = phrase`\b(?:volume|sounds?|music|songs?|tracks?|loud(?:er)?|quiet(?:er)?|(?:un)?mute|skip|pause|resume|
  play(?:ing)?|(?:turn|crank) (?:\S+ ){0,3}(?:up|down)|lauter|leiser|lautst\w*|stumm|(?:den|der) ton|musik|lied|le son|
  musique|chanson|sonido|m[úu]sica|volumen|canci[óo]n|canzone)\b`
const INPUTS = {
  web_search: '{query*: string}',
  listen_audio: '{seconds: number, focus: string}',
  timer_set: '{hours: number, minutes: number, seconds: number, label: string}',
  timer_extend: '{label: string, hours: number, minutes: number, seconds: number}',
  timers_left: '{}',
  timer_cancel: '{label: string, all: boolean}',
  reminder_set: '{text*: string, at*: local time such as 2027-03-05T13:30}',
  volume_set: '{to: percent, by: percent, such as -15}',
  music_control: '{action*: next|previous|pause|play}',
}

type BuiltIn = (input: JsonObject, signal: AbortSignal) => Promise<string>

interface BuiltInsDeps {
  webSearch: BuiltIn
  /** Only where the system's sound can be recorded. */
  listenAudio?: BuiltIn
  timers: TimerTools
  reminders: ReminderTools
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
  reminders,
  hasRunningTimer,
  sound,
  callConnected,
}: BuiltInsDeps) {
  /** These read what is there after the change. */
  const changes = { ...timers, ...reminders, ...sound }
  const tools = new Map<string, BuiltIn | undefined>([
    ...Object.entries(changes),
    ['web_search', webSearch],
    ['listen_audio', listenAudio],
  ])
  return {
    async call(call: ServiceCall): Promise<ServiceCallResult> {
      const name = tools.has(call.name) ? call.name : (call.actionFallback ?? '')
      const text = await tools.get(name)?.(call.input, call.signal)
      if (text === undefined) return callConnected(call)
      return name in changes ? { text, readback: 'confirmed' } : { text }
    },

    /** How the Situation lists them. */
    row(said: string): ServiceRow {
      const hot = [
        'web_search',
        ...(listenAudio && AUDIO_WORD.test(said) ? ['listen_audio'] : []),
        ...(SOUND_WORD.test(said) ? Object.keys(sound) : []),
        ...(REMINDER_WORD.test(said) ? Object.keys(reminders) : []),
        ...(TIMER_WORD.test(said) || hasRunningTimer() ? Object.keys(timers) : []),
      ]
      const inputs = Object.fromEntries(Object.entries(INPUTS).filter(([name]) => hot.includes(name)))
      return { id: 'built_in', name: 'Built in', write: false, hot, inputs }
    },
  }
}
