/** Decodes percent escapes. Returns the text as it is when they are malformed. */
export function urlDecoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
