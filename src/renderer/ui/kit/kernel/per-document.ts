/** Keeps one record for each document, made on first use. Everything that the kit shares across a page lives in these. */
export function perDocument<T>(make: (doc: Document) => T): (doc?: Document) => T {
  const records = new WeakMap<Document, T>()
  return (doc = document) => {
    if (!records.has(doc)) records.set(doc, make(doc))
    return records.get(doc)!
  }
}
