import { asObject, parseJson } from '../../../shared/util/json.ts'

const MARK = '\n…\n'

/** The start and the end of a text within `max` characters. */
function bothEnds(text: string, max: number): string {
  if (text.length <= max) return text
  const room = Math.max(0, max - MARK.length)
  const head = Math.floor(room / 3)
  return text.slice(0, head) + MARK + text.slice(text.length - (room - head))
}

/** Shortens a step's output. One that is a JSON object with an `output` stays valid JSON, because the card reads it. */
export function boundedOutput(text: string, max: number): string {
  if (text.length <= max) return text
  const record = text.trimStart().startsWith('{') ? asObject(parseJson(text)) : null
  if (typeof record?.output !== 'string') return bothEnds(text, max)
  const rest = JSON.stringify({ ...record, output: '' }).length
  const shortened = JSON.stringify({ ...record, output: bothEnds(record.output, Math.max(0, max - rest)) })
  return rest <= max ? shortened : bothEnds(text, max)
}
