import { z } from 'zod'

/** A list schema that drops invalid items. Anything but a list becomes an empty one. */
export function validItems<Item extends z.ZodType>(item: Item) {
  return z
    .array(z.unknown())
    .catch([])
    .transform((items) => items.flatMap((each) => item.safeParse(each).data ?? []))
}
