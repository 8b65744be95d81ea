/** The script's computer turns: one act on the controls that it was sent for each clause, then a finish. */
import type { HandsToolInput, HandsToolName } from '../../../src/shared/computer-use/hands-tools.ts'
import { asObject, parseJson } from '../../../src/shared/util/json.ts'
import { oneLine } from '../../../src/shared/util/one-line.ts'
import type { ModelReply, ToolCall } from '../replies.ts'
import { askOf, flatten, type MessagesBody, textsOf, userBlocks } from '../request.ts'
import { type Clause, NEEDS_MODEL, parseClauses } from './forms.ts'

interface Control {
  index: number
  tag: string
  label: string
  value: string
}

const CONTROL_LINE = /^\[(\d+)\] (\S+)(?: "(.*?)")?(?: \([^"\n]*\))?(?: = "(.*)")?$/gm
const FIELD_TAG = /text_?(?:field|area|box)|search|combo|^input$/i
/** The app in front was not the task's, and nothing was done. */
const NOT_THERE = /front window changed before|task-focus:/
/** What the application says of a message that the user refused. A long one is cut. */
const REFUSED_DRAFT =
  /^The text "(.+?)(…?)" in the message box is Jarn's own.* Delete it before you type there\.$/s
const KEY = /^(?:(?:cmd|ctrl|alt|shift)\+\S+|return|enter|escape|tab|space|up|down|left|right)$/i

const call = <Name extends HandsToolName>(name: Name, input: HandsToolInput<Name>): ToolCall => ({
  name,
  input,
})
const giveUp = (why: string) => call('finish', { wrap_up: why, unresolved: true })

function latestControls(body: MessagesBody): Control[] {
  const lists = textsOf(userBlocks(body)).map((text) => [...text.matchAll(CONTROL_LINE)])
  const latest = lists.findLast((list) => list.length > 0) ?? []
  return latest.map(([, index, tag = '', label = '', value = '']) => ({
    index: Number(index),
    tag,
    label: label.toLowerCase(),
    value,
  }))
}

/** What a dialog of the app asks. It keeps the user from everything else in the window. */
function questionOf(body: MessagesBody): string | undefined {
  const screen = textsOf(userBlocks(body)).findLast((text) => text.includes('TEXT IN THE WINDOW')) ?? ''
  return /^.+\?$/m.exec(screen.slice(screen.indexOf('TEXT IN THE WINDOW')))?.[0]
}

function labelled(controls: Control[], name: string): Control | undefined {
  const wanted = name.toLowerCase()
  return (
    controls.find(({ label }) => label === wanted) ?? controls.find(({ label }) => label.includes(wanted))
  )
}

/** Whether the field holds a refused message and nothing of the user's. */
function holdsRefused({ value }: Control, body: MessagesBody): boolean {
  return textsOf(userBlocks(body)).some((text) => {
    const [, refused = '', isCut] = REFUSED_DRAFT.exec(text) ?? []
    const start = oneLine(refused)
    return start !== '' && (isCut ? value.startsWith(start) : value === start)
  })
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
  if (verb !== 'type' && verb !== 'send') return giveUp(NEEDS_MODEL)

  const fields = controls.filter(({ tag }) => FIELD_TAG.test(tag))
  // When the place is the app and not a field, its main field is the last one that is not for searching.
  const field = labelled(fields, where) ?? fields.findLast(({ tag, label }) => !/search/i.test(tag + label))
  if (!field) {
    const question = questionOf(body)
    return giveUp(question ? `${where} asks: ${question}` : `I see no text field in ${where}.`)
  }
  const { index } = field
  const emptying = [
    { op: 'ax_click', index },
    { op: 'key', text: 'cmd+a' },
    { op: 'key', text: 'backspace' },
  ] as const
  return call('act_sequence', {
    steps: [
      ...(holdsRefused(field, body) ? emptying : []),
      { op: 'ax_type', index, text: what },
      ...(verb === 'send' ? [{ op: 'key', text: 'return' } as const] : []),
    ],
  })
}

interface Made {
  name: unknown
  /** The first line of its result, if it failed. */
  failure: string | undefined
}

/** The calls of the earlier turns, each with its result. */
function callsMade({ messages }: MessagesBody): Made[] {
  const blocks = messages.flatMap(({ content }) => content)
  return blocks.flatMap((result) => {
    if (result.type !== 'tool_result') return []
    const [line = ''] = textsOf(flatten([result]))
      .join('\n')
      .split('\n')
    const hasFailed = result.is_error || asObject(parseJson(line))?.ok === false
    const name = blocks.find(({ type, id }) => type === 'tool_use' && id === result.tool_use_id)?.name
    return [{ name, failure: hasFailed ? line : undefined }]
  })
}

function nextCall(body: MessagesBody): ToolCall {
  // The application appends the end state and the content to the task, on further lines.
  const clauses = parseClauses(askOf(body).split('\n')[0]!)
  if (!clauses) return giveUp(NEEDS_MODEL)
  const made = callsMade(body)
  const { name, failure } = made.at(-1) ?? {}
  const clause = clauses[made.filter((each) => each.name !== 'activate_app' && !each.failure).length]
  if (!clause) return call('finish', { wrap_up: `Done: ${clauses.map(({ text }) => text).join(', then ')}.` })
  const next = failure === undefined ? act(clause, body) : giveUp(failure)
  // The user may have opened another app meanwhile.
  const isElsewhere = next.name === 'finish' && (failure === undefined || NOT_THERE.test(failure))
  return isElsewhere && clause.where && name !== 'activate_app'
    ? call('activate_app', { app: clause.where })
    : next
}

export function scriptedHandsTurn(body: MessagesBody): ModelReply {
  const next = nextCall(body)
  const offered = next.toolset || body.tools.some(({ name }) => name === next.name)
  return offered ? { calls: [next] } : { text: `I was not offered the tool "${next.name}".` }
}
