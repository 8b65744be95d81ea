/**
 * Chooses how much silence ends the user's turn by how finished the transcript sounds. A text that
 * is empty, ends in an open punctuation mark or stops on a word such as "to" gets the longer wait,
 * and anything else the shorter one.
 */
const MIN_ENDPOINT_SILENCE_MS = 500
export const MAX_ENDPOINT_SILENCE_MS = 1200

const TRAILING_INCOMPLETE_PUNCT = [',', ';', ':', '-', '–', '—', '…', '...']

const CONTINUATION_WORDS: ReadonlySet<string> = new Set(
  `and or but so because if when while then than that which to of in on at for with from about into by
  the a an my your our their is are was were i i'm can could would should like um uh er`.split(/\s+/),
)

function looksComplete(text: string, continuationWords: ReadonlySet<string>): boolean {
  const said = text.trim()
  if (!said || TRAILING_INCOMPLETE_PUNCT.some((ending) => said.endsWith(ending))) return false
  const words = said
    .toLowerCase()
    .replace(/[’‘]/g, "'")
    .match(/[a-z\d']+/g)
  // Full stops are ignored here, so "Send it to." still waits 1200 ms. Text without Latin letters
  // or digits yields an empty word, which the default set lacks, so it counts as complete.
  return !continuationWords.has(words?.at(-1) ?? '')
}

/** How long a silence must last to end the turn: longer when the user is likely to go on. */
export function continuationEndpointMs(
  transcript: string,
  {
    minSilenceMs = MIN_ENDPOINT_SILENCE_MS,
    maxSilenceMs = MAX_ENDPOINT_SILENCE_MS,
    continuationWords = CONTINUATION_WORDS,
  } = {},
): number {
  return looksComplete(transcript, continuationWords) ? minSilenceMs : maxSilenceMs
}
