/** The share of the probability that is left for word orders which no phrase has. */
const UNSEEN_SHARE = 0.3
const ORDERS = [1, 2, 3]

const log = (probability: number) => Math.log10(probability).toFixed(4)

/** Builds a trigram model in the ARPA format from phrases, each a list of words. */
export function buildLanguageModel(phrases: string[][]): string {
  const counts = ORDERS.map((order) => {
    const grams = new Map<string, number>()
    for (const words of phrases.map((phrase) => ['<s>', ...phrase, '</s>']))
      for (let at = 0; at + order <= words.length; at++) {
        const gram = words.slice(at, at + order).join(' ')
        grams.set(gram, (grams.get(gram) ?? 0) + 1)
      }
    return grams
  })
  const wordCount = phrases.reduce((sum, phrase) => sum + phrase.length + 2, 0)

  const sections = counts.map((grams, index) => {
    const rows = [...grams.keys()].sort().map((gram) => {
      const historyCount = counts[index - 1]?.get(gram.slice(0, gram.lastIndexOf(' '))) ?? wordCount
      const backOff = index + 1 < ORDERS.length ? ` ${log(UNSEEN_SHARE)}` : ''
      return `${log(((1 - UNSEEN_SHARE) * grams.get(gram)!) / historyCount)} ${gram}${backOff}`
    })
    return `\\${index + 1}-grams:\n${rows.join('\n')}\n`
  })
  const sizes = counts.map((grams, index) => `ngram ${index + 1}=${grams.size}`)
  return ['\\data\\', ...sizes, '', ...sections, '\\end\\\n'].join('\n')
}
