/*
 * Keeps banners in one shared container, which is part of the screen only while it holds a banner.
 * Each call of the returned function adds its own banner, so several can wait for an answer at
 * once.
 */
import { element } from '../apps/element.ts'
import { levels, stackAt } from './desk.ts'

/** Returns a function that shows a notification until the person clicks it (true) or closes it (false). */
export function createNotifications(screen: HTMLElement) {
  const stack = element('div', { className: 'notifications', role: 'region', ariaLabel: 'Notifications' })
  stack.style.zIndex = stackAt(levels.prompt)

  return ({ title, body }: { title: string; body: string }) =>
    new Promise<boolean>((resolve) => {
      function end(clicked: boolean) {
        banner.remove()
        // The last banner takes the container with it, so no empty region stays on the screen.
        if (!stack.firstChild) stack.remove()
        resolve(clicked)
      }
      const banner = element(
        'div',
        { className: 'notification' },
        element(
          'button',
          { type: 'button', onclick: () => end(true) },
          element('strong', {}, title),
          element('span', {}, body),
        ),
        element(
          'button',
          { type: 'button', ariaLabel: 'Close notification', onclick: () => end(false) },
          '×',
        ),
      )
      // The newest banner goes on top. Appending a container that is already on the screen moves
      // it and makes no second one.
      stack.prepend(banner)
      screen.append(stack)
    })
}
