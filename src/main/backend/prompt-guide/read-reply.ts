/*
 * Turns the untyped reply of the prompt writer into a result with bounded, cleaned fields. A
 * prompt or a question is required, and a malformed extra is dropped or replaced by a default
 * without failing the whole reply.
 */
import { stripEmDashes } from '../../../shared/asks/dashes.ts'
import { cleanTargetId, type PromptGuideResult } from '../../../shared/coding/prompt-guide.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { type JsonObject, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { objectsOf } from '../../../shared/util/present.ts'

const PROMPT_MAX_CHARS = 20_000
const QUESTION_MAX = 300
const TITLE_MAX = 80
const LABEL_MAX = 40
const SAY_MAX = 200
const SAY_MAX_WORDS = 24
const OPEN_URL_MAX_CHARS = 2000
const ALTERNATIVES_MAX = 3

/**
 * A value that is not text ends up empty, so callers can add a default with `||`.
 */
const line = (value: unknown, max: number) => stripEmDashes(oneLine(textOr(value, ''), max))

/**
 * `URL.parse` returns null for a malformed address and does not throw. The length is measured on
 * the normalised address, which is also the one returned.
 */
function webAddress(value: unknown): string | undefined {
  const url = URL.parse(trimmedText(value))
  return url?.protocol === 'https:' && url.href.length <= OPEN_URL_MAX_CHARS ? url.href : undefined
}

/** Reads the reply of the prompt writer. Returns null when it holds neither a prompt nor a question. */
export function parsePromptGuideBody(body: JsonObject): PromptGuideResult | null {
  // A missing mode counts as 'prompt', while any other mode, such as 'answer', is refused.
  if ((body.mode ?? 'prompt') !== 'prompt') return null
  // Line breaks are unified before the cut, so the limit counts the characters that are kept.
  const prompt = trimmedText(textOr(body.prompt, '').replaceAll('\r\n', '\n'), PROMPT_MAX_CHARS)
  // A prompt takes precedence: if the reply holds both, the question is dropped.
  const question = prompt ? '' : line(body.question, QUESTION_MAX)
  if (!prompt && !question) return null

  const target = cleanTargetId(body.target)
  const targetLabel = line(body.targetLabel, LABEL_MAX) || target
  // Starts with the target, so that the chosen tool is not offered again as its own alternative.
  const taken = new Set([target])
  const alternatives = objectsOf(body.alternatives)
    .map(({ id, label }) => ({ id: cleanTargetId(id), label: line(label, LABEL_MAX) }))
    .filter(({ id, label }) => {
      const isNew = id && label && !id.startsWith('any-') && !taken.has(id)
      // Recording the id here means that a repeated one is kept at most once.
      taken.add(id)
      return isNew
    })
  const ready = `Your ${targetLabel ? `${targetLabel} prompt` : 'prompt'} is ready. It's copied.`
  // The service's own sentence comes first, then the default for a prompt, then the question
  // itself.
  const say = line(body.say, SAY_MAX) || (prompt ? ready : question)
  return {
    title: line(body.title, TITLE_MAX) || (targetLabel ? `${targetLabel} prompt` : 'Your prompt'),
    say: say.split(' ').slice(0, SAY_MAX_WORDS).join(' '),
    prompt,
    question,
    target,
    targetLabel,
    alternatives: alternatives.slice(0, ALTERNATIVES_MAX),
    openUrl: prompt ? webAddress(body.openUrl) : undefined,
  }
}
