/** "5 s", "3 min", "2 h 5 min" */
export function elapsedText(ms: number): string {
  const seconds = Math.round(ms / 1000)
  if (seconds < 90) return `${seconds} s`
  // 90 s is the first to become minutes, as "2 min"; 90 min becomes "1 h 30 min".
  const minutes = Math.round(seconds / 60)
  return minutes < 90 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`
}
