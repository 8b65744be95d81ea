const FILLER_TOKENS = new Set(
  'uh uhh uhhh um umm ummm hm hmm hmmm mm mmm mhm ah ahh eh ehh er erm oh ohh huh'.split(' '),
)

/** A word from its first letter or digit to its last. */
const TOKEN_RE = /[\p{L}\p{N}](?:\S*[\p{L}\p{N}])?/gu

/** Whether a transcript holds anything besides fillers and punctuation. */
export const transcriptIsAnAsk = (text: string): boolean =>
  (text.toLowerCase().match(TOKEN_RE) ?? []).some((token) => !FILLER_TOKENS.has(token))
