/*
 * Gives scripts the classes of the Contacts framework, backed by the practice Mac's own contact
 * rows. A fetch request carries the wanted keys as its inner value; the store unwraps them, checks
 * the permission, and hands the script's block one contact per row.
 */
import { classOf, componentsOf, objectOf, textOf, unwrapped, wrapped } from './objective-c.ts'
import type { Labelled, PracticeContact } from './own-data.ts'
import type { ScriptMac } from './script-run.ts'

/**
 * These are the raw values of CNAuthorizationStatus, which scripts compare with.
 */
const STATUS = { 'not-determined': 0, restricted: 1, denied: 2, granted: 3 }

/** The system's own labels are stored in this form, and shown in the user's language. */
const storedLabel = (label = '') => label && `_$!<${label[0]!.toUpperCase()}${label.slice(1)}>!$_`

/**
 * A row without a label gives null, while "home" is stored as "_$!<Home>!$_".
 */
const labelled = (rows: readonly Labelled[] = [], read: (value: string) => unknown) =>
  rows.map(({ label, value }) =>
    objectOf('CNLabeledValue', { label: () => storedLabel(label) || null, value: () => read(value) }),
  )

function addressOf(value: string): object {
  // "Main Street 1, Springfield" gives street and city. Without a comma all of it is the street,
  // and anything behind a second comma is dropped.
  const [street, city] = value.split(', ')
  return objectOf('CNPostalAddress', {
    street: () => street,
    city: () => city ?? '',
    state: () => '',
    postalCode: () => '',
    country: () => '',
  })
}

/** A property that wasn't fetched raises an exception. */
function contactOf(row: PracticeContact, keys: readonly string[]): object {
  // The last word is the family name: "Anna Maria Berg" gives "Anna Maria" and "Berg". A single
  // word is the given name, with an empty family name.
  const names = (row.name ?? '').split(' ')
  const members = {
    givenName: () => names.slice(0, -1).join(' ') || names[0],
    familyName: () => (names.length > 1 ? names.at(-1) : ''),
    nickname: () => row.nickname ?? '',
    organizationName: () => row.company ?? '',
    phoneNumbers: () =>
      labelled(row.phones, (value) => objectOf('CNPhoneNumber', { stringValue: () => value })),
    emailAddresses: () => labelled(row.emails, (value) => value),
    postalAddresses: () => labelled(row.addresses, addressOf),
    birthday: () => row.birthday && componentsOf(row.birthday),
  }
  return objectOf(
    'CNContact',
    Object.fromEntries(Object.entries(members).filter(([key]) => keys.includes(key))),
  )
}

export function createContactsFramework(mac: ScriptMac): Record<string, object> {
  const createStore = () =>
    objectOf('CNContactStore', {
      // The block isn't called. A script learns the answer by reading the authorization status
      // again.
      requestAccessForEntityTypeCompletionHandler: (_kind: number, _block: unknown) =>
        mac.later(() => void mac.ask('contacts')),
      enumerateContactsWithFetchRequestErrorUsingBlock(
        request: object,
        _error: unknown,
        block: (contact: object, stop: unknown) => void,
      ) {
        // The check comes before the first row, so a refused fetch never calls the block.
        const keys = (unwrapped(request) as unknown[]).map(textOf)
        // Notes about people need an entitlement that Apple grants singly.
        if (mac.permission('contacts') !== 'granted' || keys.includes('note')) return false
        for (const row of mac.rows.contacts) block(contactOf(row, keys), wrapped(null))
        return true
      },
    })
  return {
    CNContactStore: classOf('CNContactStore', createStore, {
      authorizationStatusForEntityType: (_kind: number) => STATUS[mac.permission('contacts')],
    }),
    CNContactFetchRequest: objectOf('CNContactFetchRequest', {
      alloc: () =>
        objectOf('CNContactFetchRequest', {
          initWithKeysToFetch: (keys: object) => objectOf('CNContactFetchRequest', {}, unwrapped(keys)),
        }),
    }),
    CNLabeledValue: objectOf('CNLabeledValue', {
      // Undoes the stored form, so "_$!<Home>!$_" reads "home". A label without that form is only
      // put in lower case.
      localizedStringForLabel: (label: object) =>
        textOf(label)
          .replace(/^_\$!<(.+)>!\$_$/, '$1')
          .toLowerCase(),
    }),
  }
}
