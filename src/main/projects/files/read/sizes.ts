/** A number to read, such as "12,345". A number that is passed on, such as an offset, is written plainly. */
export const thousands = (count: number): string => count.toLocaleString('en-US')

export function fileSize(bytes: number): string {
  if (bytes < 1000) return `${bytes} ${bytes === 1 ? 'byte' : 'bytes'}`
  const [unit, divisor] = bytes < 1e6 ? ['KB', 1e3] : bytes < 1e9 ? ['MB', 1e6] : ['GB', 1e9]
  return `${(bytes / Number(divisor)).toFixed(1)} ${unit}`
}
