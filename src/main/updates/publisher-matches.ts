import { parseDn } from 'builder-util-runtime'

/** Whether a certificate's subject is one of the publishers: a common name, or some of its attributes. */
export function publisherMatches(subject: string, publisherNames: readonly unknown[]): boolean {
  const attributes = parseDn(subject)
  return publisherNames.some((name) => {
    if (typeof name !== 'string' || name === '') return false
    const wanted = [...parseDn(name)]
    if (wanted.length === 0) return attributes.get('CN') === name
    return wanted.every(([attribute, value]) => attributes.get(attribute) === value)
  })
}
