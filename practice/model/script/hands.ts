/** The script's computer turns: one act on the controls that it was sent, then a finish. */
import type { HandsToolInput, HandsToolName } from '../../../src/shared/computer-use/hands-tools.ts'
import { asObject, parseJson } from '../../../src/shared/util/json.ts'
import type { ModelReply, ToolCall } from '../replies.ts'
import { askOf, flatten, type MessagesBody, textsOf, userBlocks } from '../request.ts'
import { type Clause, NOT_A_MODEL, parseClauses } from './forms.ts'

interface Control {
  index: number
  tag: string
  label: string
}

const CONTROL_LINE = /^\[(\d+)\] (\S+)(?: "(.*?)")?(?= \(| = |$)/gm
const FIELD_TAG = /text_?(?:field|area|box)|search|combo|^input$/i
const KEY = /^(?:(?:cmd|ctrl|alt|shift)\+\S+|return|enter|escape|tab|space|up|down|left|right)$/i

const call = <Name extends HandsToolName>(name: Name, input: HandsToolInput<Name>): ToolCall => ({
  name,
  input,
})
const giveUp = (why: string) => call('finish', { wrap_up: why, unresolved: true })

function latestControls(body: MessagesBody): Control[] {
  const lists = textsOf(userBlocks(body)).map((text) => [...text.matchAll(CONTROL_LINE)])
  const latest = lists.findLast((list) => list.length > 0) ?? []
  return latest.map(([, index, tag = '', label = '']) => ({
    index: Number(index),
    tag,
    label: label.toLowerCase(),
  }))
}

function labelled(controls: Control[], name: string): Control | undefined {
  const wanted = name.toLowerCase()
  return (
    controls.find(({ label }) => label === wanted) ?? controls.find(({ label }) => label.includes(wanted))
  )
}

function act({ verb, what, where }: Clause, body: MessagesBody): ToolCall {
  const controls = latestControls(body)
  if (verb === 'press' && KEY.test(what)) {
    const hasToolset = body.tools.some(({ type }) => type?.startsWith('computer_toolset'))
    if (hasToolset) return { name: 'key', toolset: 'computer', input: { text: what } }
    return call('act_sequence', { steps: [{ op: 'key', text: what }] })
  }
  if (verb === 'press') {
    const control = labelled(controls, what)
    return control
      ? call('act_sequence', { steps: [{ op: 'ax_click', index: control.index }] })
      : giveUp(`I see no control called "${what}".`)
  }
  if (verb !== 'type' && verb !== 'send') return giveUp(NOT_A_MODEL)

  const fields = controls.filter(({ tag }) => FIELD_TAG.test(tag))
  // When the place is the app and not a field, its main field is the last one that is not for searching.
  const field = labelled(fields, where) ?? fields.findLast(({ tag, label }) => !/search/i.test(tag + label))
  if (!field) return giveUp(`I see no text field in ${where}.`)
  const typing = { op: 'ax_type', index: field.index, text: what } as const
  return call('act_sequence', { steps: verb === 'send' ? [typing, { op: 'key', text: 'return' }] : [typing] })
}

/** Returns the text of the failed tool result in the last message, if there is one. */
function failureOf(body: MessagesBody): string | undefined {
  const results = body.messages.at(-1)!.content.filter(({ type }) => type === 'tool_result')
  for (const result of results) {
    const text = textsOf(flatten([result])).join('\n')
    const status = asObject(parseJson(text.split('\n')[0]!))
    if (result.is_error || status?.ok === false) return text.split('\n')[0]
  }
  return undefined
}

function nextCall(body: MessagesBody): ToolCall {
  // The application appends the end state and the content to the task, on further lines.
  const clauses = parseClauses(askOf(body).split('\n')[0]!)
  if (!clauses) return giveUp(NOT_A_MODEL)
  const failure = failureOf(body)
  if (failure !== undefined) return giveUp(`That did not work: ${failure}`)
  const clause = clauses[body.messages.filter(({ role }) => role === 'assistant').length]
  return clause
    ? act(clause, body)
    : call('finish', { wrap_up: `Done: ${clauses.map(({ text }) => text).join(', then ')}.` })
}

export function scriptedHandsTurn(body: MessagesBody): ModelReply {
  const next = nextCall(body)
  const offered = next.toolset || body.tools.some(({ name }) => name === next.name)
  return offered ? { calls: [next] } : { text: `I was not offered the tool "${next.name}".` }
}
