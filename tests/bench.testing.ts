import type { Person } from '../practice/person.ts'
import type { Point } from '../src/platform/screen.ts'

/** Clicks the middle of an element of the practice Mac's screen. */
export async function click(person: Person, selector: string): Promise<void> {
  const script = `(({ x, y, width, height }) => ({ x: x + width / 2, y: y + height / 2 }))(document.querySelector('${selector}').getBoundingClientRect())`
  await person.call('click', (await person.call('run', { script })) as Point)
}
