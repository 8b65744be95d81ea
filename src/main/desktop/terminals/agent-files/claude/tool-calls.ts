/*
 * Takes the tool calls out of transcript rows and words them for people: as a short line, as the
 * question a call asks, or as a permission prompt. `toolCallsOf` fills missing fields with empty
 * values, so the later functions needn't check for them. `DETAILS` chooses what to show of a known
 * tool's input; for other tools it is the first text that isn't blank.
 */
import type { AgentQuestion } from '../../../../../shared/coding/live-work.ts'
import { ellipsize } from '../../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../../shared/util/json.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { objectsOf } from '../../../../../shared/util/present.ts'
import { partsOf } from './rows.ts'

export const TOOL_LINE_CHARS = 120
const QUESTION_CHARS = 400
export const COMMAND_CHARS = 300
const OPTION_LABEL_CHARS = 80
const OPTION_DESC_CHARS = 200
const MAX_OPTIONS = 6

export interface ToolCall {
  id: string
  name: string
  input: JsonObject
}

export const toolCallsOf = (row: JsonObject): ToolCall[] =>
  partsOf(row)
    .filter(({ type }) => type === 'tool_use')
    .map(({ id, name, input }) => ({
      id: textOr(id, ''),
      name: textOr(name, ''),
      input: asObject(input) ?? {},
    }))

const firstLine = (value: unknown) => textOr(value, '').trim().split('\n')[0]!
/**
 * Splits at both kinds of slash: "/src/app/main.ts" gives "main.ts". A missing value gives an
 * empty string.
 */
const lastSegment = (value: unknown) => textOr(value, '').split(/[\\/]/).at(-1)!

/** The pending question of an AskUserQuestion call. */
export function firstQuestion(given: JsonObject): AgentQuestion | null {
  // The input may hold its JSON as raw text instead of fields. That text is parsed only when
  // `questions` isn't a list.
  const raw = asObject(given.__unparsedToolInput)?.raw
  const input = Array.isArray(given.questions) ? given : asObject(parseJson(textOr(raw, '')))
  const asked = objectsOf(input?.questions).find(({ question }) => typeof question === 'string')
  const text = oneLine(textOr(asked?.question, ''), QUESTION_CHARS)
  if (!text) return null
  const options = objectsOf(asked?.options).map(({ label, description }) => ({
    label: oneLine(textOr(label, ''), OPTION_LABEL_CHARS),
    description: oneLine(textOr(description, ''), OPTION_DESC_CHARS),
  }))
  // Options without a label go first, so they don't use up any of the six places.
  return { text, options: options.filter(({ label }) => label).slice(0, MAX_OPTIONS) }
}

const DETAILS: Record<string, (input: JsonObject) => string> = {
  // The description wins over the command here, which is why `permissionQuestion` reads the
  // command itself.
  Bash: ({ description, command }) => firstLine(description) || firstLine(command),
  ...Object.fromEntries(
    ['Read', 'Edit', 'Write', 'NotebookEdit'].map((name) => [
      name,
      ({ file_path, notebook_path }: JsonObject) => lastSegment(file_path) || lastSegment(notebook_path),
    ]),
  ),
  Grep: ({ pattern }) => textOr(pattern, ''),
  Glob: ({ pattern }) => textOr(pattern, ''),
  Task: ({ description }) => textOr(description, ''),
  Agent: ({ description }) => textOr(description, ''),
  // `URL.parse` gives null for a bad URL instead of throwing, and the text is then shown as it
  // stands.
  WebFetch: ({ url }) => URL.parse(textOr(url, ''))?.host || textOr(url, ''),
  WebSearch: ({ query }) => textOr(query, ''),
  Skill: ({ skill }) => textOr(skill, ''),
  AskUserQuestion: (input) => firstQuestion(input)?.text ?? '',
}

const firstText = (input: JsonObject) =>
  textOr(
    Object.values(input).find((value) => typeof value === 'string' && value.trim()),
    '',
  )

/** The tool's name, a space and what it works on. */
export function toolLine({ name, input }: Pick<ToolCall, 'name' | 'input'>): string {
  // `hasOwn` keeps a tool named like an inherited member, such as "constructor", from finding a
  // function that isn't in the table.
  const detail = Object.hasOwn(DETAILS, name) ? DETAILS[name]!(input) : firstText(input)
  return oneLine(`${name} ${detail}`, TOOL_LINE_CHARS)
}

/** What a permission prompt asks. It shows the command itself, which a description could hide. */
export function permissionQuestion({ name, input }: ToolCall): AgentQuestion {
  const command = textOr(input.command, '')
  // An Edit of "/src/a.ts" has no command and becomes "use Edit a.ts".
  const act = command
    ? `run "${ellipsize(oneLine(command), COMMAND_CHARS)}"`
    : `use ${toolLine({ name, input })}`
  return { text: `May Claude Code ${act}?`, options: [] }
}
