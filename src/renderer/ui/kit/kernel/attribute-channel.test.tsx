/*
 * Writes to one input through two channels, to show whose value survives each write.
 */
import { expect, it } from 'vitest'
import { writeChannel } from './attribute-channel.ts'

it('changes and removes what channels wrote, and leaves what the author wrote', () => {
  const el = document.createElement('input')
  el.title = 'Author'
  writeChannel(el, { title: 'Kit', id: 'one', 'aria-invalid': 'true' }, 'field')
  expect(el.outerHTML).toBe('<input title="Author" id="one" aria-invalid="true">')

  writeChannel(el, { id: 'two' }, 'other')
  expect(el.id).toBe('two')
  el.setAttribute('aria-invalid', 'grammar')
  // 'grammar' matches no channel's record, so it counts as the author's. The id is now 'two', so
  // only 'other' may remove it.
  writeChannel(el, {}, 'field')
  writeChannel(el, {}, 'other')
  expect(el.outerHTML).toBe('<input title="Author" aria-invalid="grammar">')
})
