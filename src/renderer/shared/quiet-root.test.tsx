/*
 * Checks that a quiet root still handles clicks while the container gets no listener for animation
 * rounds.
 */
import { expect, it, vi } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { createQuietRoot } from './quiet-root.ts'

it('takes clicks without listening for the rounds of animations', async () => {
  const container = document.createElement('div')
  // Must come before the root is created, which binds the container's current listener method. The
  // spy then sees only the types that are let through.
  const listen = vi.spyOn(container, 'addEventListener')
  const onClick = vi.fn()
  document.body.append(container)
  const root = createQuietRoot(container)
  root.render(<button type="button" onClick={onClick} />)
  await soon.passes(() => container.querySelector('button')!.click())
  expect(onClick).toHaveBeenCalledOnce()
  const types = listen.mock.calls.map(([type]) => type)
  expect([types.includes('animationend'), types.includes('animationiteration')]).toEqual([true, false])
  root.unmount()
  container.remove()
})
