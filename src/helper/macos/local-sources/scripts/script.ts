import { SHORT_WORD } from '../../../../shared/ranking/words.ts'

/**
 * What every script begins with. In JavaScript for Automation nil is an object, numbers may be objects too, a method
 * without arguments is a property, and blocks run only while the run loop does.
 */
const COMMON = String.raw`
const text = (value) => (value.isNil() ? '' : String(ObjC.unwrap(value)))
const isTrue = (value) => Number(value) !== 0
const msOf = (date) => Math.round(Number(date.timeIntervalSince1970) * 1000)
const dateAt = (ms) => $.NSDate.dateWithTimeIntervalSince1970(ms / 1000)
const listOf = (list) =>
  list.isNil() ? [] : Array.from({ length: Number(list.count) }, (_, at) => list.objectAtIndex(at))

function wait(isDone, seconds) {
  const end = Date.now() + seconds * 1000
  while (!isDone() && Date.now() < end)
    $.NSRunLoop.currentRunLoop.runUntilDate($.NSDate.dateWithTimeIntervalSinceNow(0.05))
  return isDone()
}

const plain = (said) => said.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
/**
 * Each term is a word and perhaps its singular, which must be a whole word. The word may be a part of another, whose
 * beginning it must be if it is short.
 */
const holds = (texts, terms) => {
  const all = plain(texts.join('\n'))
  const whole = all.split(/[^\p{L}\p{N}]+/u)
  const isIn = (word) => (${SHORT_WORD}.test(word) ? whole.some((each) => each.startsWith(word)) : all.includes(word))
  return terms.every(([word, singular]) => isIn(plain(word)) || whole.includes(plain(singular ?? word)))
}
`

/** A script whose `ops` are called by name. Its two arguments are the name and the input as JSON. */
export const scriptOf = (ops: string): string => `${COMMON}${ops}
function run([op, input]) {
  return JSON.stringify(ops[op](JSON.parse(input)))
}`
