/** The compact age of a time stamp, such as "5m" or "3w"; empty when there is no time. */
export function shortAgo(at: unknown, now: number): string {
  // A Date refuses numbers that are finite but out of its range.
  if (typeof at !== 'number' || !(new Date(at).getTime() > 0)) return ''
  const seconds = Math.round((now - at) / 1000)
  if (seconds < 60) return 'now'
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `${minutes}m`
  const hours = Math.round(minutes / 60)
  if (hours < 24) return `${hours}h`
  const days = Math.round(hours / 24)
  if (days < 14) return `${days}d`
  if (days < 60) return `${Math.round(days / 7)}w`
  const isThisYear = new Date(at).getFullYear() === new Date(now).getFullYear()
  return new Date(at).toLocaleDateString(undefined, {
    month: 'short',
    day: 'numeric',
    year: isThisYear ? undefined : 'numeric',
  })
}
