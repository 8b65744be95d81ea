import { tokens } from '../../names/similarity.ts'

const FILLER = new Set(
  'the this that current front open window tab page site form app chat conversation channel thread group'.split(
    ' ',
  ),
)

/** The words of a destination's name that tell it from others. */
export const destinationWords = (name: string): string[] => tokens(name).filter((word) => !FILLER.has(word))
