/*
 * Works out which address a message should go to from what the user typed. A number or mail
 * address is used as given, with a name added if the contacts offer just one. A name is searched
 * for, narrowed to people with a number, and resolved only if one person and one number remain;
 * otherwise the reply says what is unclear.
 */
import { isMessageAddress } from '../../../shared/connectors/message-address.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import type { MessageRecipient } from '../contract/local-sources.ts'
import { helperErrorText } from './error-text.ts'
import type { LocalHelper, LocalReply } from './helper.ts'
import { isCalled, type Person, peopleCalled } from './people-called.ts'

const MAX_FOUND = 50
const MAX_NAMED = 5
/** So few letters begin many names: "me" finds "Melanie". */
const SHORT = /^\s*\p{Script=Latin}{1,2}\s*$/u

const numbersOf = ({ row }: Person) =>
  objectsOf(row.phones).flatMap(({ label, value, mobile }) => {
    const number = trimmedText(value, 40)
    return number ? { number, label: trimmedText(label, 40), isMobile: mobile === true } : []
  })

/** "Ben Okafor: +44 7700 900456 (mobile), +44 20 7946 0958 (work)" */
const described = (person: Person) =>
  `${person.name}: ${numbersOf(person)
    .map(({ number, label }) => (label ? `${number} (${label})` : number))
    .join(', ')}`

/**
 * Returns the function that finds the number and the name of whom a message is for. It never rejects. `askForAccess` has
 * macOS ask for the contacts, unless the user has decided.
 */
export const createRecipientSearch =
  (helper: LocalHelper, askForAccess: () => Promise<unknown>) =>
  async (
    to: string,
    { isTurnedOff = false, signal }: { isTurnedOff?: boolean; signal?: AbortSignal | undefined } = {},
  ): Promise<MessageRecipient> => {
    const search = () => helper('contacts_search', { query: to, limit: MAX_FOUND }, signal)
    // The made-up failure lets a typed address pass below without a name, and its empty error
    // can't trigger the request for access.
    let reply: LocalReply = isTurnedOff ? { ok: false, error: '' } : await search()
    if (isMessageAddress(to)) {
      // Two matches leave the owner uncertain, so no name is given.
      const [owner, other] = objectsOf(reply.ok && reply.contacts)
      const name = other ? '' : trimmedText(owner?.name, 80)
      return { address: to, ...(name && { name }) }
    }
    if (isTurnedOff) return { unclear: 'Contacts is turned off in Connections.' }
    if (!reply.ok && reply.error === 'contacts_off') {
      // A rejection is ignored because the second search shows the outcome either way: if access
      // is still off, its failure becomes the text below.
      await askForAccess().catch(() => {})
      reply = await search()
    }
    if (!reply.ok) return { unclear: helperErrorText(reply, 'contacts_search') }
    const people = peopleCalled(to, reply.contacts).filter(
      (person) => numbersOf(person).length > 0 && (!SHORT.test(to) || isCalled(person, to)),
    )
    const [person, ...others] = people
    if (!person) return { unclear: 'The contacts have no number for this name.' }
    const numbers = numbersOf(person)
    const mobile = numbers.filter(({ isMobile }) => isMobile)
    // A sole number needn't be mobile. Among several, exactly one must be: 2 (work) and 3 (mobile)
    // give 3, while two mobiles leave `rest` filled and the result unclear.
    const [meant, ...rest] = numbers.length > 1 ? mobile : numbers
    if (meant && rest.length === 0 && others.length === 0) return { address: meant.number, name: person.name }
    return {
      unclear: 'The contacts have several numbers for this name.',
      found: people.slice(0, MAX_NAMED).map(described).join('\n'),
    }
  }
