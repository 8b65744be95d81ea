/** `{name}`; `{+name}` keeps the value's own "/" and "?" in a link. */
const PARAM_RE = /\{(\+?)([a-z][a-z\d_]*)\}/g

export type SkillParams = Readonly<Record<string, string | undefined>>

/** The parameters that the texts inside a value name. */
export const parameterNames = (value: unknown): string[] => [
  ...new Set([...JSON.stringify(value).matchAll(PARAM_RE)].map(([, , name]) => name!)),
]

/** Puts parameters into a text or a link. Returns null when one is missing or empty. */
export function fill(template: string, params: SkillParams, mode: 'text' | 'url'): string | null {
  let isComplete = true
  const filled = template.replace(PARAM_RE, (_, whole: string, name: string) => {
    const value = Object.hasOwn(params, name) ? params[name] : undefined
    if (!value) isComplete = false
    if (!value || mode === 'text') return value ?? ''
    return whole ? encodeURI(value) : encodeURIComponent(value)
  })
  return isComplete ? filled : null
}

/** Fills every text inside a value. Returns null when a parameter is missing anywhere. */
export function fillDeep(value: unknown, params: SkillParams): unknown {
  if (typeof value === 'string') return fill(value, params, 'text')
  if (typeof value !== 'object' || value === null) return value
  const filled = Object.entries(value).map(([key, each]) => [key, fillDeep(each, params)] as const)
  if (filled.some(([, each]) => each === null)) return null
  return Array.isArray(value) ? filled.map(([, each]) => each) : Object.fromEntries(filled)
}
