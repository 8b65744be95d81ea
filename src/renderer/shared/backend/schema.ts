import { z } from 'zod'

// The pages' content security policy forbids the code that schemas are compiled into otherwise.
z.config({ jitless: true })

export { z }

/** A list that loses the items that are not as they should be; anything but a list is an empty one. */
export function validItems<Item extends z.ZodType>(item: Item) {
  return z
    .array(z.unknown())
    .catch([])
    .transform((items) => items.flatMap((each) => item.safeParse(each).data ?? []))
}
