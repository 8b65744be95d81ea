/*
 * Answers what the contacts know of a person: one field, the birthday, or all of it. The search
 * result is narrowed by peopleCalled and then by hasField, so factOf can count on the field being
 * there. Up to MAX_PEOPLE people are told and shown as cards, and the rest are only counted.
 * valuesOf is the shared way to the phones, emails and addresses of a row.
 */
import type { ContactAsk, ContactField } from '../../../../shared/asks/local-sources/contact-ask.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { listWords } from '../../../../shared/util/words.ts'
import { type Person, peopleCalled } from '../people-called.ts'
import type { LocalAnswer, SourceReads } from './answer.ts'

const MAX_PEOPLE = 3
/**
 * `rows` is the key in the contact's row, `noun` the word in the sentence. The order is also the
 * order in which an ask for "all" tells them.
 */
const FIELDS: Record<Exclude<ContactField, 'birthday' | 'all'>, { rows: string; noun: string }> = {
  phone: { rows: 'phones', noun: 'number' },
  email: { rows: 'emails', noun: 'email address' },
  address: { rows: 'addresses', noun: 'address' },
}

/**
 * Entries without a value are dropped, so a length above zero means that there is something to
 * tell.
 */
const valuesOf = (row: JsonObject, rows: string) =>
  objectsOf(row[rows])
    .map(({ label, value }) => ({
      label: trimmedText(label, 40).toLowerCase(),
      value: trimmedText(value, 200),
    }))
    .filter(({ value }) => value)

/** "March 5"; the year of birth stays out of it, because many contacts have none. */
function birthdayOf(row: JsonObject): string {
  // Only the end of the text is matched, so a date with or without a year gives its month and day.
  const [, month, day] = /(\d\d)-(\d\d)$/.exec(trimmedText(row.birthday)) ?? []
  if (!month) return ''
  // The year 2000 is a leap year, so February 29 stays February 29 rather than turning into March
  // 1.
  return new Date(2000, Number(month) - 1, Number(day)).toLocaleDateString('en-US', {
    month: 'long',
    day: 'numeric',
  })
}

function hasField({ row }: Person, field: ContactField): boolean {
  if (field === 'all') return true
  return field === 'birthday' ? birthdayOf(row) !== '' : valuesOf(row, FIELDS[field].rows).length > 0
}

function factOf({ name, row }: Person, field: ContactField): string {
  if (field === 'birthday') {
    return `${name}'s birthday is on ${birthdayOf(row)}`
  }
  if (field === 'all') {
    // Takes the first value of each kind; the empty array makes flatMap leave out a kind that is
    // missing.
    const known = Object.values(FIELDS).flatMap(({ rows }) => valuesOf(row, rows)[0]?.value ?? [])
    return known.length > 0 ? `${name}: ${known.join(', ')}` : `${name} is in your contacts, with only a name`
  }
  const { rows, noun } = FIELDS[field]
  // With the label: the number may be another one than the "mobile number" that was asked for.
  const values = valuesOf(row, rows).map(({ label, value }) => (label ? `${value} (${label})` : value))
  // One value gives "number is"; several give "numbers are", or "addresses are" for a noun that
  // already ends in "s".
  const is = values.length === 1 ? ' is' : `${noun.endsWith('s') ? 'es' : 's'} are`
  return `${name}'s ${noun}${is} ${listWords(values)}`
}

function embedOf({ name, row }: Person) {
  const first = (rows: string) => valuesOf(row, rows)[0]?.value
  return {
    kind: 'contact' as const,
    name,
    ...presentFields({
      company: trimmedText(row.company, 80),
      phone: first('phones')?.slice(0, 40),
      email: first('emails'),
      location: first('addresses'),
    }),
  }
}

/** Returns undefined when the contacts lack the person or what was asked of them, which memory may know. */
export async function answerFromContacts(
  { read }: SourceReads,
  { name: said, field }: ContactAsk,
): Promise<LocalAnswer | undefined> {
  const { contacts } = await read('contacts_search', { query: said, limit: 50 })
  const people = peopleCalled(said, contacts).filter((person) => hasField(person, field))
  if (people.length === 0) return undefined
  const shown = people.slice(0, MAX_PEOPLE)
  const more =
    people.length > shown.length ? ` ${people.length - shown.length} more are in your contacts.` : ''
  const [only] = shown
  // Birthdays and "all" offer nothing further to copy. `only` is there because an empty list has
  // returned above.
  const copied = field === 'birthday' || field === 'all' ? [] : valuesOf(only!.row, FIELDS[field].rows)
  return {
    text: `${shown.map((person) => factOf(person, field)).join('. ')}.${more}`,
    embeds: shown.map(embedOf),
    // The card itself copies the first one.
    ...(shown.length === 1 &&
      copied.length > 1 && {
        copyTargets: copied.slice(0, 3).map(({ label, value }) => ({
          kind: 'value' as const,
          text: value,
          label: label || FIELDS[field as keyof typeof FIELDS].noun,
        })),
      }),
  }
}
