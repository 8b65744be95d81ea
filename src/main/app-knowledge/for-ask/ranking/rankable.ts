import { normText } from '../../../../shared/util/norm-text.ts'
import { knowledgeTerms } from './terms.ts'

/** The texts of a row by which it is found. */
export interface RankFields {
  /** The row's names, the main one first. */
  keys: readonly string[]
  name: readonly string[]
  body: readonly string[]
  /** What may follow the name when the row is typed as a command. */
  args?: readonly string[]
}

/** A row with its words, which are read once and not for each query. */
export interface Rankable<Row> {
  row: Row
  literalKeys: readonly string[]
  keys: readonly string[]
  nameTerms: ReadonlySet<string>
  bodyTerms: ReadonlySet<string>
  args: ReadonlySet<string>
}

/** "readTable" and "read_table" as "read table". */
export const nameWords = (name: string): string =>
  name.replace(/([\p{Ll}\d])(\p{Lu})/gu, '$1 $2').replace(/[_./()-]+/g, ' ')

export function rankable<Row>(row: Row, { keys, name, body, args = [] }: RankFields): Rankable<Row> {
  return {
    row,
    literalKeys: keys.map((key) => key.trim().toLowerCase()),
    keys: keys.map(normText).filter(Boolean),
    nameTerms: knowledgeTerms(name.map(nameWords).join(' ')),
    bodyTerms: knowledgeTerms(body.join(' ')),
    args: new Set(args.flatMap((each) => normText(each).split(' '))),
  }
}
