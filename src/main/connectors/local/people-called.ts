import { nameWords } from '../../../shared/ranking/words.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { withoutAccents } from '../../../shared/util/without-accents.ts'

export interface Person {
  name: string
  /** As `contacts_search` returned it. */
  row: JsonObject
}

const wordsOf = (text: string) => nameWords(withoutAccents(text))

/** Whether the person has each word of the name. */
export function isCalled({ name, row }: Person, said: string): boolean {
  const own = wordsOf([name, trimmedText(row.nickname), trimmedText(row.company)].join(' '))
  return wordsOf(said).every((word) => own.includes(word))
}

/** Whom a name means among the contacts found for it. They also find "Benjamin" for "Ben". */
export function peopleCalled(said: string, contacts: unknown): Person[] {
  const found = objectsOf(contacts).flatMap((row) => {
    const name = trimmedText(row.name, 80)
    return name ? { name, row } : []
  })
  const called = found.filter((person) => isCalled(person, said))
  return called.length > 0 ? called : found
}
