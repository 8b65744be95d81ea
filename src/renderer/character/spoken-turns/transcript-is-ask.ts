import { tokensOf } from '../../shared/vocabulary/words.ts'

const FILLER_TOKENS = new Set(
  'uh uhh uhhh um umm ummm hm hmm hmmm mm mmm mhm ah ahh eh ehh er erm oh ohh huh'.split(' '),
)

/** Whether a transcript holds anything besides fillers and punctuation. */
export const transcriptIsAnAsk = (text: string): boolean =>
  tokensOf(text.toLowerCase()).some((token) => !FILLER_TOKENS.has(token))
