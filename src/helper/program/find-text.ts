interface Named {
  label: string
  /** The address of the page that holds it. */
  document: string | undefined
}

const WEB_PAGE = /^(?:https?|file):/

/**
 * Finds the element to scroll to for a text, which is in lower case. Elements of a web page come first: the browser's
 * address field can have the name of a form's field.
 */
export function findText<Element extends Named>(
  elements: readonly Element[],
  text: string,
): { found: Element; exact: boolean } | undefined {
  const inPage = elements.filter(({ document = '' }) => WEB_PAGE.test(document))
  for (const rows of [inPage, elements]) {
    const exact = rows.find(({ label }) => label.trim().toLowerCase() === text)
    const found = exact ?? rows.find(({ label }) => label.toLowerCase().includes(text))
    if (found) return { found, exact: exact !== undefined }
  }
  return undefined
}
