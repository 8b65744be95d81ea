import type { KeyboardEvent, MouseEvent } from 'react'

/** Whether this is a further click of a double click, whose first one has been answered. */
export const isFurtherClick = ({ detail }: Pick<MouseEvent, 'detail'>): boolean => detail > 1

/** Keeps a held Enter from pressing the button below it again and again. */
export function ignoreHeldEnter(event: KeyboardEvent): void {
  if (event.repeat && event.key === 'Enter') event.preventDefault()
}
