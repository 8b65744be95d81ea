/** Names what a call did, so that repeats of it are recognised. */
import { createHash } from 'node:crypto'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../shared/util/json.ts'

const KEY_MAX = 160
const KEPT = 120
const SEARCHES = /^(?:rg|grep|egrep|fgrep|ag|ack)$/

/** A finished call. */
export interface Observation {
  name: string
  input: JsonObject
  output: string
  failed: boolean
}

const textItems = (list: unknown): string[] =>
  (Array.isArray(list) ? list : []).filter((item) => typeof item === 'string')

function commandLineOf({ name, input }: Pick<Observation, 'name' | 'input'>): string[] | undefined {
  const starts = name === 'run_command' || (name === 'terminal' && input.action === 'start')
  if (!starts || typeof input.command !== 'string') return undefined
  return [...input.command.split(/\s+/), ...textItems(input.args)].filter(Boolean)
}

const isTarget = (word: string): boolean =>
  !/^-|[*?[\]{}!]/.test(word) && (/[/~]/.test(word) || /\.[A-Za-z\d]{1,6}$/.test(word))

/** The same for every way of running one program on one target. */
export function routeKey(call: Pick<Observation, 'name' | 'input'>): string | undefined {
  const words = commandLineOf(call)
  const [program, ...rest] = words ?? []
  if (!program) return undefined
  const searches = SEARCHES.test(program) || (program === 'git' && rest[0] === 'grep')
  const target = searches ? undefined : rest.map((word) => word.replace(/^[A-Za-z]+=/, '')).find(isTarget)
  const key = [call.name, ...(target ? [program, target] : [program, ...rest])].join(' ')
  if (key.length <= KEY_MAX) return key
  return `${key.slice(0, KEPT)}... #${createHash('sha256').update(key).digest('hex').slice(0, 8)}`
}

/** The command line that a call ran, or that a terminal session ended with. */
export function stepKey({ name, input, output }: Observation): string | undefined {
  const line =
    commandLineOf({ name, input }) && [textOr(input.command, ''), ...textItems(input.args)].join(' ')
  if (line) return line
  if (name !== 'terminal' || input.action !== 'read') return undefined
  const { status, title } = asObject(parseJson(output)) ?? {}
  return status === 'stopped' && typeof title === 'string' ? title : undefined
}
