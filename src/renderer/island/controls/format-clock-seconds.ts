/** Seconds as "04:05", or "1:04:05" from an hour on. */
export function formatClockSeconds(seconds: number): string {
  const total = Math.max(0, seconds)
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0')
  const clock = `${twoDigits((total / 60) % 60)}:${twoDigits(total % 60)}`
  return total >= 3600 ? `${Math.floor(total / 3600)}:${clock}` : clock
}
