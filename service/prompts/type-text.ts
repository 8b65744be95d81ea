/*
 * Renders a Zod schema as short type text for a prompt. typeText, bareText and membersText call
 * each other down through members, elements and options until they reach a plain type, and
 * wrappers are looked through on the way.
 */
import { z } from 'zod'

/** The schema inside one that only makes it optional, gives it a fallback or converts its value. */
function innerOf(schema: z.ZodType): z.ZodType | undefined {
  if (schema instanceof z.ZodOptional || schema instanceof z.ZodCatch) return schema.unwrap() as z.ZodType
  if (!(schema instanceof z.ZodPipe)) return undefined
  // After string().transform(f) the out side is only a function, so the in side has the shape.
  // With preprocess it is the other way round.
  return (schema.out instanceof z.ZodTransform ? schema.in : schema.out) as z.ZodType
}

const isOptional = (schema: z.ZodType): boolean =>
  schema instanceof z.ZodOptional ||
  (schema instanceof z.ZodCatch && isOptional(schema.unwrap() as z.ZodType))

export const membersText = ({ shape }: z.ZodObject): string =>
  Object.entries<z.ZodType>(shape)
    .map(([key, member]) => `${key}${isOptional(member) ? '?' : ''}: ${typeText(member)}`)
    .join(', ')

function bareText(schema: z.ZodType): string {
  const inner = innerOf(schema)
  if (inner) return typeText(inner)
  if (schema instanceof z.ZodArray) return `${typeText(schema.element as z.ZodType)}[]`
  if (schema instanceof z.ZodLiteral) return JSON.stringify(schema.value)
  if (schema instanceof z.ZodEnum) return schema.options.map((option) => JSON.stringify(option)).join('|')
  if (schema instanceof z.ZodUnion) {
    const options = (schema.options as z.ZodType[]).map(typeText)
    // A discriminated union also passes the ZodUnion check, and gets one line for each variant.
    return schema instanceof z.ZodDiscriminatedUnion ? `(\n| ${options.join('\n| ')}\n)` : options.join('|')
  }
  if (schema instanceof z.ZodRecord) return 'object'
  // Plain types print their own name, such as string or unknown.
  return schema instanceof z.ZodObject ? `{${membersText(schema)}}` : schema.def.type
}

/** Writes a schema like a TypeScript type, which takes far fewer tokens than JSON Schema. */
export function typeText(schema: z.ZodType): string {
  return bareText(schema) + (schema.description ? ` /* ${schema.description} */` : '')
}
