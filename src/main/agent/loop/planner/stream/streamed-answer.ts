import { asObject, parseJson, textOr } from '../../../../../shared/util/json.ts'
import { firstStepAt, objectAt, skipBlanks, stringMember, valueAt } from './partial-json.ts'

export interface StreamedAnswer {
  text: string
  closed: boolean
  /** The step's input text, once it is complete. */
  input?: string
  /** From the interpretation, once it is complete. */
  mode?: string
  speak?: string
  lacks?: string
}

export interface StreamedQuick {
  answered: string
  text: string
  closed: boolean
}

/** Reads the answer so far from a plan whose first step is an answer. */
export function streamedAnswer(plan: string): StreamedAnswer | null {
  const root = skipBlanks(plan, 0)
  if (plan[root] !== '{') return null
  const step = firstStepAt(plan)
  const tool = stringMember(plan, step, 'tool')
  const text = tool?.closed && tool.value === 'answer' ? stringMember(plan, step, 'text') : null
  if (!text) return null
  const { mode, speak, lacks } = objectAt(plan, valueAt(plan, root, 'interpretation')) ?? {}
  const input = text.closed ? stringMember(plan, step, 'input') : null
  return {
    text: text.value,
    closed: text.closed,
    ...(input?.closed && { input: input.value }),
    ...(typeof mode === 'string' && { mode }),
    ...(typeof speak === 'string' && { speak }),
    ...(typeof lacks === 'string' && { lacks }),
  }
}

/** Reads the verdict and the answer so far from the reply to a quick answer turn. */
export function streamedQuick(reply: string): StreamedQuick | null {
  const root = skipBlanks(reply, 0)
  const answered = stringMember(reply, root, 'answered')
  if (!answered?.closed) return null
  const answer = stringMember(reply, root, 'answer')
  return { answered: answered.value, text: answer?.value ?? '', closed: answer?.closed ?? false }
}

/** Whether an answer step's input, as an object or as JSON text, asks for something to be copied. */
export function answerCopies(input: unknown): boolean {
  const fields = asObject(typeof input === 'string' ? parseJson(input) : input)
  if (!fields) return false
  return (
    fields.copy === true || [fields.copy, fields.copy_text].some((text) => textOr(text, '').trim() !== '')
  )
}
