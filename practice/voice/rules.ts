// What the practice voice says or calls. It is a script that knows a few sentence forms, not a model.
import { parseClauses } from '../model/script/forms.ts'
import type { Item } from './conversation.ts'

export interface VoiceReply {
  say?: string
  call?: { name: string; args: Record<string, string> }
}

const SMALL_TALK: [RegExp, string][] = [
  [/how are you/i, 'I am fine, thank you.'],
  [/who are you|your name/i, 'I am the practice voice.'],
  [/joke/i, 'I would tell you a joke about paper, but it is terrible.'],
  [
    /story/i,
    'Once upon a time a small robot lived by the sea. Every morning it counted the waves. Every evening it lost count, and so it had to start again. It did not mind, because it liked the water.',
  ],
  [/capital of france/i, 'The capital of France is Paris.'],
  [/^thank/i, 'You are welcome.'],
]
const NOT_A_MODEL = 'I am the practice voice, not a model, so I cannot answer that.'

const READ_ALOUD = /^<(read_aloud|beat(?= kind="finding"))[^>]*>\n(?<line>.*)\n<\/\1>$/s
const VERIFIED_FACTS = /^Verified facts to speak aloud:\n(?<line>.*)/ms

/** Context that the application added begins with a name in brackets, as a message or after the words. */
const wordsOf = ({ text }: Item) => text.split(/^\[/m)[0]!.trim()

/** Answers a response that has its own input or instructions. */
export function readOut(input: readonly Item[]): VoiceReply {
  const text = input.at(-1)?.text ?? ''
  const line = (READ_ALOUD.exec(text) ?? VERIFIED_FACTS.exec(text))?.groups?.line
  return { say: line ?? (text.includes('kind="greeting"') ? 'Hello.' : 'On it.') }
}

function toolFor(said: string): VoiceReply['call'] {
  if (/^stop\b/i.test(said)) return { name: 'stop_task', args: {} }
  if (/^(?:yes|no)\b/i.test(said)) return { name: 'answer_step', args: { text: said } }
  if (/^actually\b/i.test(said)) return { name: 'nudge_task', args: { text: said } }
  if (/^explain\b/i.test(said)) return { name: 'deep_explain', args: { ask: said } }
  if (!parseClauses(said.replace(/^please /i, ''))) return undefined
  // A model rewords the request, and the application must restore the person's words.
  return { name: 'start_task', args: { ask: `${said.replace(/[.?!]$/, '')} on the computer` } }
}

/** Answers the conversation's last turn. */
export function converse(items: readonly Item[], tools: readonly string[]): VoiceReply {
  const turns = items.filter((item) => item.role !== 'system' && (item.role !== 'user' || wordsOf(item)))
  const last = turns.at(-1)
  if (last?.role === 'function_call_output')
    return /^failed/.test(last.text) ? { say: 'That did not work.' } : {}

  const [said = '', before] = turns
    .filter(({ role }) => role === 'user')
    .map(wordsOf)
    .toReversed()
  const call = toolFor(said)
  const wantsWords = items.at(-1)?.text.startsWith('[reply]')
  if (call && wantsWords) return { say: 'Okay.' }
  if (call && tools.includes(call.name)) return { call }
  const answered = turns.findLast(({ role }) => role === 'assistant')?.text
  if (/say that again/i.test(said) && answered) return { say: answered }
  if (/what did I (?:just )?say/i.test(said))
    return { say: before ? `You said: ${before}` : 'You said nothing before.' }
  return { say: SMALL_TALK.find(([pattern]) => pattern.test(said))?.[1] ?? NOT_A_MODEL }
}
