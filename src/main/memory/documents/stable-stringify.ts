/** JSON with sorted keys, so that equal values have equal texts. */
export function stableStringify(value: unknown): string {
  // `JSON.stringify` returns undefined for undefined and functions, hence the fallback.
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null'
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`
  // Undefined members are left out, so `{ a: undefined }` equals `{}`, and key order does not
  // count.
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([key, member]) => `${JSON.stringify(key)}:${stableStringify(member)}`)
  return `{${members.join(',')}}`
}

export const sameContent = (one: unknown, other: unknown): boolean =>
  one === other || stableStringify(one) === stableStringify(other)
