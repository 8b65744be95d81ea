/*
 * Gathers the tools that need no connected service and offers them in three ways: run one by name,
 * list those that suit an ask, or describe those that fit a query. Word patterns decide which
 * groups are relevant, and the same choice serves the listing and the search. A call that no tool
 * here answers is handed to callConnected.
 */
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
/**
 * There is no word boundary at the end, so a stem is enough: "oubli" also matches "oublie". "weck"
 * likewise matches "wecker", which is a timer word too, so that ask gets both groups.
 */
const REMINDER_WORD = phrase`\b(?:remind(?:er)?s?|(?:don't|do not) (?:let me )?forget|remember to|wake me|erinner\w*|weck|
  vergiss|vergessen|rappel\w*|oubli|recu[ée]rda\w*|recordatorio|olvid|ricorda\w*|promemoria|lembr\w*)`
/**
 * Up to three words may stand between the verb and up or down, as in "turn it down".
 */
const SOUND_WORD = phrase`\b(?:volume|sounds?|music|songs?|tracks?|loud(?:er)?|quiet(?:er)?|(?:un)?mute|skip|pause|resume|
  play(?:ing)?|(?:turn|crank) (?:\S+ ){0,3}(?:up|down)|lauter|leiser|lautst\w*|stumm|(?:den|der) ton|musik|lied|le son|
  musique|chanson|sonido|m[úu]sica|volumen|canci[óo]n|canzone)\b`
const WORKSPACE_WORD = phrase`\b(?:work ?spaces?|set-?ups?|layouts?|arrangements?|(?:open|these|my|all) (?:apps|windows))\b`
/**
 * Used only by search. The row for an ask lists web_search whatever was said.
 */
const SEARCH_WORD = /\b(?:search|web|look ?up|news|price|fact|who|what|latest)\b/i

/** The kinds of built-in tools that an ask may be about. */
export const toolKindsIn = (said: string) => ({
  sound: SOUND_WORD.test(said),
  reminders: REMINDER_WORD.test(said),
  workspaces: WORKSPACE_WORD.test(said),
  timers: TIMER_WORD.test(said),
})

/** What the planner is told of each tool: its input, and what it does. */
const TOOLS = {
  web_search: ['{query*: string}', 'searches the web for public facts, news and prices; opens no browser'],
  listen_audio: [
    '{seconds: number, focus: string}',
    'listens to what this computer plays for 1 to 10 s: tempo, instruments, mix, silence',
  ],
  timer_set: ['{hours: number, minutes: number, seconds: number, label: string}', 'starts a timer'],
  timer_extend: [
    '{label: string, hours: number, minutes: number, seconds: number}',
    'prolongs a running timer',
  ],
  timers_left: ['{}', 'tells what runs, and how long'],
  timer_cancel: ['{label: string, all: boolean}', 'ends timers'],
  reminder_set: [
    '{text*: string, at*: local time such as 2027-03-05T13:30}',
    'reminds the user at a certain time',
  ],
  volume_set: ['{to: percent, by: percent, such as -15}', 'sets the volume of this computer'],
  workspace: [
    '{do*: open|save|list, name: string}',
    "opens or saves the user's apps and windows as a workspace of theirs, or lists those that `saved` names",
  ],
  music_control: ['{action*: next|previous|pause|play}', 'controls the music in Spotify and Music'],
} as const satisfies Record<string, readonly [input: string, about: string]>

/**
 * Narrows a name to one with a description, so that a supplied tool missing from TOOLS is skipped
 * and not looked up.
 */
const isListed = (name: string): name is keyof typeof TOOLS => name in TOOLS

type BuiltIn = (input: JsonObject, signal: AbortSignal, call: Pick<ServiceCall, 'askId'>) => Promise<string>

interface BuiltInsDeps {
  webSearch: BuiltIn
  /** Only where the system's sound can be recorded. */
  listenAudio?: BuiltIn
  timers: TimerTools
  reminders: ReminderTools
  /**
   * Asked anew for each row, so a timer that has since started or ended is taken into account.
   */
  hasRunningTimer(): boolean
  sound: Partial<SoundTools>
  /** Only where workspaces can be saved. */
  workspaces?: { workspace?: BuiltIn }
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
  workspaces = {},
  callConnected,
}: BuiltInsDeps) {
  /** These read what is there after the change. */
  const changes = { ...timers, ...reminders, ...sound }
  // A tool that was not supplied can still have a key here with the value undefined. Its name then
  // counts as known, but there is nothing to run, and the call goes on to callConnected. On equal
  // names the later entry wins.
  const tools = new Map<string, BuiltIn | undefined>([
    ...Object.entries(changes),
    ['web_search', webSearch],
    ['listen_audio', listenAudio],
    ...Object.entries(workspaces),
  ])
  // Names come from the supplied objects, so a group is listed with just the tools it really has.
  // A running timer brings in the timer tools even without a timer word, so that a follow-up such
  // as "five more please" can reach them.
  function hotFor(said: string, hasTimer: boolean): string[] {
    const kinds = toolKindsIn(said)
    return [
      ...(listenAudio && AUDIO_WORD.test(said) ? ['listen_audio'] : []),
      ...(kinds.sound ? Object.keys(sound) : []),
      ...(kinds.reminders ? Object.keys(reminders) : []),
      ...(kinds.workspaces ? Object.keys(workspaces) : []),
      ...(kinds.timers || hasTimer ? Object.keys(timers) : []),
    ]
  }
  return {
    async call(call: ServiceCall): Promise<ServiceCallResult> {
      // The call's own name goes first, and actionFallback is tried only when that name is
      // unknown. The empty string stands for no fallback.
      const name = tools.has(call.name) ? call.name : (call.actionFallback ?? '')
      const text = await tools.get(name)?.(call.input, call.signal, call)
      // Only undefined means that nothing ran, so a tool may return an empty text. The call is
      // passed on unchanged, with its original name. A tool that rejects is not retried there: its
      // error goes to the caller.
      if (text === undefined) return callConnected(call)
      // Timer, reminder and sound results already report the state after the change, so they count
      // as confirmed. Web search, listening and workspaces return their text alone.
      return name in changes ? { text, readback: 'confirmed' } : { text }
    },

    /** How the Situation lists them. */
    row(said: string): ServiceRow {
      const hot = ['web_search', ...hotFor(said, hasRunningTimer())]
      // hot keeps every name, while inputs covers those that TOOLS describes. For "wake me at 7"
      // both hold web_search and reminder_set.
      const inputs = Object.fromEntries(hot.filter(isListed).map((name) => [name, TOOLS[name][0]]))
      return { id: 'built_in', name: 'Built in', write: false, hot, inputs }
    },

    /** Describes the tools that fit a query. */
    search: (query: string): string[] =>
      [...(SEARCH_WORD.test(query) ? ['web_search'] : []), ...hotFor(query, false)]
        .filter(isListed)
        .map((name) => `${name} (built in): ${TOOLS[name][1]}\n  input: ${TOOLS[name][0]}`),
  }
}
