import { asObject, type JsonObject } from '../../util/json.ts'
import { cellText } from '../visuals/fields.ts'
import { entryOf, withFields } from '../written-fields.ts'

/** The lists of records in mini apps, with the fields that their entries need. */
const RECORD_LISTS: Record<string, string[]> = {
  items: ['text', 'done'],
  options: ['label'],
  events: ['title', 'time'],
  forecast: ['label', 'temp', 'icon'],
  cities: ['city', 'timeZone'],
}
const TEXT_LISTS = ['ingredients', 'steps']

/** A text that a model split into fields, such as the amount and the name of an ingredient. */
function joinedText(entry: unknown): unknown {
  const fields = asObject(entry)
  if (!fields) return entry
  const texts = Object.values(fields).map((value) => cellText(value))
  return texts.filter(Boolean).join(' ')
}

function writtenList(name: string, entries: unknown[]): unknown[] {
  if (TEXT_LISTS.includes(name)) return entries.map(joinedText)
  const fields = RECORD_LISTS[name]
  return fields ? entries.map((entry) => entryOf(entry, fields)) : entries
}

/** A parcel's stage from 1, as its number or in words, such as "In transit". */
function stageOf({ stage, status }: JsonObject): unknown {
  const words = `${stage ?? status ?? ''}`
  const passed = [/./, /shipped|transit|on (?:its|the) way/i, /out for/i, /\bdelivered/i]
  return /^\d/.test(words) ? stage : passed.findLastIndex((stageWords) => stageWords.test(words)) + 1
}

/** Gives a mini app that a model wrote the field names that its schema knows. */
export function writtenEmbed(embed: unknown): JsonObject {
  const fields = withFields(asObject(embed) ?? {}, ['title', 'temp', 'icon', 'preview', 'fromCode', 'toCode'])
  if (fields.kind === 'package') fields.stage = stageOf(fields)
  return Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [
      name,
      Array.isArray(value) ? writtenList(name, value) : value,
    ]),
  )
}
