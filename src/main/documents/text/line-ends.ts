/** The text with the line ends of the file: a model writes "\n" also where the file has "\r\n". */
export const withLineEndsOf = (file: string, text: string): string =>
  file.includes('\r\n') && !/(?<!\r)\n/.test(file) ? text.replace(/\r?\n/g, '\r\n') : text
