import type { Rendered } from './framework/props.ts'

export const classNames = (...names: (string | false | undefined)[]) => names.filter(Boolean).join(' ')

/** Puts a control's own class names before those that its author gives, which may depend on its state. */
export const withClass =
  <State>(own: string | undefined, author: Rendered<State>['className']) =>
  (state: State) =>
    classNames(own, typeof author === 'function' ? author(state) : author)
