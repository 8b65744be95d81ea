import '../../../shared/theme.css'
import { type ReactNode, useState } from 'react'
import { expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { ToastRegion } from '../toasts/toast-region.tsx'
import { createToaster } from '../toasts/toaster.ts'
import { Dialog, DialogClose, DialogContent, DialogTitle, DialogTrigger } from './dialog.tsx'
import { Popover, PopoverContent, PopoverTrigger } from './popover.tsx'
import { createPopupController } from './popup-state.ts'

const titles = () =>
  [...document.querySelectorAll('[data-slot="dialog-content"]:not([data-ending-style]) > h2')].map(
    (title) => title.textContent,
  )
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((each) => each.textContent === name)!

interface SampleProps extends Omit<Parameters<typeof Dialog>[0], 'children'> {
  name: string
  children?: ReactNode
}

const Sample = ({ name, children, ...options }: SampleProps) => (
  <Dialog {...options}>
    <DialogTrigger>{`Open ${name}`}</DialogTrigger>
    <DialogContent>
      <DialogTitle>{name}</DialogTitle>
      {children}
      <DialogClose>{`Close ${name}`}</DialogClose>
    </DialogContent>
  </Dialog>
)

it('keeps Tab inside the top dialog, closes only that one with Escape, and returns the focus to its trigger', async () => {
  await render(
    <>
      <input aria-label="Outside" />
      <Sample name="outer">
        <Sample name="inner" />
      </Sample>
    </>,
  )
  button('Open outer').focus()
  await userEvent.keyboard('{Enter}')
  await soon(() => document.activeElement?.textContent).toBe('Open inner')
  expect(document.querySelector('input')!.closest('[inert]')).not.toBeNull()
  await userEvent.keyboard('{Enter}')
  await soon(() => document.activeElement?.textContent).toBe('Close inner')
  await userEvent.keyboard('{Tab}{Tab}')
  expect(document.activeElement?.textContent).toBe('Close inner')

  await userEvent.keyboard('{Escape}')
  expect(titles()).toEqual(['outer'])
  await soon(() => document.activeElement?.textContent).toBe('Open inner')
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect(document.activeElement?.textContent).toBe('Close outer')
  await userEvent.keyboard('{Enter}')
  await soon(titles).toEqual([])
  await soon(() => document.activeElement?.textContent).toBe('Open outer')
  await soon(() => document.querySelector('[inert]')).toBeNull()
  expect(document.documentElement.style.overflow).toBe('')
})

it('knows the dialogs that were opened from it, and closes them with it', async () => {
  const controller = createPopupController()
  await render(
    <Sample name="outer" controller={controller}>
      <Sample name="inner" container={document.body} />
    </Sample>,
  )
  await userEvent.click(button('Open outer'))
  await userEvent.click(button('Open inner'))
  const dialogs = () => [...document.querySelectorAll<HTMLElement>('[data-slot="dialog-content"]')]
  await soon(() => dialogs().map(({ dataset }) => [dataset.stack, dataset.nested])).toEqual([
    ['1', undefined],
    [undefined, ''],
  ])
  controller.close()
  await soon(dialogs).toEqual([])
})

it('fades in from nothing, and so does what dims the page', async () => {
  await render(<Sample name="one" />)
  const seen: string[] = []
  const observer = new MutationObserver(([record]) => {
    const el = record!.target as HTMLElement
    if (el.dataset.startingStyle === undefined) return
    seen.push(getComputedStyle(el).opacity, getComputedStyle(el, '::backdrop').opacity)
  })
  observer.observe(document, { subtree: true, attributeFilter: ['data-starting-style'] })
  await userEvent.click(button('Open one'))
  await soon(() => seen).toEqual(['0', '0'])
  observer.disconnect()
})

it('keeps a press beside it from the page', async () => {
  const onClick = vi.fn()
  await render(
    <>
      <button type="button" onClick={onClick} style={{ position: 'fixed', inset: '0 auto auto 0' }}>
        Behind
      </button>
      <Sample name="one" defaultOpen />
    </>,
  )
  await soon(titles).toEqual(['one'])
  await userEvent.click(document.documentElement, { position: { x: 10, y: 10 } })
  await soon(titles).toEqual([])
  expect(onClick).not.toHaveBeenCalled()
})

it('leaves the toasts usable and on top', async () => {
  const toaster = createToaster()
  await render(
    <>
      <ToastRegion toaster={toaster} />
      <Sample name="one" />
    </>,
  )
  await userEvent.click(button('Open one'))
  await soon(titles).toEqual(['one'])
  toaster.info({ title: 'Saved', duration: Number.POSITIVE_INFINITY })
  await userEvent.click(page.getByLabelText('Dismiss'))
  await soon(toaster.toasts).toEqual([])
  expect(titles()).toEqual(['one'])
})

it('leaves the page usable beside a dialog that isn’t modal', async () => {
  const onClick = vi.fn()
  await render(
    <>
      <Sample name="one" modal={false} defaultOpen />
      <button type="button" onClick={onClick} style={{ position: 'fixed', inset: '0 auto auto 0' }}>
        Beside
      </button>
    </>,
  )
  await soon(titles).toEqual(['one'])
  await userEvent.click(button('Beside'))
  expect(onClick).toHaveBeenCalledTimes(1)
  await userEvent.keyboard('{Escape}')
  expect(titles()).toEqual(['one'])
  button('Close one').focus()
  await userEvent.keyboard('{Escape}')
  await soon(titles).toEqual([])
})

function ListThatDropsAtOnce() {
  const [items, setItems] = useState(['One', 'Two', 'Three'])
  return items.map((item) => (
    <Sample
      key={item}
      name={item}
      onOpenChange={(open) => !open && setItems((all) => all.filter((each) => each !== item))}
    />
  ))
}

it('moves the focus on when its trigger goes as it closes', async () => {
  await render(<ListThatDropsAtOnce />)
  await userEvent.click(button('Open Two'))
  await soon(titles).toEqual(['Two'])
  await userEvent.click(button('Close Two'))
  await soon(() => button('Open Two')).toBeUndefined()
  await soon(() => document.activeElement?.textContent).toBe('Open Three')
})

function ListThatEnds() {
  const [hasItem, setHasItem] = useState(true)
  return (
    <>
      <div>
        {hasItem ? (
          <Sample name="item" onOpenChange={(open) => setHasItem(open)} />
        ) : (
          <button type="button">Add</button>
        )}
      </div>
      <button type="button">After the list</button>
    </>
  )
}

it('moves the focus to what stands in the place of its trigger', async () => {
  await render(<ListThatEnds />)
  await userEvent.click(button('Open item'))
  await userEvent.click(button('Close item'))
  await soon(() => document.activeElement?.textContent).toBe('Add')
})

it('follows its page when that makes it modal or not while it is open', async () => {
  const sample = (modal: boolean) => (
    <>
      <button type="button">Beside</button>
      <Sample name="one" modal={modal} defaultOpen />
    </>
  )
  const { rerender } = await render(sample(false))
  await soon(titles).toEqual(['one'])
  expect(button('Beside').closest('[inert]')).toBeNull()
  await rerender(sample(true))
  expect(button('Beside').closest('[inert]')).not.toBeNull()
  await rerender(sample(false))
  expect(button('Beside').closest('[inert]')).toBeNull()
})

function MenuWithDialog() {
  const [open, setOpen] = useState<'menu' | 'dialog'>()
  const follow = (name: typeof open) => (isOpen: boolean) => setOpen(isOpen ? name : undefined)
  return (
    <>
      <Sample name="rename" open={open === 'dialog'} onOpenChange={follow('dialog')} />
      <Popover open={open === 'menu'} onOpenChange={follow('menu')}>
        <PopoverTrigger>More</PopoverTrigger>
        <PopoverContent aria-label="More">
          <button type="button" onClick={() => setOpen('dialog')}>
            Rename
          </button>
        </PopoverContent>
      </Popover>
      <button type="button">Next</button>
    </>
  )
}

it('gives the focus back to the trigger of the menu that it was opened from', async () => {
  await render(<MenuWithDialog />)
  await userEvent.click(button('More'))
  await userEvent.click(button('Rename'))
  await soon(() => document.activeElement?.textContent).toBe('Close rename')
  await soon(() => button('Rename')).toBeUndefined()
  await userEvent.keyboard('{Escape}')
  expect(document.activeElement).toBe(button('More'))
})

it('closes by a press beside it as its page says, and reports the presses that it refuses', async () => {
  const onDismissAttempt = vi.fn()
  const pressBeside = () => userEvent.click(document.documentElement, { position: { x: 10, y: 10 } })
  await render(
    <>
      <Sample name="loose" modal={false} closeOnOutsidePress defaultOpen />
      <Sample name="firm" closeOnOutsidePress={false} onDismissAttempt={onDismissAttempt} />
    </>,
  )
  await soon(titles).toEqual(['loose'])
  await pressBeside()
  await soon(titles).toEqual([])
  button('Open firm').click()
  await soon(titles).toEqual(['firm'])
  await pressBeside()
  expect(titles()).toEqual(['firm'])
  expect(onDismissAttempt).toHaveBeenCalledWith(expect.objectContaining({ reason: 'outside-press' }))
})

interface ListProps {
  remove(item: string): Promise<void>
  onDismissAttempt(): void
}

function List({ remove, onDismissAttempt }: ListProps) {
  const [items, setItems] = useState(['One', 'Two', 'Three'])
  const removeItem = async (item: string) => {
    await remove(item)
    setItems((all) => all.filter((each) => each !== item))
  }
  return items.map((item) => (
    <Dialog alert key={item} onDismissAttempt={onDismissAttempt}>
      <DialogTrigger>{`Delete ${item}`}</DialogTrigger>
      <DialogContent aria-label={`Delete ${item}?`}>
        <DialogClose>Keep</DialogClose>
        <DialogClose action={() => removeItem(item)}>Delete</DialogClose>
      </DialogContent>
    </Dialog>
  ))
}

it('waits for an action, stays open when it fails, and moves on when its trigger has gone', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { promise, reject } = Promise.withResolvers<void>()
  const remove = vi.fn(() => Promise.resolve()).mockReturnValueOnce(promise)
  const onDismissAttempt = vi.fn()
  await render(<List remove={remove} onDismissAttempt={onDismissAttempt} />)
  await userEvent.click(button('Delete Two'))
  await soon(() => document.activeElement?.textContent).toBe('Keep')
  expect(document.querySelector('[role="alertdialog"]')).not.toBeNull()

  await userEvent.click(button('Delete'))
  await userEvent.keyboard('{Escape}')
  expect(document.querySelector('[role="alertdialog"][data-open]')).not.toBeNull()
  expect(onDismissAttempt).toHaveBeenCalledOnce()
  reject(new Error('offline'))
  await soon(() => button('Delete').dataset.error).toBe('')

  await userEvent.click(button('Delete'))
  await soon(() => button('Delete Two')).toBeUndefined()
  await soon(() => document.activeElement?.textContent).toBe('Delete Three')
})

it('closes with the value of the button that sent its form', async () => {
  const onOpenChange = vi.fn()
  await render(
    <Sample name="one" defaultOpen onOpenChange={onOpenChange}>
      <form method="dialog">
        <button type="submit" value="large">
          Large
        </button>
      </form>
    </Sample>,
  )
  await userEvent.click(button('Large'))
  await soon(titles).toEqual([])
  expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(
    false,
    expect.objectContaining({ returnValue: 'large' }),
  )
})
