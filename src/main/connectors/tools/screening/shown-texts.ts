import { asObject } from '../../../../shared/util/json.ts'
import type { ListedTool } from '../../contract/session.ts'

interface ShownTexts {
  /** Without repetitions. */
  texts: string[]
  /** In lower case, with the names of the other members of the schema. */
  argumentNames: ReadonlySet<string>
}

/** Returns all that a model may be shown of a tool. */
export function shownTexts({ description, title, annotations, inputSchema }: ListedTool): ShownTexts {
  const texts = new Set([description ?? '', title ?? '', annotations?.title ?? ''])
  const names = new Set<string>()
  const collect = (value: unknown): void => {
    if (typeof value === 'string') texts.add(value)
    else if (Array.isArray(value)) value.forEach(collect)
    else
      for (const [name, member] of Object.entries(asObject(value) ?? {})) {
        names.add(name.toLowerCase())
        texts.add(name)
        collect(member)
      }
  }
  collect(inputSchema)
  return { texts: [...texts].filter((text) => text.trim()), argumentNames: names }
}
