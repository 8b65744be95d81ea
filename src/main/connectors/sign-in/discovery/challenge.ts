export interface Challenge {
  /** In lower case. */
  scheme: string
  /** By their names in lower case. */
  params: ReadonlyMap<string, string>
}

const PARAM = /(?<![^\s=,"])([^\s=,"]+)\s*=\s*(?:"((?:[^"\\]|\\.)*)"|([^\s,]+))/g

/** Reads how a server wants its callers to sign in. */
export function parseWwwAuthenticate(header: string | null | undefined): Challenge | undefined {
  const [start, scheme] = /^\s*([a-z][\w-]*)/i.exec(header ?? '') ?? []
  if (!header || !start || !scheme) return undefined
  const params = new Map<string, string>()
  for (const [, name, quoted, plain] of header.slice(start.length).matchAll(PARAM))
    params.set(name!.toLowerCase(), plain ?? quoted!.replace(/\\(.)/g, '$1'))
  return { scheme: scheme.toLowerCase(), params }
}
