/** Reads a name such as `CN="Example, Inc.", O=Example` into its attributes. */
export function parseDn(name: string): Map<string, string> {
  const attributes = new Map<string, string>()
  // Trims the outer spaces, then reads character by character. While attribute is undefined, text
  // collects a key, and after that a value.
  const characters = name.trim()
  let quoted = false
  let attribute: string | undefined
  let text = ''

  function endPair() {
    // Text without an equals sign is dropped, and a repeated attribute keeps its last value.
    if (attribute !== undefined) attributes.set(attribute, text)
    attribute = undefined
    text = ''
  }

  for (let at = 0; at < characters.length; at++) {
    const character = characters[at]!
    // Quotes are not part of the value. Between them separators, spaces and backslashes are plain
    // text.
    if (character === '"') quoted = !quoted
    else if (quoted) text += character
    else if (character === '\\') {
      // Two hex digits give one character, so \2e is a dot and \F8 is ø. Any other escaped
      // character stands for itself.
      const code = /^[\da-f]{2}/i.exec(characters.slice(at + 1, at + 3))?.[0]
      text += code ? String.fromCharCode(Number.parseInt(code, 16)) : (characters[at + 1] ?? '')
      at += code ? 2 : 1
    } else if (character === '=' && attribute === undefined) {
      // Later equals signs belong to the value: O=A=B gives A=B.
      attribute = text
      text = ''
    } else if (',;+'.includes(character)) endPair()
    else if (character === ' ') {
      // Looks past the whole run of spaces to tell padding from spaces within a value, which are
      // kept in full.
      let end = at
      while (characters[end] === ' ') end++
      const next = characters[end]
      const isPadding =
        text === '' ||
        next === undefined ||
        next === ',' ||
        next === ';' ||
        next === (attribute === undefined ? '=' : '+')
      if (!isPadding) text += characters.slice(at, end)
      // The loop's own step then lands on the character after the spaces.
      at = end - 1
    } else text += character
  }
  endPair()
  return attributes
}

/** Whether a certificate's subject is one of the publishers: a common name, or some of its attributes. */
export function publisherMatches(subject: string, publisherNames: readonly unknown[]): boolean {
  const attributes = parseDn(subject)
  return publisherNames.some((name) => {
    if (typeof name !== 'string' || name === '') return false
    const wanted = [...parseDn(name)]
    // A publisher without attributes is a plain common name and must match exactly, including
    // case.
    if (wanted.length === 0) return attributes.get('CN') === name
    // The subject may have more attributes than the publisher asks for, but must have all of
    // those.
    return wanted.every(([attribute, value]) => attributes.get(attribute) === value)
  })
}
