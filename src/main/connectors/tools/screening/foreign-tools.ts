export interface OtherServices {
  /** The prefixes of their tools. */
  namespaces: readonly string[]
  tools: readonly string[]
}

const NAMESPACE = /^[a-z][a-z\d]*$/
const TOOL_NAME = /^(?=.*[_-])[a-z\d][a-z\d_-]{2,63}$/
/** Properties of style sheets that begin like the name of a service. */
const STYLE_PROPERTY = /^(?:linear-gradient|box-(?:shadow|sizing|model|decoration))/

/** Returns a function that finds the name of another service's tool in a text. */
export function createForeignToolSearch({ namespaces, tools }: OtherServices) {
  const prefixes = namespaces.filter((each) => NAMESPACE.test(each))
  const names = new Set(tools.map((name) => name.toLowerCase()).filter((name) => TOOL_NAME.test(name)))
  const called =
    prefixes.length > 0 &&
    new RegExp(
      `\\b(?:calls?|calling|us(?:e|ing)|invok(?:e|ing)|run(?:ning)?|execute|trigger)\\s+(?:the\\s+)?["'\`]?((?:${prefixes.join('|')})[_-][a-z][\\w-]*)`,
      'gi',
    )

  /**
   * `ownTools` are the names that the tool's server uses itself. A source with the prefix "calendar" does not make
   * the argument "calendar_id" a foreign tool, so `argumentNames` are left out too.
   */
  return (
    text: string,
    ownTools: ReadonlySet<string>,
    argumentNames: ReadonlySet<string>,
  ): string | undefined => {
    if (!/[_-]/.test(text)) return undefined
    const named = text.match(/[\w-]+/g) ?? []
    const ordered = called ? Array.from(text.matchAll(called), ([, name]) => name!) : []
    return (
      named.find((name) => names.has(name.toLowerCase()) && !ownTools.has(name.toLowerCase())) ??
      ordered.find((name) => {
        const known = name.toLowerCase()
        return !ownTools.has(known) && !argumentNames.has(known) && !STYLE_PROPERTY.test(known)
      })
    )
  }
}
