import { scriptOf } from './script.ts'

/** Reads the contacts. It must not fetch their notes: without an entitlement of Apple's, that fails. */
export const CONTACTS_SCRIPT = scriptOf(String.raw`
ObjC.import('Contacts')

const KEYS = ['givenName', 'familyName', 'nickname', 'organizationName', 'phoneNumbers', 'emailAddresses', 'postalAddresses', 'birthday']
const status = () => Number($.CNContactStore.authorizationStatusForEntityType(0))

const labelled = (list, read) =>
  listOf(list).map((row) => ({
    label: row.label.isNil() ? '' : text($.CNLabeledValue.localizedStringForLabel(row.label)),
    storedLabel: row.label.isNil() ? '' : text(row.label),
    value: read(row.value),
  }))
const addressOf = (value) =>
  ['street', 'postalCode', 'city', 'state', 'country']
    .map((part) => text(value[part]).replace(/\s*\n\s*/g, ', '))
    .filter(Boolean)
    .join(', ')
const birthdayOf = (date) => (date.isNil() ? [] : [date.year, date.month, date.day].map((part) => Number(part)))

const ops = {
  status,
  request() {
    let isAnswered = false
    if (status() === 0)
      $.CNContactStore.alloc.init.requestAccessForEntityTypeCompletionHandler(0, () => {
        isAnswered = true
      })
    // The block isn't called on every system.
    wait(() => isAnswered || status() !== 0, 55)
    return status()
  },
  /** Each word must begin one of the contact's, so that "Ann" doesn't find "Joanna". "ONeill" finds "O'Neill". */
  people({ words }) {
    // With 4, Jarn sees those that the user has chosen.
    if (status() < 3) return { error: 'contacts_off' }
    const found = []
    const fits = (names) => {
      const written = plain(names.join(' '))
      const known = (written + ' ' + written.replace(/['’]/g, '')).split(/[^\p{L}\p{N}]+/u)
      return words.every((word) => known.some((each) => each.startsWith(plain(word))))
    }
    const request = $.CNContactFetchRequest.alloc.initWithKeysToFetch($(KEYS))
    const isRead = $.CNContactStore.alloc.init.enumerateContactsWithFetchRequestErrorUsingBlock(request, $(), (person) => {
      const name = [text(person.givenName), text(person.familyName)].filter(Boolean).join(' ')
      const nickname = text(person.nickname)
      const company = text(person.organizationName)
      if (!fits([name, nickname, company])) return
      found.push({
        name: name || company || nickname,
        nickname,
        company: name ? company : '',
        phones: labelled(person.phoneNumbers, (value) => text(value.stringValue)),
        emails: labelled(person.emailAddresses, text),
        addresses: labelled(person.postalAddresses, addressOf),
        birthday: birthdayOf(person.birthday),
      })
    })
    return isTrue(isRead) ? found : { error: 'failed' }
  },
}
`)
