import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { buildLanguageModel } from './language-model.ts'
import { bytesOf, resample, rmsOf, type Sound } from './pcm.ts'
import { PRACTICE_PHRASES } from './phrases.ts'
import { ensureSpeechPrograms, inTempFolder, MODEL_FOLDER, runProgram, SPEECH_PACKAGES } from './programs.ts'
import { phonesOf } from './voice.ts'

const RATE = 16_000
const WINDOW_SAMPLES = RATE / 50
const MARGIN_SAMPLES = RATE / 5
/** Sound below this level is room noise. */
export const SPEECH_RMS = 0.006

const wordsOf = (phrase: string): string[] => phrase.toLowerCase().match(/[a-z0-9]+(?:'[a-z]+)?/g) ?? []

/** The recogniser normalises the level over the whole file, so long silences would make it hear words in noise. */
function withoutSilentEnds(samples: Int16Array): Int16Array {
  const loud: number[] = []
  for (let at = 0; at < samples.length; at += WINDOW_SAMPLES)
    if (rmsOf(samples.subarray(at, at + WINDOW_SAMPLES)) >= SPEECH_RMS) loud.push(at)
  if (loud.length === 0) return new Int16Array()
  return samples.subarray(Math.max(0, loud[0]! - MARGIN_SAMPLES), loud.at(-1)! + MARGIN_SAMPLES)
}

async function readDictionary(): Promise<Map<string, string[]>> {
  await ensureSpeechPrograms()
  const linesByWord = new Map<string, string[]>()
  for (const line of (await readFile(join(MODEL_FOLDER, 'cmudict-en-us.dict'), 'utf8')).split('\n')) {
    // Further pronunciations are listed as "word(2)".
    const word = line.slice(0, line.search(/[( ]/))
    linesByWord.set(word, [...(linesByWord.get(word) ?? []), line])
  }
  return linesByWord
}

export type Recogniser = ReturnType<typeof createRecogniser>

/** Recognises the words of the listed phrases, in any order. The full English model is too inexact for tests. */
export function createRecogniser() {
  /** Each phrase as it was written, by its words. */
  const phrases = new Map<string, string>()
  let dictionary: Promise<Map<string, string[]>> | undefined

  function addPhrases(...added: string[]): void {
    for (const phrase of added) if (wordsOf(phrase).length > 0) phrases.set(wordsOf(phrase).join(' '), phrase)
  }
  addPhrases(...PRACTICE_PHRASES)

  async function pronunciations(words: Set<string>): Promise<string> {
    dictionary ??= readDictionary()
    const known = await dictionary.catch((error) => {
      dictionary = undefined
      throw error
    })
    for (const word of words) if (!known.has(word)) known.set(word, [`${word} ${await phonesOf(word)}`])
    return [...words].flatMap((word) => known.get(word)!).join('\n')
  }

  function decode(samples: Int16Array): Promise<string> {
    const expected = [...phrases.keys()].map(wordsOf)
    return inTempFolder(async (folder) => {
      const file = (name: string) => join(folder, name)
      await Promise.all([
        writeFile(file('words.dict'), `${await pronunciations(new Set(expected.flat()))}\n`),
        writeFile(file('phrases.lm'), buildLanguageModel(expected)),
        writeFile(file('sound.raw'), bytesOf(samples)),
        writeFile(file('list'), 'sound\n'),
      ])
      const options = {
        hmm: join(MODEL_FOLDER, 'en-us'),
        dict: file('words.dict'),
        lm: file('phrases.lm'),
        ctl: file('list'),
        cepdir: folder,
        cepext: '.raw',
        adcin: 'yes',
        dither: 'yes',
        remove_silence: 'no',
        hyp: file('heard'),
        logfn: '/dev/null',
      }
      const args = Object.entries(options).flatMap(([name, value]) => [`-${name}`, value])
      await runProgram(SPEECH_PACKAGES.pocketsphinx, args)
      // The line ends with the file's name and the score in brackets.
      return (await readFile(file('heard'), 'utf8')).split('(')[0]!.trim()
    })
  }

  return {
    addPhrases,

    /** A listed phrase comes back with its capitals and punctuation. The text is empty when nobody spoke. */
    async recognise(sound: Sound): Promise<string> {
      const samples = withoutSilentEnds(resample(sound, RATE))
      const words = samples.length > 0 ? await decode(samples) : ''
      return (phrases.get(words) ?? words).replace(/^[a-z]/, (first) => first.toUpperCase())
    },
  }
}
