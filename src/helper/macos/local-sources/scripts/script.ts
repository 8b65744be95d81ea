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
/** Each term is a word, of which a part of a word is enough, and perhaps its singular, which must be a whole one. */
const holds = (texts, terms) => {
  const all = plain(texts.join('\n'))
  const whole = all.split(/[^\p{L}\p{N}]+/u)
  return terms.every(([word, singular]) => all.includes(plain(word)) || whole.includes(plain(singular ?? word)))
}
`

/** A script whose `ops` are called by name. Its two arguments are the name and the input as JSON. */
export const scriptOf = (ops: string): string => `${COMMON}${ops}
function run([op, input]) {
  return JSON.stringify(ops[op](JSON.parse(input)))
}`
