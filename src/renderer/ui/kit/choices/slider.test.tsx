/*
 * Drives the rendered slider with keys, made-up pointer events and form actions, then reads the
 * outcome from the native range inputs and from the change and commit callbacks. The value on
 * screen may lag behind an event, so such reads are polled with soon, while callbacks are checked
 * directly. Pointer places are worked out from the root's box, which lets the tests speak in
 * values instead of pixels.
 */
import '../../../shared/theme.css'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Field, FieldLabel } from '../forms/field.tsx'
import { Slider } from './slider.tsx'
import { createSliderController } from './slider-primitive.ts'

const inputs = () => [...document.querySelectorAll('input')]
const values = () => inputs().map(({ valueAsNumber }) => valueAsNumber)

/** Sends pointer events at values of a slider that goes from 0 to 100. */
function pointerOn(selector = '[data-slot="slider"]') {
  // A pointer that the page made up can't be captured.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
  // The box is measured once, so the returned function holds only while the slider keeps its place
  // and size.
  const root = document.querySelector<HTMLElement>('[data-slot="slider"]')!
  const { left, bottom, width, height } = root.getBoundingClientRect()
  const isUpright = root.dataset.orientation === 'vertical'
  return (type: string, value: number) => {
    // An upright slider grows from the bottom, so a higher value means a smaller clientY.
    const place = isUpright
      ? { clientX: left + 5, clientY: bottom - (height * value) / 100 }
      : { clientX: left + (width * value) / 100, clientY: bottom - 5 }
    const init = { bubbles: true, cancelable: true, pointerId: 1, pointerType: 'mouse', buttons: 1 }
    document.querySelector(selector)!.dispatchEvent(new PointerEvent(type, { ...init, ...place }))
  }
}

const reasons = (callback: ReturnType<typeof vi.fn>) =>
  callback.mock.calls.map(([value, { reason, thumb }]) => [value, reason, thumb])

// The held key fires three keydowns before its one keyup, which takes 50 to 53 with a single
// commit on release.
it('commits once for a run of keys, and at once for a change without a key', async () => {
  const onCommit = vi.fn()
  await render(<Slider aria-label="Volume" defaultValue={50} onValueCommit={onCommit} />)
  inputs()[0]!.focus()
  await userEvent.keyboard('{ArrowRight>3/}')
  // As assistive technology does it.
  inputs()[0]!.stepUp()
  // stepUp changes the input without firing an event, so the test sends the one that the slider
  // listens for.
  inputs()[0]!.dispatchEvent(new Event('input', { bubbles: true }))
  expect(reasons(onCommit)).toEqual([
    [53, 'step-key', 0],
    [54, 'accessibility-adjust', 0],
  ])
})

it('ends a drag and commits its value when it is disabled meanwhile', async () => {
  const onCommit = vi.fn()
  const slider = (disabled: boolean) => (
    <Slider aria-label="Volume" disabled={disabled} defaultValue={50} onValueCommit={onCommit} />
  )
  const view = await render(slider(false))
  const at = pointerOn()
  at('pointerdown', 20)
  // A press on the track moves the thumb at once, before any pointermove.
  await soon(values).toEqual([20])
  await view.rerender(slider(true))
  // Disabling cancels the drag, and its end commits what the press had set. The reason is still
  // track-press because no move followed.
  expect(reasons(onCommit)).toEqual([[20, 'track-press', 0]])
  at('pointermove', 80)
  at('pointerup', 80)
  // The gesture is over, so the later move and release change nothing.
  expect(values()).toEqual([20])
})

it('drags an upright thumb without a jump, and says what happened', async () => {
  const [onChange, onCommit] = [vi.fn(), vi.fn()]
  await render(
    <Slider
      aria-label="Level"
      orientation="vertical"
      defaultValue={40}
      step={10}
      onValueChange={onChange}
      onValueCommit={onCommit}
    />,
  )
  // The events start at the thumb itself, which makes the slider keep the distance between pointer
  // and thumb instead of jumping to the pointer.
  const at = pointerOn('[data-slot="slider-thumb"]')
  // 4 above the middle of the thumb.
  at('pointerdown', 44)
  at('pointermove', 72)
  // The press was 4 above the value, so 72 asks for 68, which snaps to 70 with step 10.
  await soon(values).toEqual([70])
  at('pointerup', 72)
  // A single change shows that the press alone left the value at 40.
  expect(reasons(onChange)).toEqual([[70, 'drag', 0]])
  expect(reasons(onCommit)).toEqual([[70, 'drag', 0]])
  // React may draw the thumb in its new place after the input has the value.
  const shareShown = () => {
    const thumb = document.querySelector('[data-slot="slider-thumb"]')!.getBoundingClientRect()
    const track = document.querySelector('[data-slot="slider-track"]')!.getBoundingClientRect()
    // The distance from the track's bottom to the middle of the thumb, as a share of the track's
    // height.
    return (track.bottom - thumb.top - thumb.height / 2) / track.height
  }
  await soon(shareShown).toBeCloseTo(0.7)
})

it('keeps its value while it is read-only, and takes its keys', async () => {
  await render(<Slider aria-label="Volume" readOnly defaultValue={50} />)
  const onKeyDown = vi.fn()
  document.addEventListener('keydown', onKeyDown, { once: true })
  inputs()[0]!.focus()
  await userEvent.keyboard('{ArrowRight}')
  // A read-only slider prevents the key's default before it gives up on the move, so the arrow
  // neither scrolls the page nor moves the native input.
  expect(onKeyDown.mock.calls[0]![0].defaultPrevented).toBe(true)
  expect(values()).toEqual([50])
  expect(inputs()[0]!.ariaReadOnly).toBe('true')
})

it('is named by its field, sent with its form and reset to its default value', async () => {
  const controller = createSliderController()
  await render(
    <form>
      <Field name="hours">
        <FieldLabel>Hours</FieldLabel>
        <Slider controller={controller} thumbLabels={['From', 'To']} max={24} defaultValue={[9, 17]} />
      </Field>
    </form>,
  )
  const form = document.querySelector('form')!
  const sent = () => new FormData(form).getAll('hours')
  await expect.element(document.querySelector<HTMLElement>('[role="group"]')).toHaveAccessibleName('Hours')
  // The values arrive out of order and are sorted to 20 and 22, so the form sends the lower one
  // first.
  expect(controller.setValue([22, 20])).toBe(true)
  await soon(sent).toEqual(['20', '22'])
  // The first thumb's native maximum is its neighbour's value, not the slider's 24.
  expect(inputs()[0]!.max).toBe('22')
  form.reset()
  await soon(sent).toEqual(['9', '17'])
})

// Without a controlled value, the slider corrects its own state when the range changes: 80 no
// longer fits and becomes 50.
it('pulls its value into a narrower range', async () => {
  const view = await render(<Slider aria-label="Volume" defaultValue={80} />)
  await view.rerender(<Slider aria-label="Volume" defaultValue={80} max={50} />)
  await soon(values).toEqual([50])
})
