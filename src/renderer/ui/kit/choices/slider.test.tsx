import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Slider } from './slider.tsx'

const input = () => document.querySelector('input')!

function Volume({ disabled, onCommit }: { disabled?: boolean; onCommit(value: number): void }) {
  const [value, setValue] = useState(50)
  return (
    <div style={{ width: 200 }}>
      <Slider
        aria-label="Volume"
        disabled={disabled}
        value={value}
        onValueChange={setValue}
        onValueCommit={onCommit}
      />
    </div>
  )
}

it('commits once for a run of keys, and at once for a change without a key', async () => {
  const onCommit = vi.fn()
  await render(<Volume onCommit={onCommit} />)
  input().focus()
  await userEvent.keyboard('{ArrowRight>3/}')
  expect(onCommit.mock.calls).toEqual([[53]])
  // As assistive technology does it.
  input().stepUp()
  input().dispatchEvent(new Event('input', { bubbles: true }))
  expect(onCommit.mock.calls).toEqual([[53], [54]])
})

it('ends a drag and commits its value when it is disabled meanwhile', async () => {
  const onCommit = vi.fn()
  const view = await render(<Volume onCommit={onCommit} />)
  const track = document.querySelector<HTMLElement>('[data-slot="slider"]')!
  const { left, width } = track.getBoundingClientRect()
  // A pointer that the page made up can't be captured.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
  const at = (value: number, type: string) => {
    const init = { bubbles: true, cancelable: true, pointerId: 1, pointerType: 'mouse', buttons: 1 }
    track.dispatchEvent(new PointerEvent(type, { ...init, clientX: left + (width * value) / 100 }))
  }
  at(20, 'pointerdown')
  await soon(() => input().value).toBe('20')
  await view.rerender(<Volume disabled onCommit={onCommit} />)
  expect(onCommit.mock.calls).toEqual([[20]])
  at(80, 'pointermove')
  at(80, 'pointerup')
  expect(input().value).toBe('20')
})
