/*
 * Holds an implementation of `AppWindow` to the behaviour that callers rely on, using real windows
 * from `open`. State that a call sets is read back at once, while effects that arrive later, such
 * as focus and events, are awaited with `until` or `event`. Where the order of events matters,
 * `record` gathers their names before the action starts, and the list is compared after the last
 * one has come.
 */
import { deepEqual, equal, rejects } from 'node:assert/strict'
import type { AppWindow, WindowEvents } from '../windows.ts'
import { type Check, event, until } from './check.ts'

/** Records these events' names in the order in which the window emits them. */
function record(window: AppWindow, ...names: (keyof WindowEvents)[]): string[] {
  // The array is live: listeners go on adding to it after the return. So call this before the
  // action, and compare the result only after waiting for the expected events.
  const told: string[] = []
  for (const name of names) window.on(name, () => told.push(name))
  return told
}

export const windowChecks: Check[] = [
  {
    name: 'what is set of a window can be read at once',
    async run({ platform: { application, windows }, open }) {
      const created: AppWindow[] = []
      // The listener has to be in place before `open`, which creates the window.
      const stop = application.on('window-created', (window) => created.push(window))
      const window = await open({ show: false, width: 320, height: 200, resizable: false })
      stop()
      deepEqual(created, [window])
      equal(windows.all().includes(window), true)
      equal(window.isVisible(), false)

      const placed = record(window, 'moved', 'resized')
      window.setBounds({ x: 150, y: 160, width: 400, height: 300 })
      deepEqual(window.bounds(), { x: 150, y: 160, width: 400, height: 300 })
      // A partial change keeps the other three values, and a fraction is rounded: 169.6 becomes
      // 170.
      window.setBounds({ x: 169.6 })
      deepEqual(window.bounds(), { x: 170, y: 160, width: 400, height: 300 })
      // The events may come later than the new bounds, in either order and more than once, so this
      // asks only that both names are present.
      await until('both changes are told', () => placed.includes('moved') && placed.includes('resized'))

      window.showInactive()
      equal(window.isVisible(), true)
      window.hide()
      equal(window.isVisible(), false)
      window.show()
      equal(window.isVisible(), true)

      window.destroy()
      equal(window.isDestroyed(), true)
      equal(window.isVisible(), false)
      equal(windows.all().includes(window), false)

      // A timer or a late reply may still call a destroyed window.
      window.setBounds({ x: 1 })
      window.show()
      window.focus()
      window.close()
      window.destroy()
      window.page.send('news')
      window.page.reload()
      // The calls above neither throw nor take effect. The last bounds stay readable: x is still
      // 170, not 1.
      deepEqual(window.bounds(), { x: 170, y: 160, width: 400, height: 300 })
      equal(window.isVisible(), false)
      // Calls that owe a result can't be ignored silently like those above, so they reject.
      await rejects(window.load(windows.pageAddress('page.html')))
      await rejects(window.page.run('1'))
    },
  },
  {
    name: 'a window tells of its life in order',
    async run({ platform: { windows }, open }) {
      const window = await open({ show: false, panel: true, address: '' })
      const life = record(window, 'ready-to-show', 'show', 'hide', 'closed')
      const focus = record(window, 'focus', 'blur')
      // Subscribed before the load starts, because the event may come before `load` resolves.
      const ready = event('ready to show', (listener) => window.on('ready-to-show', listener))
      await window.load(windows.pageAddress('page.html'))
      await ready
      window.show()
      // Focus and the `show` event may arrive at different times, so both are awaited before the
      // focus moves on.
      await until('the window has the focus', () => window.isFocused() && life.includes('show'))
      const other = await open()
      other.focus()
      await until('another window has the focus', () => other.isFocused() && !window.isFocused())
      // The window has already lost the focus here, so hiding it must not add a second `blur`.
      window.hide()
      await until('the window is hidden', () => life.includes('hide'))
      window.close()
      await until('the window is closed', () => life.includes('closed'))
      // Exact lists also rule out repeats: closing a hidden window must not tell `hide` again.
      deepEqual(life, ['ready-to-show', 'show', 'hide', 'closed'])
      deepEqual(focus, ['focus', 'blur'])
      equal(window.isDestroyed(), true)
    },
  },
  {
    name: "a window's look and place in the stack can change",
    async run({ open }) {
      const window = await open({ frame: false, transparent: true, shadow: false, roundedCorners: false })
      const other = await open()
      other.focus()
      await until('the other window has the focus', () => other.isFocused())
      // From here the other window has the focus. None of these changes, not even raising the
      // window, may take it away.
      window.setOpacity(0)
      window.setShadow(true)
      window.setResizable(true)
      window.moveToTop()
      window.setOpacity(1)
      equal(window.isVisible(), true)
      equal(other.isFocused(), true)
      other.setFocusable(false)
      await until('an unfocusable window loses the keyboard', () => !other.isFocused())

      const hidden = await open({ show: false })
      const shows = record(hidden, 'show')
      // Raising a hidden window must not reveal it. The awaited round trip to the page leaves time
      // for a stray `show` to arrive before the list is compared.
      hidden.moveToTop()
      await hidden.page.run('1')
      deepEqual([hidden.isVisible(), shows], [false, []])
    },
  },
  {
    name: 'showing without activation leaves the focus where it is',
    async run({ open }) {
      const first = await open()
      first.focus()
      await until('the first window has the focus', () => first.isFocused())
      const second = await open({ show: false })
      const shown = event('shown', (listener) => second.on('show', listener))
      second.showInactive()
      // Focus is compared after the window has really been shown; before that, the two checks
      // below would prove nothing.
      await shown
      equal(second.isFocused(), false)
      equal(first.isFocused(), true)
    },
  },
  {
    name: 'an element that a page focuses gets the keyboard only with its window',
    async run({ open }) {
      const [window, other] = [await open(), await open()]
      other.focus()
      await until('the other window has the focus', () => other.isFocused())
      const focus = `document.body.append(document.createElement('input')); document.querySelector('input').focus()`
      // The input is now the active element of its document, but `document.hasFocus()` stays false
      // while another window has the focus.
      equal(await window.page.run(`${focus}; document.hasFocus()`), false)
      // Focusing the window is enough: the page keeps its active element, so the script doesn't
      // focus the input again.
      window.focus()
      await until('the element has the focus', () =>
        window.page.run(`document.hasFocus() && document.activeElement.tagName === 'INPUT'`),
      )
    },
  },
]
