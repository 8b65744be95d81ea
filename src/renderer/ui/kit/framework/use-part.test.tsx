/*
 * Drives a small meter primitive through `usePrimitive` and `usePart` in a real browser page. A
 * click on the root raises `value` in the store, and a mounted label sets `named` there, so both
 * reach the root's attributes through shared state. Module-wide spies record renders, binds and
 * the kept lifetime, so a test that counts their calls clears them first.
 */
import { Activity, type ReactNode, useState } from 'react'
import { expect, it, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { type Context, definePrimitive } from '../kernel/primitive.ts'
import type { PartProps } from './props.ts'
import { usePart } from './use-part.tsx'
import { HandleScope, usePrimitive } from './use-primitive.tsx'

interface MeterState {
  value: number
  named: boolean
  disabled: boolean
}

const kept = vi.fn()
const bound = vi.fn()

function meterApi({ store, whenKept }: Context<object, MeterState>) {
  whenKept(() => {
    kept('start')
    return () => kept('stop')
  })
  return { store, add: () => store.set({ value: store.get().value + 1 }) }
}

const meter = definePrimitive({
  name: 'meter',
  options: { disabled: 'boolean' },
  state: ({ disabled = false }): MeterState => ({ value: 0, named: false, disabled }),
  // Hands over only `disabled`, so a changed option carries no new `value` or `named` that would
  // reset the count.
  sync: ({ disabled = false }) => ({ disabled }),
  live: ['value'],
  api: meterApi,
  slots: (slot) => ({
    root: slot({
      role: 'meter',
      state: ({ disabled }) => ({ disabled }),
      attrs: ({ value, named }, { id }) => ({
        'aria-valuenow': String(value),
        'aria-labelledby': named ? `${id}-label` : undefined,
      }),
      press: ({ api }) => api.add(),
      bind(_el, { store }) {
        bound('bind')
        return store.subscribe(() => {})
      },
    }),
    label: slot({
      attrs: (_, { id }) => ({ id: `${id}-label` }),
      // The label's presence is the state: binding sets `named`, and the release clears it, so the
      // root never refers to a label that has gone.
      bind(_el, { store }) {
        store.set({ named: true })
        return () => store.set({ named: false })
      },
    }),
  }),
})

const rendered = vi.fn()

function Meter({
  disabled,
  children,
  ...props
}: { disabled?: boolean; children?: ReactNode } & PartProps<typeof meter.slots.root, 'div'>) {
  rendered()
  const handle = usePrimitive(meter, { disabled })
  return (
    <HandleScope handle={handle}>
      {usePart(handle, 'root', props)}
      {children}
    </HandleScope>
  )
}

/**
 * Passes the primitive and not a handle, so the instance has to come from a `HandleScope` around
 * it.
 */
const Label = (props: PartProps<typeof meter.slots.label, 'span'>) => usePart(meter, 'label', props, 'span')

const root = () => document.querySelector<HTMLElement>('[data-slot="meter"]')!

// Two clicks take the value from 0 to 2 with a single render. Hiding runs the kept cleanup but
// leaves the store, so the next click gives 3 and not 1.
it('follows live state on the element without a render, and keeps the state while the component is hidden', async () => {
  rendered.mockClear()
  kept.mockClear()
  const tree = (mode: 'visible' | 'hidden') => (
    <Activity mode={mode}>
      <Meter />
    </Activity>
  )
  const view = await render(tree('visible'))
  root().click()
  root().click()
  expect(root().ariaValueNow).toBe('2')
  expect(rendered).toHaveBeenCalledTimes(1)

  await view.rerender(tree('hidden'))
  await soon(() => kept.mock.calls.flat()).toEqual(['start', 'stop'])
  await view.rerender(tree('visible'))
  root().click()
  expect(root().ariaValueNow).toBe('3')
  await view.unmount()
  await soon(() => kept.mock.calls.flat()).toEqual(['start', 'stop', 'start', 'stop'])
})

it('refers to a part by the id that its author gave it', async () => {
  const view = await render(
    <Meter>
      <Label id="mine" />
    </Meter>,
  )
  await soon(() => root().getAttribute('aria-labelledby')).toBe('mine')
  await view.rerender(
    <Meter>
      <Label />
    </Meter>,
  )
  const made = document.querySelector('[data-slot="meter-label"]')!.id
  expect(made).toMatch(/^ui-sdk-.+-label$/)
  await soon(() => root().getAttribute('aria-labelledby')).toBe(made)
  await view.rerender(<Meter />)
  // With the label unmounted, its release has set `named` to false, and an undefined attribute is
  // left off.
  await soon(() => root().getAttribute('aria-labelledby')).toBeNull()
})

it('lets the author’s handlers run first and stop the control, and renders as the author’s element', async () => {
  const order: string[] = []
  await render(
    <Meter
      className="kit"
      onClick={(event) => {
        order.push('part')
        // The first click leaves two entries in `order`, so the meter counts to 1. The second
        // makes four, and the prevented default keeps the value there.
        if (order.length > 2) event.preventDefault()
      }}
      render={<button type="button" id="own" className="own" onClick={() => order.push('element')} />}
    />,
  )
  expect(root().outerHTML).toMatch(/^<button .*class="kit own"/)
  expect(root().id).toBe('own')
  root().click()
  root().click()
  expect(order).toEqual(['element', 'part', 'element', 'part'])
  expect(root().ariaValueNow).toBe('1')
})

function Rerendering() {
  const [count, setCount] = useState(0)
  return (
    <Meter
      disabled={count === 1}
      ref={() => {}}
      className={({ disabled }) => (disabled ? 'off' : 'on')}
      onPointerDown={() => setCount(count + 1)}
    />
  )
}

it('shows new options in the same render, and keeps the element bound when the author passes a new ref', async () => {
  bound.mockClear()
  await render(<Rerendering />)
  expect(root().className).toBe('on')
  root().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await soon(() => root().className).toBe('off')
  // Releasing a detached element waits for a microtask, so let that pass before counting the
  // binds.
  await Promise.resolve()
  expect(bound).toHaveBeenCalledTimes(1)
})

it('says which root a part lacks', async () => {
  // React logs errors thrown while rendering, which would clutter the output of this expected
  // failure.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await expect(render(<Label />)).rejects.toThrow('The meter label part must be used inside its root.')
})
