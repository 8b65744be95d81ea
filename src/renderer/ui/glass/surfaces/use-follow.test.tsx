import { it, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { MEASURE_EVENT, useFollow } from './use-follow.ts'

let follow: ReturnType<typeof useFollow>

function Follower() {
  follow = useFollow()
  return <div id="host" style={{ position: 'absolute', width: 10, height: 10 }} />
}

it('has the glass measured again whenever its host has moved, also after a rest', async () => {
  await render(<Follower />)
  const host = document.querySelector<HTMLElement>('#host')!
  const measured = vi.fn()
  host.addEventListener(MEASURE_EVENT, measured)
  const count = () => measured.mock.calls.length
  follow(host)
  await soon(count).toBe(1)
  host.style.left = '5px'
  await soon(count).toBe(2)
  await new Promise((resolve) => setTimeout(resolve, 400))
  host.style.left = '9px'
  follow()
  await soon(count).toBe(3)
})
