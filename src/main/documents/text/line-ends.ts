/** The text with the line ends of the file: a model writes "\n" also where the file has "\r\n", or "\r" alone. */
export function withLineEndsOf(file: string, text: string): string {
  if (!file.includes('\r') || /(?<!\r)\n/.test(file)) return text
  return text.replace(/\r?\n/g, file.includes('\n') ? '\r\n' : '\r')
}
