/** A number without its country is written with a zero in front in many places. */
const digitsOf = (said: string) => said.replace(/\D/g, '').replace(/^0+/, '')
/** Shorter numbers are those of services. */
const MIN_DIGITS = 7

/** Whether two phone numbers or mail addresses are the same, with or without the country. */
export function isSameAddress(one: string, other: string): boolean {
  if (one.includes('@') || other.includes('@')) return one.trim().toLowerCase() === other.trim().toLowerCase()
  const [short, long] = [digitsOf(one), digitsOf(other)].sort((a, b) => a.length - b.length) as [
    string,
    string,
  ]
  return short.length < MIN_DIGITS ? short !== '' && short === long : long.endsWith(short)
}
