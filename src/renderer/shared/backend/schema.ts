import { z } from 'zod'

// The pages' content security policy forbids the code that schemas are compiled into otherwise.
z.config({ jitless: true })

export { z }

/** A list schema that drops invalid items. Anything but a list becomes an empty one. */
export function validItems<Item extends z.ZodType>(item: Item) {
  return z
    .array(z.unknown())
    .catch([])
    .transform((items) => items.flatMap((each) => item.safeParse(each).data ?? []))
}
