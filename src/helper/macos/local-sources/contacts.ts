import { isMessageAddress } from '../../../shared/connectors/message-address.ts'
import { numberOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { isSameAddress } from './messages/addresses.ts'
import { type Op, searchWords } from './op.ts'
import type { RunScript } from './run-script.ts'
import { CONTACTS_SCRIPT } from './scripts/contacts.ts'

const MAX_CONTACTS = 25
/** A birthday without a year has this one, or a huge number. */
const NO_YEAR = 1604
/** As Contacts stores them, whatever the user's language is. */
const MOBILE_LABEL = /^(?:_\$!<)?(?:mobile|iphone)(?:>!\$_)?$/i

interface Labelled {
  label: string
  storedLabel: string
  value: string
}

export interface Person {
  name: string
  nickname: string
  company: string
  phones: Labelled[]
  emails: Labelled[]
  addresses: Labelled[]
  birthday: number[]
}

const pad = (value: number) => String(value).padStart(2, '0')

/** "1988-03-05", or "--03-05" without the year. */
function birthdayText([year = 0, month = 0, day = 0]: number[]): string {
  if (!(month >= 1 && month <= 12 && day >= 1 && day <= 31)) return ''
  return `${year > NO_YEAR && year < 10_000 ? year : '-'}-${pad(month)}-${pad(day)}`
}

const withLabels = (rows: readonly Labelled[]) =>
  rows.flatMap(({ label, storedLabel, value }) =>
    value
      ? { ...(label && { label }), value, ...(MOBILE_LABEL.test(storedLabel) && { mobile: true as const }) }
      : [],
  )

/** The numbers and the mail addresses of a person. */
export const addressesOf = ({ phones, emails }: Person): string[] =>
  [...phones, ...emails].map(({ value }) => value)

/** Returns the people whose names, companies or nicknames have all the words; without any, all of them. */
export const readPeople = async (runScript: RunScript, words: readonly string[]): Promise<Person[]> =>
  (await runScript(CONTACTS_SCRIPT, 'people', { words })) as Person[]

async function search(runScript: RunScript, query: unknown): Promise<Person[]> {
  const said = String(query ?? '')
  const owners = isMessageAddress(said)
    ? (await readPeople(runScript, [])).filter((each) =>
        addressesOf(each).some((own) => isSameAddress(own, said)),
      )
    : []
  // A company's name may be a number.
  return owners.length > 0 ? owners : readPeople(runScript, searchWords(query))
}

export const createContactOps = (runScript: RunScript): Record<string, Op> => ({
  async contacts_search({ query, limit }) {
    const found = await search(runScript, query)
    const max = numberOr(limit, MAX_CONTACTS)
    return {
      contacts: found
        .slice(0, max)
        .map(({ name, nickname, company, phones, emails, addresses, birthday }) => ({
          name,
          ...presentFields({
            nickname,
            company,
            phones: withLabels(phones),
            emails: withLabels(emails),
            addresses: withLabels(addresses),
            birthday: birthdayText(birthday),
          }),
        })),
      truncated: found.length > max,
    }
  },
})
