export const isPlainRecord = (value: unknown): value is Record<string, unknown> => {
  if (typeof value !== 'object' || value === null) return false
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

/** Deep equality of arrays and plain records. A pair that is already being compared counts as equal, which ends cycles. */
function sameWithin(a: unknown, b: unknown, open: [unknown, unknown][]): boolean {
  if (Object.is(a, b)) return true
  const areArrays = Array.isArray(a) && Array.isArray(b)
  if (!areArrays && !(isPlainRecord(a) && isPlainRecord(b))) return false
  if (open.some(([first, second]) => first === a && second === b)) return true
  const [before, after] = [a, b] as Record<string, unknown>[]
  const keys = Object.keys(before!)
  if (keys.length !== Object.keys(after!).length || (areArrays && a.length !== b.length)) return false
  open.push([a, b])
  const same = keys.every((key) => Object.hasOwn(after!, key) && sameWithin(before![key], after![key], open))
  open.pop()
  return same
}

/** The equality that decides whether a write changes a state value. */
export const sameValue = (a: unknown, b: unknown) => sameWithin(a, b, [])
