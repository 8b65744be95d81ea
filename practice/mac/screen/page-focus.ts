/**
 * On a Mac, an element that a script focuses gets the keyboard only once its window has it, but a frame's page would
 * take the keyboard at once. It is sent to the page as text, so it refers to nothing outside itself.
 */
export function focusWithWindow() {
  // Frames within Jarn's pages are part of them.
  if (parent !== top) return
  const { focus } = HTMLElement.prototype
  let waiting: (() => void) | undefined

  HTMLElement.prototype.focus = function (options) {
    const focusElement = () => focus.call(this, options)
    waiting = document.hasFocus() ? undefined : focusElement
    if (!waiting) focusElement()
  }
  addEventListener('focus', () => {
    waiting?.()
    waiting = undefined
  })
}
