import { asObject, type JsonObject } from '../../util/json.ts'
import { listOf, objectsOf } from '../../util/present.ts'
import { cellText } from '../visuals/fields.ts'
import { entryOf, withFields } from '../written-fields.ts'

/** The names under which models also write a field. */
const OTHER_NAMES: [name: string, ...others: string[]][] = [
  ['kind', 'type'],
  ['title', 'question'],
  ['steps', 'instructions', 'directions'],
  ['delta', 'change'],
  ['series', 'data', 'values'],
  ['flightNumber', 'flight'],
  ['departTime', 'departure', 'departureTime'],
  ['arriveTime', 'arrival', 'arrivalTime'],
  ['trackingNumber', 'tracking'],
  ['latitude', 'lat'],
  ['longitude', 'lng', 'lon'],
  ['from', 'sender'],
]

/** The lists of records in mini apps, with the fields that their entries need. */
const RECORD_LISTS: Record<string, string[]> = {
  items: ['text', 'done'],
  options: ['label'],
  events: ['title', 'time'],
  cities: ['city', 'timeZone'],
  conversions: ['label', 'factor'],
}

/** A text that a model split into fields, such as the amount and the name of an ingredient. */
function joinedText(entry: unknown): unknown {
  const fields = asObject(entry)
  if (!fields) return entry
  const texts = Object.values(fields).map((value) => cellText(value))
  return texts.filter(Boolean).join(' ')
}

/** The mini app numbers the steps itself. */
function stepText(step: unknown): unknown {
  const fields = Object.entries(asObject(step) ?? {}).filter(([, value]) => typeof value !== 'number')
  return fields.length > 0 ? joinedText(Object.fromEntries(fields)) : step
}

/** A slot of an hourly forecast is labelled with its time. */
function forecastSlot(written: unknown): JsonObject {
  const slot = entryOf(written, ['label', 'temp', 'icon'])
  return { ...slot, label: slot.label ?? slot.time ?? slot.hour }
}

function writtenList(name: string, entries: unknown[]): unknown[] {
  if (name === 'ingredients') return entries.map(joinedText)
  if (name === 'steps') return entries.map(stepText)
  if (name === 'forecast') return entries.map(forecastSlot)
  const fields = RECORD_LISTS[name]
  return fields ? entries.map((entry) => entryOf(entry, fields)) : entries
}

/** A stage that is still to come, as in "Not yet shipped" and "Will be delivered on Friday". */
const FUTURE_STAGE = /\b(?:not|yet|be) (?:shipped|out for|delivered)/i

/** A parcel's stage from 1, as its number or in words, such as "In transit". */
function stageOf({ stage, status }: JsonObject): unknown {
  const words = `${stage ?? status ?? ''}`.replace(FUTURE_STAGE, '')
  const passed = [/./, /shipped|transit|on (?:its|the) way/i, /out for/i, /\bdelivered/i]
  return /^\d/.test(words) ? stage : passed.findLastIndex((stageWords) => stageWords.test(words)) + 1
}

/** A timer's length, which models also write as a duration or in minutes. */
function secondsOf({ seconds, duration, minutes }: JsonObject): unknown {
  return minutes === undefined ? (seconds ?? duration) : Number(minutes) * 60 + Number(seconds ?? 0)
}

/**
 * The number of a quiz's right option, which models also give as its text or its letter, or mark at the option. `first`
 * is the number of the first option.
 */
function rightOption(options: string[], written: unknown, given: unknown, first: number): number {
  if (typeof given === 'number') return given + 1 - first
  const answer = cellText(typeof given === 'boolean' ? `${given}` : given).toLowerCase()
  const isMarked = listOf(written).map((option) => asObject(option)?.correct === true)
  const place = options.findIndex((option, at) => isMarked[at] || option.toLowerCase() === answer)
  if (place >= 0) return place + 1
  return /^[a-f]$/i.test(answer) ? Number.parseInt(answer, 16) - 9 : Number(answer || Number.NaN) + 1 - first
}

/** The questions of a quiz. One with a single question may have its fields itself. */
function quizQuestions(quiz: JsonObject): unknown[] {
  const questions = objectsOf(quiz.questions ?? [quiz]).map((question) => {
    const written = question.options ?? question.choices ?? question.answers
    const options = listOf(written).map((option) => cellText(entryOf(option, ['label']).label))
    const answer = question.answer ?? question.correctAnswer ?? question.correct
    return {
      question: question.question ?? question.text,
      why: question.why ?? question.explanation,
      options,
      answerFrom: (first: number) => rightOption(options, written, answer, first),
    }
  })
  const first = questions.some(({ answerFrom }) => answerFrom(1) === 0) ? 0 : 1
  return questions.map(({ answerFrom, ...question }) => ({ ...question, answer: answerFrom(first) }))
}

function withKnownNames(written: JsonObject): JsonObject {
  const fields = { ...written }
  for (const [name, ...others] of OTHER_NAMES) {
    const other = others.find((each) => written[each] !== undefined)
    if (other) fields[name] ??= written[other]
  }
  return fields
}

/** Gives a mini app that a model wrote the field names that its schema knows. */
export function writtenEmbed(embed: unknown): JsonObject {
  const known = withKnownNames(asObject(embed) ?? {})
  const fields = withFields(known, ['title', 'temp', 'icon', 'preview', 'fromCode', 'toCode'])
  if (fields.kind === 'package') fields.stage = stageOf(fields)
  if (fields.kind === 'timer') fields.seconds = secondsOf(fields)
  if (fields.kind === 'quiz') fields.questions = quizQuestions(fields)
  return Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [
      name,
      Array.isArray(value) ? writtenList(name, value) : value,
    ]),
  )
}
