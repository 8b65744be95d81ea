import type { AtlasParam } from '../../../shared/atlas/document.ts'

const VALUE_MAX = 4000
const PLACEHOLDER = /\{([A-Za-z_]\w{0,39})\}/g
const ONE_PLACEHOLDER = /^\{([A-Za-z_]\w{0,39})\}$/
const QUERY_PAIR = /([?&])[\w.-]+=\{([A-Za-z_]\w{0,39})\}/g
const WORD = /"([^"]*)"|'([^']*)'|(\S+)/g

export type ParamValues = Readonly<Record<string, string>>

interface Refusal {
  ok: false
  reason: 'bad-param' | 'missing-param' | 'no-target'
  param?: string
}

/** Collects the first parameter of each kind that stops the filling. */
class Fill {
  readonly #params: ParamValues
  readonly #required: ReadonlySet<string>
  missing: string | undefined
  bad: string | undefined

  constructor(params: ParamValues, declared: readonly AtlasParam[]) {
    this.#params = params
    this.#required = new Set(declared.filter(({ required }) => required).map(({ name }) => name))
  }

  /** Returns undefined for a value that is missing or refused. */
  value(name: string): string | undefined {
    const given = Object.hasOwn(this.#params, name) ? this.#params[name]!.trim() : ''
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are refused
    const isUsable = given.length <= VALUE_MAX && !/[\0-\x08\x0b\x0c\x0e-\x1f\x7f]/.test(given)
    if (!given) this.missing ??= name
    else if (!isUsable) this.bad ??= name
    return given && isUsable ? given : undefined
  }

  /** Whether a placeholder may be left out. */
  isOptional = (name: string) => !this.#params[name]?.trim() && !this.#required.has(name)

  refusal(): Refusal | undefined {
    if (this.bad) return { ok: false, reason: 'bad-param', param: this.bad }
    return this.missing ? { ok: false, reason: 'missing-param', param: this.missing } : undefined
  }
}

/** Fills a link. Query pairs of optional parameters without a value are left out. */
export function fillAtlasUrl(
  template: string,
  params: ParamValues,
  declared: readonly AtlasParam[],
): { ok: true; value: string; used: string[] } | Refusal {
  const fill = new Fill(params, declared)
  const used: string[] = []
  const value = template
    .replace(QUERY_PAIR, (pair, sign, name) => (fill.isOptional(name) ? (sign === '?' ? '?' : '') : pair))
    .replace(PLACEHOLDER, (_, name) => {
      const text = fill.value(name)
      if (text === undefined) return ''
      used.push(name)
      return encodeURIComponent(text.toWellFormed())
    })
    .replace('?&', '?')
    .replace(/[?&]$/, '')
  return fill.refusal() ?? { ok: true, value, used }
}

/**
 * Splits a command line into the program and its arguments and fills these. A value is never split, and never becomes an
 * option of the program.
 */
export function fillAtlasCommand(
  template: string,
  params: ParamValues,
  declared: readonly AtlasParam[],
): { ok: true; argv: string[] } | Refusal {
  const fill = new Fill(params, declared)
  const argv: string[] = []
  for (const [, double, single, bare] of template.matchAll(WORD)) {
    const word = double ?? single ?? bare!
    const only = ONE_PLACEHOLDER.exec(word)?.[1]
    if (only && fill.isOptional(only)) continue
    const filled = word.replace(PLACEHOLDER, (_, name) => fill.value(name) ?? '')
    if (filled.startsWith('-') && word.startsWith('{')) fill.bad ??= /\w+/.exec(word)![0]
    argv.push(filled)
  }
  return fill.refusal() ?? (argv.length > 0 ? { ok: true, argv } : { ok: false, reason: 'no-target' })
}

/** The run arguments of a script: the value of each declared parameter, "" for an optional one without a value. */
export function fillAtlasScript(
  params: ParamValues,
  declared: readonly AtlasParam[],
): { ok: true; args: string[] } | Refusal {
  const fill = new Fill(params, declared)
  const args = declared.map(({ name }) => (fill.isOptional(name) ? '' : (fill.value(name) ?? '')))
  return fill.refusal() ?? { ok: true, args }
}
