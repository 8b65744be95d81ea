import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'

const CARDS_MAX = 2
const DESCRIPTION_MAX = 160
const READ_ONLY_NAMES_MAX = 30

const CHANGE_WORD =
  /\b(?:create|make|new|add|save|update|edit|move|set|change|delete|remove|close|assign|post|send|comment)\b/i
const AUDIO_WORD =
  /\b(?:audio|sound|hear|listen|beat|music|synth|song|track|melody|drum|tempo|bpm|volume|video|play|playing|playback)\b/i
const SEARCH_WORD = /\b(?:search|web|look ?up|news|price|fact|who|what|latest)\b/i
const TIMER_WORD = /\b(?:timers?|countdowns?|alarms?)\b/i

const WEB_ROW =
  'web_search (built in): one fast background web search (Exa) for public facts, news, prices, docs; returns dated pages with highlights. Never opens the browser.\n  input: {query: string}'
const AUDIO_ROW =
  'listen_audio (built in): capture 1-10s of live macOS system/browser output audio (synths, beats, music, video) via ScreenCaptureKit + audio analysis (tempo/BPM, mix balance, instruments, silence check).\n  input: {seconds?: number, focus?: string}'
const TIMER_ROW =
  'timer_set (built in): starts a timer of up to 24 hours; timer_extend {label, minutes} prolongs one, timers_left tells what runs, and timer_cancel {label} ends one.\n  input: {hours?: number, minutes?: number, seconds?: number, label?: string}'
const SOUND_ROW =
  'volume_set (built in): sets the computer’s volume, and music_control skips, pauses and resumes music in Spotify and Music.\n  input: {to?: percent, by?: percent} and {action: next | previous | pause | play}'
const LOCAL_ROWS = [
  'files (built in): reads, finds, writes and moves files in the home folder.',
  'run (built in): runs a shell command that only reads.',
  'docs_fetch (built in): returns the text of a public web page.',
]

interface ServiceTool {
  name: string
  service: string
  write: boolean
  description: string
  /** Its input on one line; empty when it takes none. */
  shape: string
}

export interface ToolMatches {
  /** Every tool of the connected services that is offered now. */
  tools: readonly ServiceTool[]
  /** The names of those that match the query. */
  names: readonly string[]
  /** The texts of the matching skill cards, best first. */
  cards: readonly string[]
}

function toolRow({ name, service, write, description, shape }: ServiceTool): string {
  const head = `${name} (${service}${write ? ', write' : ''}): ${cutCharsSafe(description, DESCRIPTION_MAX)}`
  return shape ? `${head}\n  input: ${shape}` : head
}

function readOnlyRows(query: string, { tools, names }: ToolMatches): string[] {
  return [...Map.groupBy(tools, ({ service }) => service)].toReversed().flatMap(([service, own]) => {
    const isMeant =
      query.toLowerCase().includes(service.toLowerCase()) || own.some(({ name }) => names.includes(name))
    if (!isMeant || own.some(({ write }) => write)) return []
    const listed = own.slice(0, READ_ONLY_NAMES_MAX).map(({ name }) => name)
    return `${service} is connected READ-ONLY here: it has no create/update tool, so a change in ${service} is made in its app or website with a computer step (fill the form, then confirm before the final Create/Save). Its tools: ${listed.join(', ')}`
  })
}

/** What the tools search tells the planner. */
export function toolSearchRows(query: string, matches: ToolMatches): string[] {
  const { tools, names, cards } = matches
  return [
    ...(SEARCH_WORD.test(query) ? [WEB_ROW] : []),
    ...(AUDIO_WORD.test(query) ? [AUDIO_ROW, SOUND_ROW] : []),
    ...(TIMER_WORD.test(query) ? [TIMER_ROW] : []),
    ...cards.slice(0, CARDS_MAX),
    ...(CHANGE_WORD.test(query) ? readOnlyRows(query, matches) : []),
    ...names.map((name) => {
      const tool = tools.find((each) => each.name === name)
      return tool ? toolRow(tool) : name
    }),
    ...LOCAL_ROWS,
  ]
}
