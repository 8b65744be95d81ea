/** Rewrites dashes into commas, but keeps a dash between two numbers as a range. */
export function stripEmDashes(text: string): string {
  if (!/[—―–]/.test(text)) return text
  return text
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/(?<=\d)[ \t]?[—―–][ \t]?(?=\d)/g, '–')
    .replace(/[ \t]?[—―][ \t]?/g, ', ')
    .replace(/[ \t]–[ \t]?|–[ \t]/g, ', ')
    .replace(/([.!?;:,])(?:[ \t]*,)+[ \t]*/g, '$1 ')
    .replace(/,[ \t]*(?=[.!?;:]|$)/gm, '')
    .replace(/^[ \t]*,[ \t]*/gm, '')
    .replace(/[ \t]{2,}/g, ' ')
    .trim()
}
