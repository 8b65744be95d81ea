/*
 * Times the corrector on one long caption against 500 made-up terms and 50 learned phrases, and
 * reports the median with its limit in milliseconds.
 */
import type { Figure } from '../../../../../scripts/figure.ts'
import { createCorrector } from './corrector.ts'

const SYLLABLES = ['Zor', 'Ka', 'Vel', 'Mi', 'Tru', 'Plex', 'Do', 'Quin']
const CAPTION =
  'Ask Kamila Truman to move the ZorKa-2 build from Velmi Plex to QuinDoo, then tell Dora Miller on GitHub that src slash main dot ts passes with dash dash force'
/**
 * Odd, so that index 50 of the sorted times is the exact middle.
 */
const RUNS = 101

export default async function measureCorrection(): Promise<Figure[]> {
  const vocabulary = SYLLABLES.flatMap((a) =>
    SYLLABLES.flatMap((b) => SYLLABLES.map((c) => a + b + c)),
  ).slice(0, 500)
  const learned = vocabulary.slice(0, 50).map((meant, at) => ({ heard: `heard phrase ${at}`, meant }))
  // The same array comes back on each call, so the vocabulary's keys are built in the first run
  // and the median leaves that cost out.
  const correct = createCorrector({
    voiceVocabularySnapshot: () => vocabulary,
    learnedCorrectionsSnapshot: () => learned,
    liveProjectNames: () => [],
  })
  const { log } = console
  // Vocabulary matches are logged, and the printing would count towards the time.
  console.log = () => {}
  const times = Array.from({ length: RUNS }, () => {
    const start = performance.now()
    correct(CAPTION)
    return performance.now() - start
  })
  console.log = log
  const median = times.sort((a, b) => a - b)[RUNS >> 1]!
  return [{ name: 'a caption of 30 words corrected against 500 terms', value: median, unit: 'ms', limit: 5 }]
}
