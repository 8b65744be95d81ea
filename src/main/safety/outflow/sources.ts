import { type Copy, createCopyIndex } from './copy-index.ts'
import { type Letters, lettersOf } from './letters.ts'

/**
 * "public" is what a web search or the fetch of a public page returned, "printed" what a program wrote to a terminal, and
 * "said" the user's own words. Everything else is "private": apps, the screen, browser tabs, files, memory, connected
 * services.
 */
export type SourceKind = 'private' | 'printed' | 'public' | 'said'

export interface Source {
  kind: SourceKind
  place: string
  /** In lower case. */
  text: string
  /** The position of its first letter among all that was read. */
  start: number
  /** How many of its letters stand before each of its line breaks. */
  breaks: readonly number[]
}

export interface SourcedCopy extends Copy {
  source: Source
}

export type Sources = ReturnType<typeof createSources>

/** A text with the parts of it that were read before. */
export interface Traced {
  letters: Letters
  copies: SourcedCopy[]
}

/** Keeps all that was read, and tells where parts of a text come from. */
export function createSources() {
  const index = createCopyIndex()
  const sources: Source[] = []
  const known = new Set<string>()

  function sourceAt(position: number): Source {
    let [low, high] = [0, sources.length - 1]
    while (low < high) {
      const middle = Math.ceil((low + high) / 2)
      if (sources[middle]!.start <= position) low = middle
      else high = middle - 1
    }
    return sources[low]!
  }

  return {
    wordsIn: index.wordsIn,

    /** Returns false for a text that is known already: the same screen is read many times. */
    add(text: string, { kind, place }: Pick<Source, 'kind' | 'place'>): boolean {
      const key = `${kind} ${place}\n${text}`
      if (known.has(key)) return false
      known.add(key)
      const letters = lettersOf(text)
      sources.push({
        kind,
        place,
        text: text.toLowerCase(),
        start: index.add(letters),
        breaks: letters.breaks,
      })
      return true
    },

    /** Returns nothing for a text that repeats itself so often that its origin can't be told. */
    trace(text: string): Traced | undefined {
      const letters = lettersOf(text)
      const copies = index.copiesIn(letters)
      return copies && { letters, copies: copies.map((copy) => ({ ...copy, source: sourceAt(copy.at) })) }
    },

    /** Whether something that was read names the place. It may also order to send something there. */
    isNamed: (place: string): boolean =>
      sources.some(
        (source) => source.kind !== 'said' && (source.place === place || namesPlace(source, place)),
      ),

    /** What was read at each place, such as a file. */
    texts: (): readonly Pick<Source, 'place' | 'text'>[] => sources,

    /** Whether something private was read anywhere else. */
    hasPrivateBeside: (place: string): boolean =>
      sources.some((source) => isPrivate(source) && source.place !== place),
  }
}

export const namesPlace = ({ text }: Source, place: string): boolean => text.includes(place)

export const isPrivate = ({ kind }: Source): boolean => kind === 'private' || kind === 'printed'
